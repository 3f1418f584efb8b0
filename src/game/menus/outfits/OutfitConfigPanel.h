#pragma once

#include <vector>

#include "game/menus/outfits/OutfitPanel.h"

struct UIComponentScrollMsg;

/// Colours the outfit that an outfit panel has under its cursor, from the swatches "color.lst".
/// Scripts make it, give it "force_exit" and push its screen, which it enters anew for each colour
/// option. After the last it confirms the outfit, or in the shop goes on to the purchase.
class OutfitConfigPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("OutfitConfigPanel")

  /// The options that are offered.
  static int NumColors(const OutfitConfig* config);

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void FinishLoad() override;
  void Enter() override;
  void Unload() override;

  void Init(OutfitPanel* panel);
  /// For the option in hand.
  void SetColor(int color);
  /// Pops the screen. The outfit panel confirms once this one has gone.
  void Confirm();

 private:
  /// Null unless the outfit panel has a category in hand, which what follows needs.
  TourCharLocal* TourChar() const;
  Symbol Category() const;
  Symbol WornOutfit() const;
  /// Of all the outfit's options.
  std::vector<int> WornColors() const;
  void Finish();
  void Purchase();
  void StepBack();

  DataNode OnScroll(const UIComponentScrollMsg& msg);
  DataNode OnSelect();
  DataNode OnButtonDown(const ButtonDownMsg& msg);

  int mOption = -1;
  int mMaxSwatches = 0;           ///< That there is room for.
  std::vector<int> mEntryColors;  ///< What each option had when it was first come to.
  std::vector<int> mInitialColors;
  ObjPtr<OutfitPanel> mOutfitPanel{this};
  bool mConfirmed = false;
};
