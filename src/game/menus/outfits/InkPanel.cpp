#include "game/menus/outfits/InkPanel.h"

#include "engine/obj/MessageTable.h"
#include "engine/system/Debug.h"
#include "engine/system/Locale.h"
#include "engine/system/SystemConfig.h"
#include "engine/ui/PanelDir.h"
#include "game/hud/widgets/DuviLabel.h"
#include "game/hud/widgets/DuviList.h"

String InkProvider::Text(int, int data, Symbol) const {
  return NumData() == 0 ? "none" : Localize(DataSymbol(data));
}

DataNode InkPanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<InkPanel> kMessages{
      {"set_gender", &InkPanel::SetGender},
      {"update", &InkPanel::Update},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

void InkPanel::Enter() {
  Refresh();
  UIPanel::Enter();
}

void InkPanel::SetGender(Symbol gender) {
  mGender = gender;
  Refresh();
}

void InkPanel::Refresh() {
  if (mGender == kNoGender) return;
  // The gender may come from a save file.
  const DataArray* tattoos = FindSystemConfig("characters", mGender, "tattoos");
  if (!tattoos) Warn("There are no tattoos for the gender \"%s\"", mGender);
  mProvider.SetList(tattoos ? tattoos->Array(1) : nullptr);
  if (auto* list = FindInScene<DuviList>("ink.lst")) {
    list->SetProvider(&mProvider);
    list->MakeDirty();
    Update();
  }
}

void InkPanel::Update() {
  const auto* list = FindInScene<DuviList>("ink.lst");
  auto* title = FindInScene<DuviLabel>("ink.lbl");
  auto* description = FindInScene<DuviLabel>("ink_desc.lbl");
  if (!list || !title || !description) return;
  const Symbol tattoo = list->SelectedSym(false);
  title->SetTextToken(tattoo);
  description->SetTextToken(tattoo.Null() ? String() : MakeString("%s_desc", tattoo));
}
