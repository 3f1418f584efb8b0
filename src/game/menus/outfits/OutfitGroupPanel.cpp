#include "game/menus/outfits/OutfitGroupPanel.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/input/JoypadMsgs.h"
#include "engine/system/Locale.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/UIMsgs.h"
#include "engine/ui/list/UIList.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/menus/shell/MetaUtl.h"

namespace {

bool AlphaCmp(Symbol a, Symbol b) { return AlphaKeyStrCmp(Localize(a), Localize(b), true) < 0; }

}  // namespace

DataNode OutfitGroupPanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<OutfitGroupPanel> kMessages{
      {"init", &OutfitGroupPanel::Init},
      {"is_loading", &OutfitGroupPanel::IsLoading},
      {UIComponentScrollMsg::kType, &OutfitGroupPanel::OnScroll},
      {ButtonDownMsg::kType, &OutfitGroupPanel::OnButtonDown},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

bool OutfitGroupPanel::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<OutfitGroupPanel> kProperties{
      {"outfit_panel", &OutfitGroupPanel::mOutfitPanel},
  };
  return kProperties.Sync<Vtn::Object>(*this, value, path, index, op);
}

TourCharLocal* OutfitGroupPanel::TourChar() const {
  const bool hasCategory = mOutfitPanel && !mOutfitPanel->FocusCategory().Null();
  return hasCategory ? mOutfitPanel->GetTourChar() : nullptr;
}

void OutfitGroupPanel::Init(OutfitPanel* panel) {
  mOutfitPanel = panel;
  mInitialOutfit = TourChar() ? TourChar()->SelectedOutfit(panel->FocusCategory()) : Symbol();
}

void OutfitGroupPanel::Enter() {
  UIPanel::Enter();
  const TourCharLocal* tourChar = TourChar();
  auto* list = FindInScene<UIList>("outfit.lst");
  if (!tourChar || !list) return;
  GatherVariants(*tourChar);
  list->SetProvider(this);
  list->SetSelected(tourChar->SelectedOutfit(mOutfitPanel->FocusCategory()), false, -1);
}

void OutfitGroupPanel::GatherVariants(const TourCharLocal& tourChar) {
  mVariants = tourChar.OutfitsContaining(mOutfitPanel->FocusCategory(),
                                         MakeString("%s_", mOutfitPanel->FocusOutfit()));
  std::ranges::stable_sort(mVariants, AlphaCmp);
}

String OutfitGroupPanel::Text(int, int data, Symbol) const { return Localize(mVariants[data]); }

void OutfitGroupPanel::SelectOutfit(Symbol outfit) {
  TourCharLocal* tourChar = TourChar();
  if (!tourChar || outfit.Null()) return;
  const Symbol category = mOutfitPanel->FocusCategory();
  tourChar->SelectOutfit(mOutfitPanel->GetChar(), category, outfit);
  tourChar->SetGroupOutfit(category, outfit);
}

DataNode OutfitGroupPanel::OnScroll(const UIComponentScrollMsg& msg) {
  if (auto* list = dynamic_cast<UIList*>(msg.Component())) SelectOutfit(list->SelectedSym(false));
  return DataNode::Unhandled();
}

DataNode OutfitGroupPanel::OnButtonDown(const ButtonDownMsg& msg) {
  if (msg.Action() == kActionCancel) SelectOutfit(mInitialOutfit);
  return DataNode::Unhandled();
}
