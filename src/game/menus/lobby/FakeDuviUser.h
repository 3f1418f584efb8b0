#pragma once

#include <vector>

#include "engine/beatmatch/TrackType.h"
#include "engine/os/input/JoypadData.h"
#include "engine/system/String.h"

class DuviUser;

/// Somebody who could take a slot of the lobby: a user here, or a pad whose user's seat has gone to
/// a player of another machine. A value.
class FakeDuviUser {
 public:
  explicit FakeDuviUser(DuviUser* user) : mUser(user) {}
  explicit FakeDuviUser(int pad) : mPad(pad) {}

  /// Null for a bare pad.
  DuviUser* GetUser() const { return mUser; }
  int GetPadNum() const;
  String GetUserName() const;
  ControllerType ConnectedControllerType() const;
  bool IsJoypadConnected() const;

 private:
  DuviUser* mUser = nullptr;
  int mPad = kNoPad;
};

/// kControllerNone stands for any type.
std::vector<FakeDuviUser> GetPadsWithoutUsers(ControllerType type);
