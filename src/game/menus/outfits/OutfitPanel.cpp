#include "game/menus/outfits/OutfitPanel.h"

#include "engine/char/composite/CompositeCharacter.h"
#include "engine/char/outfit/OutfitConfig.h"
#include "engine/char/outfit/OutfitLoader.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/os/file/Path.h"
#include "engine/os/input/JoypadMsgs.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/UIMsgs.h"
#include "engine/ui/list/UIList.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/hud/widgets/DuviButton.h"
#include "game/hud/widgets/DuviLabel.h"
#include "game/menus/outfits/OutfitChar.h"
#include "game/menus/outfits/OutfitProvider.h"
#include "game/menus/outfits/Shop.h"
#include "game/menus/overlays/HelpBarPanel.h"
#include "game/menus/shell/MetaUtl.h"

namespace {

constexpr char kMaleOnlyHead[] = "head_10";
constexpr char kFacialHair[] = "facehair";
constexpr char kEyebrowColor[] = "eyebrow_color_index";

DataNode Help(Symbol widget, Symbol token) { return DataArray::Of({widget, token}); }

void SetHelpBar(std::initializer_list<DataNode> entries) {
  if (HelpBarPanel::sInstance) HelpBarPanel::sInstance->SetConfig(DataArray::Of(entries));
}

}  // namespace

Symbol OutfitPanel::ComponentToCharCategory(Symbol category) {
  return category == "bandanas" ? Symbol(kFacialHair) : category;
}

OutfitPanel::OutfitPanel() : mLoader(this) {}

OutfitPanel::~OutfitPanel() = default;

