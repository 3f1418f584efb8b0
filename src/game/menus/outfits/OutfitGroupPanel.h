#pragma once

#include <vector>

#include "engine/ui/list/ListProvider.h"
#include "game/menus/outfits/OutfitPanel.h"

struct UIComponentScrollMsg;

/// Lists in "outfit.lst" the variants of the group that an outfit panel has under its cursor, and
/// puts on the one under its own. Scripts make it.
class OutfitGroupPanel : public UIPanel, public ListProvider {
 public:
  OBJ_CLASS_NAME("OutfitGroupPanel")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Enter() override;

  int NumData() const override { return static_cast<int>(mVariants.size()); }
  Symbol DataSymbol(int data) const override { return mVariants[data]; }
  String Text(int, int data, Symbol) const override;
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }

  /// Cancelling goes back to what the character wears now.
  void Init(OutfitPanel* panel);
  void SelectOutfit(Symbol outfit);
  bool IsLoading() const { return mOutfitPanel && mOutfitPanel->IsChangingOutfit(); }

 private:
  /// Null unless the outfit panel has a category in hand.
  TourCharLocal* TourChar() const;
  void GatherVariants(const TourCharLocal& tourChar);
  DataNode OnScroll(const UIComponentScrollMsg& msg);
  DataNode OnButtonDown(const ButtonDownMsg& msg);

  ObjPtr<OutfitPanel> mOutfitPanel{this};
  std::vector<Symbol> mVariants;
  Symbol mInitialOutfit;
};
