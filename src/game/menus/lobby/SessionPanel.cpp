#include "game/menus/lobby/SessionPanel.h"

#include "engine/obj/MessageTable.h"
#include "engine/os/input/JoypadMsgs.h"
#include "game/band/session/SessionMgr.h"

DataNode SessionPanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<SessionPanel> kMessages{
      {"wait_for_session_ready", &SessionPanel::WaitForSessionReady},
      {ButtonDownMsg::kType, &SessionPanel::OnButtonDown},
      {SessionReadyCompleteMsg::kType, &SessionPanel::OnSessionReadyComplete},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

void SessionPanel::Enter() {
  UIPanel::Enter();
  mWaiting = false;
}

void SessionPanel::Exit() {
  UIPanel::Exit();
  TheSessionMgr->RemoveSink(this, SessionReadyCompleteMsg::kType);
}

void SessionPanel::WaitForSessionReady() {
  mWaiting = true;
  TheSessionMgr->AddSink(this, SessionReadyCompleteMsg::kType);
}

DataNode SessionPanel::OnSessionReadyComplete() {
  mWaiting = false;
  TheSessionMgr->RemoveSink(this, SessionReadyCompleteMsg::kType);
  return DataNode::Unhandled();
}