DataNode OutfitPanel::Handle(DataArray* msg, bool warn) {
  using Self = OutfitPanel;
  static const MessageTable<Self> kMessages{
      {"focus_category", &Self::FocusCategory},
      {"focus_outfit", &Self::FocusOutfit},
      {"focus_provider", &Self::FocusProvider},
      {"find_outfit_config", &Self::FindOutfitConfig},
      {"char", &Self::GetChar},
      {"tour_char", &Self::GetTourChar},
      {"store_outfit", &Self::StoreOutfit},
      {"confirm_outfit", &Self::ConfirmOutfit},
      {"refresh_lists", &Self::RefreshLists},
      {"undo_outfit", &Self::UndoOutfit},
      {"selected_outfit", [](Self& self) { return self.SelectedOutfit(); }},
      {"clear_outfit", [](Self& self) { self.mStored = {}; }},
      {"cam_base_name", &Self::CamBaseName},
      {"set_category", &Self::ManualSetCategory},
      // No screen unlocks all outfits.
      {"used_unlock_all", [](Self&) { return false; }},
      {"update", &Self::Update},
      {ButtonDownMsg::kType, &Self::OnButtonDown},
      {UIComponentScrollMsg::kType, &Self::OnScroll},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

bool OutfitPanel::IsLoaded() {
  OutfitChar* holder = GetOutfitChar();
  return UIPanel::IsLoaded() && (!holder || holder->IsCharLoaded());
}

void OutfitPanel::FinishLoad() {
  UIPanel::FinishLoad();
  mLoader = GetChar() ? OutfitLoader::FirstIn(GetChar()) : nullptr;
}

void OutfitPanel::Enter() {
  RefreshLists();
  UIPanel::Enter();
}

void OutfitPanel::Exit() {
  UIPanel::Exit();
  if (FocusCategory().Null() || SelectedOutfit().Null()) {
    mStored = {};
  } else {
    PutStoredBack();
    GetOutfitChar()->Save();
  }
}

// Queries

bool OutfitPanel::Setting(Symbol key, bool fallback) const {
  return TypeDef() ? TypeDef()->FindOr(key, fallback) : fallback;
}

OutfitChar* OutfitPanel::GetOutfitChar() const { return Property("outfit_char").Obj<OutfitChar>(); }

CompositeCharacter* OutfitPanel::GetChar() const {
  const OutfitChar* holder = GetOutfitChar();
  return holder ? holder->GetChar() : nullptr;
}

TourCharLocal* OutfitPanel::GetTourChar() const {
  const OutfitChar* holder = GetOutfitChar();
  return holder ? holder->GetTourChar() : nullptr;
}

bool OutfitPanel::IsChangingOutfit() const { return mLoader && mLoader->IsLoading(); }

/// Without a character to dress, no component has a category.
Symbol OutfitPanel::ComponentCategory(const UIComponent* component) const {
  if (!component || !mLoader || !GetTourChar()) return {};
  const Symbol category = FileGetBase(component->Name());
  return mLoader->FindCategory(ComponentToCharCategory(category)) ? category : Symbol();
}

OutfitProvider* OutfitPanel::ProviderOf(Symbol category) const {
  const TourCharLocal* tourChar = GetTourChar();
  return tourChar ? TheShop->FindProvider(tourChar->GetGender(), category) : nullptr;
}

Symbol OutfitPanel::FocusOutfit() {
  auto* list = dynamic_cast<UIList*>(FocusComponent());
  if (!list || FocusCategory().Null()) return {};
  if (list->SelectedSym(false) == kMaleOnlyHead && GetTourChar()->GetGender() == "female") {
    PassOver(*list);
  }
  return list->SelectedSym(false);
}

/// The cursor has come from the outfit that is being worn, and goes on the same way if it can.
void OutfitPanel::PassOver(UIList& list) const {
  const OutfitProvider* provider = FocusProvider();
  if (!provider) return;
  const int at = list.Selected();
  const int step = provider->DataIndex(SelectedOutfit(FocusCategory())) > at ? -1 : 1;
  const bool isPastEnd = at + step < 0 || at + step >= provider->NumData();
  list.SetSelected(isPastEnd ? at - step : at + step);
}

OutfitConfig* OutfitPanel::FindOutfitConfig() const {
  CompositeCharacter* character = GetChar();
  return character ? character->FindOutfitConfig(ComponentToCharCategory(FocusCategory()))
                   : nullptr;
}

Symbol OutfitPanel::SelectedOutfit(Symbol category) const {
  const TourCharLocal* tourChar = GetTourChar();
  return tourChar ? tourChar->SelectedOutfitGroup(ComponentToCharCategory(category)) : Symbol();
}

String OutfitPanel::CamBaseName(Symbol category) const {
  const OutfitProvider* provider = ProviderOf(category);
  return provider ? provider->CamBaseName() : String(category.View());
}

// Browsing

void OutfitPanel::SelectOutfit(Symbol category, Symbol outfit) {
  category = ComponentToCharCategory(category);
  TourCharLocal* tourChar = GetTourChar();
  if (!tourChar || category.Null() || outfit.Null() || SelectedOutfit(category) == outfit) return;
  if (tourChar->FindOutfitGroup(category)) {
    return tourChar->SelectOutfitGroup(GetChar(), category, outfit);
  }
  if (category != "heads") return tourChar->SelectOutfit(GetChar(), category, outfit);

  // Facial hair is made for one head, and comes back with it.
  const Symbol facialHair =
      outfit == SelectedOutfit() ? mStored.facialHair : Symbol(OutfitLoader::kNoneName);
  const bool changes = tourChar->SelectedOutfit(kFacialHair) != facialHair;
  if (changes) tourChar->SelectOutfit(GetChar(), kFacialHair, facialHair);
  tourChar->SelectOutfit(GetChar(), category, outfit);
  if (changes) RefreshLists();
}

OutfitPanel::Attire OutfitPanel::AttireIn(Symbol category) const {
  const TourCharLocal* tourChar = GetTourChar();
  if (!tourChar) return {};
  Attire attire{.outfit = SelectedOutfit(category), .eyebrowColor = tourChar->Look(kEyebrowColor)};
  if (category == "heads") attire.facialHair = tourChar->SelectedOutfit(kFacialHair);
  category = ComponentToCharCategory(category);
  for (int option = 0; option < std::ssize(attire.colors); ++option) {
    attire.colors[option] =
        tourChar->OutfitColor(category, tourChar->SelectedOutfit(category), option);
  }
  return attire;
}

void OutfitPanel::PutStoredBack() {
  TourCharLocal* tourChar = GetTourChar();
  const Symbol category = ComponentToCharCategory(FocusCategory());
  if (tourChar && !category.Null() && !SelectedOutfit().Null()) {
    SelectOutfit(category, SelectedOutfit());
    const Symbol outfit = tourChar->SelectedOutfit(category);
    for (int option = 0; option < std::ssize(mStored.colors); ++option) {
      const int color = mStored.colors[option];
      if (tourChar->OutfitColor(category, outfit, option) == color) continue;
      tourChar->SetOutfitColor(GetChar(), category, outfit, option, color);
      if (OutfitConfig* config = FindOutfitConfig()) config->CompositeColors();
    }
    if (tourChar->Look(kEyebrowColor) != mStored.eyebrowColor) {
      tourChar->SetLook(GetChar(), kEyebrowColor, mStored.eyebrowColor);
    }
  }
  mStored = {};
}

void OutfitPanel::RefreshLists() {
  if (!LoadedDir()) return;
  const Symbol genre = FindProperty("genre").value_or(Symbol()).Sym();
  for (UIList* list : ObjDirItr<UIList>(LoadedDir(), true)) {
    const Symbol category = ComponentCategory(list);
    OutfitProvider* provider = ProviderOf(category);
    if (!provider) continue;
    const bool isOpen = !SelectedOutfit().Null() && list == FocusComponent();
    provider->SetOutfits(genre, GetTourChar(), IsCloset(), !InShop());
    provider->SetShowText(Setting("show_outfit_text", false));
    list->SetProvider(provider);
    if (MarksWornOutfit() || isOpen) list->SetSelected(SelectedOutfit(category), false, -1);
    list->MakeDirty();
  }
}

void OutfitPanel::SetCategory(Symbol category, Move move) {
  auto* list = category.Null() ? nullptr : FindInScene<UIList>(MakeString("%s.lst", category));
  if (!list || !GetTourChar()) return;
  const bool opens = move == Move::kOpen;
  if (opens && Setting("select_cam", true)) GetOutfitChar()->SelectCam(CamBaseName(category));

  const bool skipsButtons = Setting("skip_buttons", false);
  if (move != Move::kUndo || !skipsButtons) {
    auto* button = FindInScene<UIComponent>(MakeString("%s.btn", category), false);
    SetFocusComponent(opens || skipsButtons || !button ? list : button);
    if (MarksWornOutfit()) list->SetSelected(SelectedOutfit(category), false, -1);
    Update();
  }
  if (opens) SelectOutfit(category, list->SelectedSym(false));
}

void OutfitPanel::StoreOutfit() {
  const OutfitProvider* provider = FocusProvider();
  if (!provider || provider->NumData() == 0) return;
  mStored = AttireIn(FocusCategory());
  SetCategory(FocusCategory(), Move::kOpen);
}

void OutfitPanel::ManualSetCategory(Symbol category, bool store) {
  // Opening the list in the shop puts on the outfit under its cursor, which is not paid for.
  const Attire worn = AttireIn(category);
  SetCategory(category, store ? Move::kOpen : Move::kClose);
  if (store) mStored = worn;
}

void OutfitPanel::ConfirmOutfit() {
  mStored = {};
  SetCategory(FocusCategory(), Move::kClose);
  if (OutfitChar* holder = GetOutfitChar()) holder->Save();
  if (FocusCategory() == "heads") RefreshLists();
  HandleType(Message("confirm_outfit"));
}

DataNode OutfitPanel::UndoOutfit() {
  PutStoredBack();
  SetCategory(FocusCategory(), Move::kUndo);
  const DataNode result = HandleType(Message("undo_outfit"));
  return result.IsUnhandled() ? DataNode(0) : result;
}

DataNode OutfitPanel::OnButtonDown(const ButtonDownMsg& msg) const {
  const JoypadAction action = msg.Action();
  const auto* list = dynamic_cast<const UIList*>(FocusComponent());
  bool swallows = false;
  if (IsChangingOutfit()) {
    swallows = action == kActionConfirm || action == kActionOption || action == kActionAltOption;
  } else if (list && list->IsScrolling()) {
    swallows = action == kActionConfirm || action == kActionCancel;
  }
  return swallows ? DataNode(1) : DataNode::Unhandled();
}

DataNode OutfitPanel::OnScroll() {
  SelectOutfit(FocusCategory(), FocusOutfit());
  return DataNode::Unhandled();
}

// The display

void OutfitPanel::Update() {
  auto* details = FindInScene<RndGroup>("outfit.grp", false);
  if (!details) return;
  const Symbol outfit = FocusOutfit();
  const bool isBrowsing = !outfit.Null() && FocusProvider();
  ShowButtons(!isBrowsing);
  details->SetShowing(isBrowsing);
  if (isBrowsing) {
    ShowOutfitHelp(FocusCategory(), outfit);
    ShowOutfitLabels(FocusCategory(), outfit);
  } else {
    SetHelpBar({Help("cancel", "helpbar_back"), Help("view_modify", "help_move"),
                Help("confirm", "shop_hb_category")});
  }
}

void OutfitPanel::ShowButtons(bool show) const {
  for (DuviButton* button : ObjDirItr<DuviButton>(LoadedDir(), true)) {
    button->SetShowing(show && button->GetState() != UIComponent::kDisabled);
  }
}

void OutfitPanel::ShowOutfitHelp(Symbol category, Symbol outfit) const {
  const int price = GetTourChar()->HasOutfit(category, outfit) ? 0 : FocusProvider()->Cost(outfit);
  Symbol confirm = "shop_hb_purchase";
  if (price > GetTourChar()->Money()) {
    confirm = {};
  } else if (GetTourChar()->HasGroupSelection(category, outfit)) {
    confirm = "shop_hb_choosegroup";
  } else if (price == 0) {
    confirm = FindOutfitConfig() ? "shop_hb_choosecolor" : "shop_hb_select";
  }
  SetHelpBar({Help("cancel", "helpbar_back"), Help("view_modify", "shop_hb_change_camera"),
              Help("confirm", confirm)});
}

void OutfitPanel::ShowOutfitLabels(Symbol category, Symbol outfit) const {
  auto* name = FindInScene<DuviLabel>("outfit.lbl");
  auto* description = FindInScene<DuviLabel>("outfit_desc.lbl");
  auto* bought = FindInScene<DuviLabel>("outfit_bought.lbl");
  auto* price = FindInScene<DuviLabel>("outfit_cost.lbl");
  if (!name || !description || !bought || !price) return;

  const Symbol token = FocusProvider()->Token(outfit);
  const int cost = FocusProvider()->Cost(outfit);
  const bool owned = GetTourChar()->HasOutfit(category, outfit);
  const bool isForSale = !owned && cost != 0;
  const bool isTooDear = isForSale && GetTourChar()->Money() < cost;
  name->SetTextToken(token);
  bought->SetShowing(owned && cost != 0 && !IsCloset());
  price->SetShowing(isForSale);
  if (isForSale) price->SetLocalized(FmtMoney(cost));
  description->SetTextToken(isTooDear ? "shop_cant_afford_text" : MakeString("%s_desc", token));
  for (DuviLabel* label : {name, price, description}) {
    label->SetState(isTooDear ? UIComponent::kDisabled : UIComponent::kNormal);
  }
}
