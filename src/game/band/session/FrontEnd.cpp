#include "game/band/session/FrontEnd.h"

#include "engine/ui/UIManager.h"
#include "engine/ui/UIScreen.h"
#include "game/menus/shell/DuviUI.h"
#include "game/menus/shell/InputMgr.h"

namespace front_end {

UIScreen* CurrentScreen() { return TheUI ? TheUI->CurrentScreen() : nullptr; }

bool IsCurrentScreen(std::string_view name) {
  const UIScreen* screen = CurrentScreen();
  return screen && screen->Name() == name;
}

Symbol CurrentEvent() { return TheDuviUI ? TheDuviUI->CurrentEvent() : Symbol(); }

void TriggerEvent(Symbol event, DataArray* init) {
  if (TheDuviUI) TheDuviUI->TriggerEvent(event, init);
}

void ClearAcceptedInvite() {
  if (TheDuviUI) TheDuviUI->SetProperty("invite_accepted", false);
}

void SetNetworkBusy(bool busy) {
  if (TheInputMgr) TheInputMgr->SetNetworkBusy(busy);
}

void ExportLimitChanged() {
  if (TheInputMgr) TheInputMgr->ExportLimitChangedMsg();
}

}  // namespace front_end
