#include "engine/os/input/JoypadClient.h"

#include <vector>

#include "engine/obj/MessageTable.h"
#include "engine/os/input/Joypad.h"
#include "engine/system/SystemConfig.h"
#include "platform/machine/Clock.h"

using platform::Clock;

namespace {

constinit std::vector<JoypadClient*> sClients;

}  // namespace

JoypadClient::JoypadClient(Vtn::Object* owner) : mOwner(owner) {
  if (const DataArray* config = FindSystemConfig("joypad")) {
    config->FindData("hold_ms", mHoldMs);
    config->FindData("repeat_ms", mRepeatMs);
  }
  JoypadSubscribe(this);
  sClients.push_back(this);
}

JoypadClient::JoypadClient(int userNum, Vtn::Object* owner) : JoypadClient(owner) {
  mUserNum = userNum;
}

JoypadClient::~JoypadClient() {
  std::erase(sClients, this);
  JoypadUnsubscribe(this);
}

void JoypadClient::SetRepeatMask(uint32_t buttons) {
  mRepeatMask = buttons;
  mHolds = {};
}

DataNode JoypadClient::Handle(DataArray* msg, bool warn) {
  static const MessageTable<JoypadClient> kMessages{
      {ButtonDownMsg::kType, &JoypadClient::OnButtonDown},
      {ButtonUpMsg::kType, &JoypadClient::OnButtonUp},
      {JoypadConnectionMsg::kType,
       [](JoypadClient& self, const JoypadConnectionMsg& change) {
         if (self.Wants(change.PadNum())) self.mOwner->Handle(change, false);
       }},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

void JoypadClient::PollAll() {
  // By index, since an owner may make and destroy clients when it hears of a repeat.
  for (int pad = 0; pad < kNumJoypads; ++pad) {
    for (size_t i = 0; i < sClients.size(); ++i) sClients[i]->Repeat(pad);
  }
}

bool JoypadClient::Wants(int pad) const {
  return !mUserNum || *mUserNum == JoypadGetUserFromPadNum(pad);
}

JoypadButton JoypadClient::Translate(JoypadButton button) const {
  if (!mVirtualDpad || button < kPadLeftStickUp || button > kPadLeftStickLeft) return button;
  return static_cast<JoypadButton>(button - kPadLeftStickUp + kPadUp);
}

void JoypadClient::OnButtonDown(const ButtonDownMsg& msg) {
  if (!Wants(msg.PadNum())) return;
  const JoypadButton button = Translate(msg.Button());
  if (mRepeatMask & ButtonBit(button))
    mHolds.at(msg.PadNum()) = {button, Clock::Millis() + mHoldMs};
  Send<ButtonDownMsg>(button, msg.PadNum());
}

void JoypadClient::OnButtonUp(const ButtonUpMsg& msg) {
  const JoypadButton button = Translate(msg.Button());
  Hold& hold = mHolds.at(msg.PadNum());
  if (hold.button == button) hold = {};
  if (Wants(msg.PadNum())) Send<ButtonUpMsg>(button, msg.PadNum());
}

void JoypadClient::Repeat(int pad) {
  Hold& hold = mHolds[pad];
  if (hold.button == kPadNoButton || Clock::Millis() < hold.nextRepeatMs || !Wants(pad)) return;
  hold.nextRepeatMs = Clock::Millis() + mRepeatMs;
  Send<ButtonDownMsg>(hold.button, pad);
}

template <class Msg>
void JoypadClient::Send(JoypadButton button, int pad) {
  const JoypadAction action = JoypadButtonToAction(button, JoypadControllerTypePadNum(pad));
  mOwner->Handle(Msg(JoypadGetUserFromPadNum(pad), button, action, pad), false);
}
