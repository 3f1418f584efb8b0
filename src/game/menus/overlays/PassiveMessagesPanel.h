#pragma once

#include <deque>

#include "engine/ui/UIPanel.h"
#include "game/menus/overlays/PassiveMessenger.h"

class RndAnimatable;

/// Shows short notices one at a time, each for the type's "msg_duration", and takes no input.
/// TheDuviUI draws it over every screen.
class PassiveMessagesPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("PassiveMessagesPanel")

  DataNode Handle(DataArray* msg, bool warn) override;
  void SetTypeDef(DataArray* def) override;
  void Enter() override;
  void Exit() override;
  void Poll() override;

  /// Takes a text that is already localized, and drops it if too many are waiting.
  void QueueMessage(std::string_view text);
  void SetupMessage(std::string_view text);

 private:
  void PollShown();
  void ShowNext();
  void PlaceMessage();

  std::deque<String> mQueue;
  Timer mShown;
  int mDurationMs = 0;
  PassiveMessenger mMessenger;
  ObjPtr<RndAnimatable> mAppear{this};
};
