#include "engine/ui/widgets/ScrollSelect.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/user/User.h"
#include "engine/ui/Navigation.h"
#include "engine/ui/UIComponent.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIMsgs.h"

DataNode ScrollSelect::Handle(DataArray* msg, bool warn) {
  static const MessageTable<ScrollSelect> kMessages{
      {"is_scroll_selected", &ScrollSelect::IsScrollSelected},
      {"store", &ScrollSelect::Store},
      {"reset", &ScrollSelect::Reset},
      {"confirm", &ScrollSelect::Reset},
      {"undo",
       [](ScrollSelect& self, User* user) {
         self.RevertScrollSelect(dynamic_cast<UIComponent*>(&self), user);
       }},
  };
  return kMessages.Dispatch<>(*this, msg, warn);
}

bool ScrollSelect::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<ScrollSelect> kProperties{
      {"select_to_scroll", &ScrollSelect::mSelectToScroll},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

bool ScrollSelect::CatchNavAction(JoypadAction action) const {
  return IsScrollSelected() && IsNavAction(action);
}

Symbol ScrollSelect::DrawState(const UIComponent* component) const {
  return mSelectToScroll && IsScrollSelected() ? UIComponent::StateToSym(UIComponent::kSelected)
                                               : component->StateSym();
}

bool ScrollSelect::SelectScrollSelect(UIComponent* component, User* user) {
  if (!mSelectToScroll) return false;
  if (IsScrollSelected()) {
    Reset();
  } else {
    Store();
  }
  TheUI->Handle(UIComponentScrollSelectMsg(component, user, IsScrollSelected()), false);
  return true;
}

bool ScrollSelect::RevertScrollSelect(UIComponent* component, User* user) {
  if (!IsScrollSelected()) return false;
  const bool changed = SelectedAux() != mStoredValue;
  SetSelectedAux(mStoredValue);
  Reset();
  const DataNode answer = TheUI->Handle(UIComponentScrollSelectMsg(component, user, false), false);
  if (changed && answer.IsUnhandled()) TheUI->Handle(UIComponentScrollMsg(component, user), false);
  return true;
}
