#include "game/menus/outfits/OutfitConfigPanel.h"

#include <algorithm>

#include "engine/char/outfit/OutfitConfig.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/input/JoypadMsgs.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIMsgs.h"
#include "engine/ui/UIScreen.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/hud/widgets/DuviSwatch.h"
#include "game/menus/outfits/OutfitProvider.h"

namespace {

constexpr int kMaxOptions = 2;

void GotoScreenNamed(std::string_view name, bool back = false) {
  if (auto* screen = ObjectDir::sMainDir->Find<UIScreen>(name)) {
    TheUI->GotoScreen(screen, false, back);
  }
}

void ReenterScreen(bool back) { TheUI->GotoScreen(TheUI->CurrentScreen(), true, back); }

}  // namespace

int OutfitConfigPanel::NumColors(const OutfitConfig* config) {
  return config ? std::min(config->NumColors(), kMaxOptions) : 0;
}

DataNode OutfitConfigPanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<OutfitConfigPanel> kMessages{
      {"init", &OutfitConfigPanel::Init},
      {"clear", [](OutfitConfigPanel& self) { self.mEntryColors.clear(); }},
      {UIComponentScrollMsg::kType, &OutfitConfigPanel::OnScroll},
      {UIComponentSelectMsg::kType, &OutfitConfigPanel::OnSelect},
      {ButtonDownMsg::kType, &OutfitConfigPanel::OnButtonDown},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

bool OutfitConfigPanel::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<OutfitConfigPanel> kProperties{
      {"color_idx", &OutfitConfigPanel::mOption},
      {"outfit_panel", &OutfitConfigPanel::mOutfitPanel},
  };
  return kProperties.Sync<Vtn::Object>(*this, value, path, index, op);
}

TourCharLocal* OutfitConfigPanel::TourChar() const {
  return mOutfitPanel && !Category().Null() ? mOutfitPanel->GetTourChar() : nullptr;
}

Symbol OutfitConfigPanel::Category() const {
  return OutfitPanel::ComponentToCharCategory(mOutfitPanel->FocusCategory());
}

Symbol OutfitConfigPanel::WornOutfit() const { return TourChar()->SelectedOutfit(Category()); }

std::vector<int> OutfitConfigPanel::WornColors() const {
  const OutfitConfig* config = mOutfitPanel->FindOutfitConfig();
  std::vector<int> colors;
  for (int option = 0; config && option < config->NumColors(); ++option) {
    colors.push_back(TourChar()->OutfitColor(Category(), WornOutfit(), option));
  }
  return colors;
}

void OutfitConfigPanel::Init(OutfitPanel* panel) {
  mOutfitPanel = panel;
  mOption = 0;
  mInitialColors = TourChar() ? WornColors() : std::vector<int>();
}

void OutfitConfigPanel::FinishLoad() {
  UIPanel::FinishLoad();
  if (const auto* swatches = FindInScene<DuviSwatch>("color.lst")) {
    mMaxSwatches = swatches->NumDisplay();
  }
}

void OutfitConfigPanel::Enter() {
  UIPanel::Enter();
  mConfirmed = false;
  if (!TourChar()) return;
  const int color = TourChar()->OutfitColor(Category(), WornOutfit(), mOption);
  if (mOption == std::ssize(mEntryColors)) mEntryColors.push_back(color);

  auto* swatches = FindInScene<DuviSwatch>("color.lst");
  const OutfitConfig* config = mOutfitPanel->FindOutfitConfig();
  if (!swatches || !config) return;
  ColorPalette* palette = config->Palette(mOption);
  if (palette) swatches->SetNumDisplay(std::min(palette->NumColors(), mMaxSwatches));
  swatches->SetColors(palette);
  swatches->SetProvider(swatches);
  swatches->SetSelected(color);
}

void OutfitConfigPanel::Unload() {
  // When the program ends, the character may have gone before.
  const bool confirmed = std::exchange(mConfirmed, false);
  if (confirmed && TourChar() && mOutfitPanel->IsUp()) mOutfitPanel->ConfirmOutfit();
  UIPanel::Unload();
}

void OutfitConfigPanel::SetColor(int color) {
  if (!TourChar()) return;
  TourChar()->SetOutfitColor(mOutfitPanel->GetChar(), Category(), WornOutfit(), mOption, color);
  if (OutfitConfig* config = mOutfitPanel->FindOutfitConfig()) config->CompositeColors();
  mOutfitPanel->HandleType(Message("on_color_select", Category(), mOption, color));
}

void OutfitConfigPanel::Confirm() {
  mEntryColors.clear();
  TheUI->PopScreen();
  mConfirmed = true;
}

void OutfitConfigPanel::Finish() {
  const bool owned = TourChar()->HasOutfit(mOutfitPanel->FocusCategory(), WornOutfit());
  mOutfitPanel->InShop() && !owned ? Purchase() : Confirm();
}

void OutfitConfigPanel::Purchase() {
  const OutfitProvider* provider = mOutfitPanel->FocusProvider();
  const Symbol outfit = mOutfitPanel->FocusOutfit();
  if (WornOutfit() == mOutfitPanel->SelectedOutfit() && WornColors() == mInitialColors) {
    GotoScreenNamed("shop_error_selected_color_screen");
  } else if (provider && provider->Cost(outfit) != 0) {
    GotoScreenNamed("shop_confirm_screen");
  } else {
    TourChar()->BuyOutfit(mOutfitPanel->FocusCategory(), outfit, 0);
    Confirm();
  }
}

void OutfitConfigPanel::StepBack() {
  if (!mEntryColors.empty()) {
    SetColor(mEntryColors.back());
    mEntryColors.pop_back();
  }
  if (mOption > 0) {
    --mOption;
    ReenterScreen(true);
  } else if (TourChar() && TourChar()->HasGroupSelection(Category(), mOutfitPanel->FocusOutfit())) {
    GotoScreenNamed("group_select_screen", true);
  } else {
    HandleType(Message("on_pop"));
    TheUI->PopScreen();
  }
}

DataNode OutfitConfigPanel::OnScroll(const UIComponentScrollMsg& msg) {
  if (TheUI->InTransition() || TheUI->FocusPanel() != this) return 1;
  if (const auto* list = dynamic_cast<UIList*>(msg.Component())) SetColor(list->Selected());
  return DataNode::Unhandled();
}

DataNode OutfitConfigPanel::OnSelect() {
  if (!TourChar()) return DataNode::Unhandled();
  if (mOption < NumColors(mOutfitPanel->FindOutfitConfig()) - 1) {
    ++mOption;
    ReenterScreen(false);
  } else {
    Finish();
  }
  return DataNode::Unhandled();
}

DataNode OutfitConfigPanel::OnButtonDown(const ButtonDownMsg& msg) {
  if (msg.Action() == kActionCancel) StepBack();
  return DataNode::Unhandled();
}
