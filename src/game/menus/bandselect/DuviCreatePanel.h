#pragma once

#include <memory>

#include "engine/ui/UIPanel.h"

class DataLoader;
class Profile;
class TourDuviLocal;

/// Where a band is named and founded. While it is loaded it can propose names, made of a word from
/// each of the two lists in the file "tour" "duvi_names".
class DuviCreatePanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("DuviCreatePanel")

  DuviCreatePanel();
  ~DuviCreatePanel() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  using UIPanel::Load;
  void Load() override;
  bool IsLoaded() override;
  void FinishLoad() override;
  void Unload() override;

  /// Empty when the lists give none.
  String CreateRandomDuviName() const { return RandomName(mWords); }
  static String RandomName(const DataArray* words);
  /// In one of the tour's towns. Null when the profile has no room for it.
  static TourDuviLocal* CreateDuvi(Profile* owner, std::string_view name);

 private:
  DataArrayPtr mWords;
  std::unique_ptr<DataLoader> mLoader;
  bool mRandomNames = true;  ///< For its script: whether to begin with a proposal.
};
