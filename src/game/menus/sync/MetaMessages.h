#pragma once

// The front end's own net messages.

#include "game/net/messages/NetMessage.h"

/// Has no effect, but holds its place among the codes.
struct CoattailsAchievementMsg : NetMessage {
  NET_MESSAGE(CoattailsAchievementMsg)
  void Dispatch() override {}
};

/// Has the tour's event panel play its preview. Nothing sends it, but it holds its place among the
/// codes.
struct DuviEventPreviewMsg : NetMessage {
  NET_MESSAGE(DuviEventPreviewMsg, flag)
  explicit DuviEventPreviewMsg(bool flag) : flag(flag) {}
  void Dispatch() override;

  bool flag = false;
};

struct TriggerBackSoundMsg : NetMessage {
  NET_MESSAGE(TriggerBackSoundMsg)
  void Dispatch() override;
};
