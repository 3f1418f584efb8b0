#pragma once

#include "engine/ui/UIPanel.h"

/// A panel that takes no presses from "wait_for_session_ready" until the session has been made. Its
/// script then hears "session_ready_complete_msg".
class SessionPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("SessionPanel")

  DataNode Handle(DataArray* msg, bool warn) override;
  void Enter() override;
  void Exit() override;

 private:
  void WaitForSessionReady();
  DataNode OnSessionReadyComplete();
  DataNode OnButtonDown() const { return mWaiting ? 1 : DataNode::Unhandled(); }

  bool mWaiting = false;
};
