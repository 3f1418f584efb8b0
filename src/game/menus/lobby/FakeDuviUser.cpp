#include "game/menus/lobby/FakeDuviUser.h"

#include "engine/os/input/Joypad.h"
#include "engine/os/user/PlatformMgr.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/band/users/PadKinds.h"

int FakeDuviUser::GetPadNum() const { return mUser ? mUser->GetPadNum() : mPad; }

String FakeDuviUser::GetUserName() const { return ThePlatformMgr->GetName(GetPadNum()); }

ControllerType FakeDuviUser::ConnectedControllerType() const {
  return mUser ? mUser->ConnectedControllerType() : GetConnectedControllerType(mPad);
}

bool FakeDuviUser::IsJoypadConnected() const { return !mUser || mUser->IsJoypadConnected(); }

std::vector<FakeDuviUser> GetPadsWithoutUsers(ControllerType type) {
  std::vector<FakeDuviUser> pads;
  for (int pad = 0; pad < kNumJoypads; ++pad) {
    const JoypadData& data = *JoypadGetPadData(pad);
    if (!data.IsConnected() || data.UserNum() != JoypadData::kNonUser) continue;
    if (type == kControllerNone || GetConnectedControllerType(pad) == type) pads.emplace_back(pad);
  }
  return pads;
}
