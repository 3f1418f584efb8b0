#pragma once

#include <memory>
#include <vector>

#include "engine/ui/UIPanel.h"
#include "engine/ui/list/ListProvider.h"
#include "game/online/records/PresenceResultList.h"

class DuviData;
class RndTex;
class TourDuviLocal;
class UIList;

/// The list from which a band is picked: a row to create one, in a network game a row to join one,
/// and the bands that the profiles own or have copies of. Scripts get it from "get_duvi_provider".
/// A row that has no band, or is not there, answers null or false.
class DuviProvider : public ListProviderObject {
 public:
  static void Init();
  static void Terminate();
  static DuviProvider* GetInstance() { return sInstance.get(); }

  DuviProvider();
  ~DuviProvider() override;

  DataNode Handle(DataArray* msg, bool warn) override;

  /// Each row's logo is a copy of the scene's "logo.tex" and "logo.mat".
  void InitData(RndDir* dir) override;
  int NumData() const override { return static_cast<int>(mEntries.size()); }
  String Text(int showing, int data, Symbol slot) const override;
  RndMat* Mat(int, int data, Symbol) const override { return mEntries[data].mat.get(); }
  void Custom(int showing, int data, Symbol slot, Vtn::Object* object) const override;

  void Reload();
  /// Frees the pictures, and forgets who is online.
  void Clear();

  DuviData* GetDuviData(int row) const;
  TourDuviLocal* GetDuvi(int row) const;
  bool IsDuviLocal(int row) const;
  bool IsPosCreateDuvi(int row) const { return IsKind(row, kCreate); }
  bool IsPosJoinDuvi(int row) const { return IsKind(row, kJoin); }
  bool IsPosDuvi(int row) const { return IsKind(row, kBand); }
  /// Sends the players out with that copy of somebody else's band.
  void SelectRemoteDuvi(int row) const;
  /// The row of the band that was chosen last, or else of the first band.
  int GetDefaultPos() const;
  void SetDefaultDuviPos(int row) const;

  /// Where the online service's answer about the copies' owners goes; null unless one is awaited.
  PresenceResultList* PresenceRequest() const { return mPresenceRequest.get(); }

 private:
  enum Kind : int { kCreate = 0, kJoin = 1, kBand = 8 };

  struct DuviEntry {
    Kind kind = kBand;
    ObjPtr<DuviData> band;
    std::unique_ptr<RndTex> tex;
    std::unique_ptr<RndMat> mat;
  };

  bool IsKind(int row, Kind kind) const;
  void AddBand(DuviData* band);
  String BandText(const DuviData& band, Symbol slot) const;

  const PresenceResultRow* PresenceOf(const OnlineID& owner) const;
  void AskForPresence();
  void CancelPresenceRequest();
  bool OnPresenceAnswer(bool success);
  void UpdateOwnerName(const OnlineID& owner, std::string_view name) const;

  static std::unique_ptr<DuviProvider> sInstance;

  ObjPtr<RndTex> mTexTemplate{this};
  ObjPtr<RndMat> mMatTemplate{this};
  std::vector<DuviEntry> mEntries;
  std::vector<PresenceResultRow> mPresence;
  std::unique_ptr<PresenceResultList> mPresenceRequest;
};

/// Shows the provider's rows in its scene's "duvi.lst", and has it free them when it unloads.
class DuviSelectPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("DuviSelectPanel")

  void FinishLoad() override;
  void Draw() override;
  void Unload() override;

 private:
  ObjPtr<UIList> mList{this};
};
