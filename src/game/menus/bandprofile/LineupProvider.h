#pragma once

#include <vector>

#include "engine/beatmatch/TrackType.h"
#include "engine/obj/ObjPtr.h"
#include "engine/system/VtGuid.h"
#include "engine/ui/list/ListProvider.h"

class DuviData;

struct LineupMember {
  String userName;
  String charName;
  VtGuid charGuid;
  bool nameUnchecked = false;
  bool isDuviMember = false;
  bool isPresent = false;
  ControllerType controller = kControllerNone;
};

/// Who is in a band: for the tour's band first the players, and then the members who are absent.
/// The band's profile panel owns it.
class LineupProvider : public ListProviderObject {
 public:
  DataNode Handle(DataArray* msg, bool warn) override;

  void InitData(RndDir* dir) override;
  int NumData() const override { return static_cast<int>(mRows.size()); }
  String Text(int showing, int data, Symbol slot) const override;
  RndMat* Mat(int showing, int data, Symbol slot) const override;

  void InitFromDuvi(const DuviData* band, bool showNotPresent);
  /// Null for a row that is not there.
  const LineupMember* GetLineupMember(int row) const;
  bool IsDuviMember(int row) const { return RowOrEmpty(row).isDuviMember; }
  bool IsAbsent(int row) const { return !RowOrEmpty(row).isPresent; }
  String GetCharName(int row) const { return RowOrEmpty(row).charName; }

 private:
  LineupMember RowOrEmpty(int row) const;
  LineupMember* HasCharInLineup(const VtGuid& character);
  void AddPlayers();

  std::vector<LineupMember> mRows;
  ObjPtr<RndMat> mGuestMat{this};
};
