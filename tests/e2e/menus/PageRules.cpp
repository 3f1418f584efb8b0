#include "e2e/menus/PageRules.h"

#include <algorithm>

#include "engine/obj/ObjDirItr.h"
#include "engine/synth/stream/MetaMusic.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIPanel.h"
#include "engine/ui/UIScreen.h"
#include "engine/ui/list/ListElement.h"
#include "engine/ui/list/UIList.h"
#include "engine/ui/widgets/UIButton.h"
#include "engine/ui/widgets/UILabel.h"
#include "engine/ui/widgets/UISlider.h"
#include "game/hud/widgets/DuviHighlight.h"
#include "game/menus/shell/DuviUI.h"
#include "game/menus/shell/MetaPanel.h"
#include "support/EngineTest.h"

namespace {

/// Each panel is held once for each screen that shows it.
String FaultOfHolds(UIPanel& panel) {
  const auto hasPanel = [&](const UIScreen* screen) { return screen->HasPanel(&panel); };
  int screens = std::ranges::count_if(TheUI->PushedScreens(), hasPanel);
  if (TheUI->CurrentScreen()) screens += hasPanel(TheUI->CurrentScreen());
  // The overlays belong to no screen, and are loaded for good.
  bool isOverlay = true;
  for (UIScreen* screen : ObjDirItr<UIScreen>(ObjectDir::sMainDir, false)) {
    isOverlay &= !hasPanel(screen);
  }
  const int holds = panel.NumLoadHolds();
  if (holds == screens || (isOverlay && holds == 1)) return {};
  return MakeString("%s is held %d times for %d screens", panel.Name(), holds, screens);
}

String FaultOfFocus() {
  const UIPanel* panel = TheUI->FocusPanel();
  if (!panel || !panel->IsUp() || !panel->LoadedDir()) return {};
  const auto isUsable = [](const UIComponent* widget) {
    const bool isForUse =
        dynamic_cast<const UIButton*>(widget) || dynamic_cast<const UIList*>(widget);
    return isForUse && widget->Showing() && widget->GetState() != UIComponent::kDisabled;
  };
  if (isUsable(panel->FocusComponent()) ||
      std::ranges::none_of(panel->LoadedDir()->Components(), isUsable)) {
    return {};
  }
  return MakeString("%s has a focus that cannot be seen or used", panel->Name());
}

String FaultOfRow(const UIList& list, int slot) {
  const ListState& state = list.GetListState();
  const int data = state.Display2Data(slot);
  const ListElement* row = list.GetListDisplay().Element(slot);
  if (data < 0 || data >= state.Provider()->NumData() || !row) return {};
  for (const DataNode& entry : list.TypeDef()->FindArray("element")->Nodes(1)) {
    const Symbol name = entry.Array()->Sym(0);
    const auto* label = dynamic_cast<const UILabel*>(row->SlotObject(name));
    if (!label) continue;
    const String text = state.Provider()->Text(state.Display2Showing(slot), data, name);
    if (label->Text() != text) {
      return MakeString("shows '%s' for '%s' in row %d", label->Text(), text, data);
    }
  }
  return {};
}

String FaultOfList(const UIList& list) {
  const ListState& state = list.GetListState();
  const ListDisplay& display = list.GetListDisplay();
  if (!list.TypeDef() || !list.Showing() || display.IsDirty() || state.IsScrolling()) return {};
  const int rows = state.Provider() ? state.Provider()->NumData() : 0;
  if (rows == 0) return {};
  const int selected = list.SelectedData();
  if (selected < 0 || selected >= rows) {
    return MakeString("has selected row %d of %d", selected, rows);
  }
  if (!state.IsActive(selected)) return "has selected an inactive row";
  for (int slot = 0; slot < display.NumDisplay(); ++slot) {
    if (const String fault = FaultOfRow(list, slot); !fault.empty()) return fault;
  }
  return {};
}

/// The focus is lit and nothing else is, and the highlight is on it.
String FaultOfLight(UIComponent& widget) {
  auto* scene = dynamic_cast<PanelDir*>(widget.Dir());
  if (!scene || dynamic_cast<const UISlider*>(&widget)) return {};
  const UIComponent* focus = scene->FocusComponent();
  if (dynamic_cast<const DuviHighlight*>(&widget)) {
    return widget.TransParent() == focus ? "" : "is not on the focus";
  }
  const bool isLit =
      widget.GetState() == UIComponent::kFocused || widget.GetState() == UIComponent::kSelecting;
  if (isLit == (focus == &widget)) return {};
  return isLit ? "is lit without the focus" : "has the focus and is not lit";
}

String FaultOfWidgets(const UIPanel& panel) {
  if (!panel.LoadedDir() || !panel.IsUp() || !panel.Showing()) return {};
  for (UIComponent* widget : ObjDirItr<UIComponent>(panel.LoadedDir(), true)) {
    String fault = FaultOfLight(*widget);
    const auto* list = dynamic_cast<const UIList*>(widget);
    if (fault.empty() && list) fault = FaultOfList(*list);
    if (!fault.empty()) return MakeString("%s %s", PathName(widget), fault);
  }
  return {};
}

/// The main menu has music, and nothing is left over from a game.
String FaultOfHome() {
  const UIScreen* screen = TheUI->CurrentScreen();
  if (!screen || screen->Name() != "main_screen" || TheDuviUI->HasEvent()) return {};
  for (const char* leftover : {"{gamecfg get_num_participants}", "{session num_players}",
                               "{session state}", "{game is_up}", "{meta_performer num_songs}",
                               "{!= {tour get_duvi} ''}", "{input_mgr has_user}"}) {
    if (EngineTest::Script(leftover).Bool()) return MakeString("%s is left over", leftover);
  }
  const auto* meta = ObjectDir::sMainDir->Find<MetaPanel>("meta");
  return meta->GetMetaMusic()->IsPlaying() ? "" : "There is no music";
}

}  // namespace

String FaultOfPage() {
  if (TheUI->InTransition()) return {};
  String fault = FaultOfFocus();
  if (fault.empty()) fault = FaultOfHome();
  for (UIPanel* panel : ObjDirItr<UIPanel>(ObjectDir::sMainDir, false)) {
    if (fault.empty()) fault = FaultOfHolds(*panel);
    if (fault.empty()) fault = FaultOfWidgets(*panel);
  }
  return fault;
}
