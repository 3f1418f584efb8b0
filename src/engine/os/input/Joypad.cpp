#include "engine/os/input/Joypad.h"

#include <cmath>
#include <memory>
#include <utility>

#include "engine/os/input/JoypadClient.h"
#include "engine/os/input/JoypadMgr.h"
#include "engine/os/input/PadDevices.h"
#include "engine/system/Locale.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataFunc.h"
#include "platform/input/Control.h"

namespace {

constinit std::unique_ptr<PadDevices> sDevices;

/// The (button action) pairs of a kind of controller.
std::span<const DataNode> ButtonMeanings(Symbol controllerType) {
  const DataArray* meanings = FindSystemConfig("joypad", "button_meanings", controllerType);
  return meanings ? meanings->Nodes(1) : std::span<const DataNode>();
}

DataNode OnKeyboardPad(DataArray*) { return JoypadKeyboardPad(); }

}  // namespace

void JoypadInit(bool useDevices) {
  TheJoypadMgr = new JoypadMgr;
  DataRegisterFunc("keyboard_pad", OnKeyboardPad);
  if (useDevices) sDevices = std::make_unique<PadDevices>(FindSystemConfig("joypad"));
}

void JoypadTerminate() {
  sDevices.reset();
  delete std::exchange(TheJoypadMgr, nullptr);
}

void JoypadLabelKeys() {
  for (char key = 'A'; key <= 'Z'; ++key) {
    const String name(1, key);
    TheLocale->Replace('[' + name + ']', platform::Control::KeyLabel(name));
  }
}

void JoypadPoll() {
  if (sDevices) sDevices->Poll();
  TheJoypadMgr->Poll();
  JoypadClient::PollAll();
}

void JoypadSubscribe(Vtn::Object* sink, Symbol message) {
  TheJoypadMgr->PadMessages().AddSink(sink, message);
}

void JoypadUnsubscribe(Vtn::Object* sink, Symbol message) {
  if (TheJoypadMgr) TheJoypadMgr->PadMessages().RemoveSink(sink, message);
}

void KeyboardSubscribe(Vtn::Object* sink) { TheJoypadMgr->KeyMessages().AddSink(sink); }

void KeyboardUnsubscribe(Vtn::Object* sink) {
  if (TheJoypadMgr) TheJoypadMgr->KeyMessages().RemoveSink(sink);
}

int JoypadKeyboardPad() { return sDevices ? sDevices->KeyboardPad() : kNoPad; }

int64_t JoypadIdleMs() { return SystemMs() - TheJoypadMgr->LastPressMs(); }

const JoypadData* JoypadGetPadData(int pad) { return TheJoypadMgr->Data(pad); }

const JoypadData* JoypadGetData(int userNum) {
  return JoypadGetPadData(JoypadGetUsersPadNum(userNum));
}

bool UserHasController(int userNum) { return JoypadGetData(userNum) != nullptr; }

bool JoypadIsConnected(int userNum) {
  const JoypadData* data = JoypadGetData(userNum);
  return data && data->IsConnected();
}

Symbol JoypadControllerType(int userNum) {
  return JoypadControllerTypePadNum(JoypadGetUsersPadNum(userNum));
}

Symbol JoypadControllerTypePadNum(int pad) {
  const JoypadData* data = JoypadGetPadData(pad);
  return (data ? *data : JoypadData()).ControllerType();
}

int GetAccelerationByUser(int userNum) {
  constexpr float kFullSwing = 100;
  const JoypadData* data = JoypadGetData(userNum);
  if (!data) return 0;
  return static_cast<int>(kFullSwing * std::hypot(data->GetAxis(kAxisSX), data->GetAxis(kAxisSY),
                                                  data->GetAxis(kAxisSZ)));
}

bool JoypadPollWiiRemotes() {
  for (int pad = 0; pad < JoypadMgr::kNumUsers; ++pad) {
    if (JoypadGetPadData(pad)->Buttons() != 0) return true;
  }
  return false;
}

int JoypadGetUsersPadNum(int userNum) {
  return userNum == JoypadData::kNonUser ? kNoPad : TheJoypadMgr->FirstPadOf(userNum);
}

int JoypadGetUserFromPadNum(int pad) {
  const JoypadData* data = JoypadGetPadData(pad);
  return data ? data->UserNum() : JoypadData::kNonUser;
}

void JoypadAssociateUserAndPad(int userNum, int pad) {
  if (userNum == JoypadData::kNonUser || !JoypadGetPadData(pad)) return;
  TheJoypadMgr->Reassign(
      {{userNum, pad}, {JoypadGetUserFromPadNum(pad), JoypadGetUsersPadNum(userNum)}});
}

void JoypadSwapUsers(int userA, int userB) {
  TheJoypadMgr->Reassign(
      {{userA, JoypadGetUsersPadNum(userB)}, {userB, JoypadGetUsersPadNum(userA)}});
}

void JoypadSwapPads(int padA, int padB) {
  TheJoypadMgr->Reassign(
      {{JoypadGetUserFromPadNum(padA), padB}, {JoypadGetUserFromPadNum(padB), padA}});
}

void JoypadReserveUserNum(int userNum) { TheJoypadMgr->Reassign({{userNum, kNoPad}}); }

void JoypadFreeUserNum(int userNum) {
  if (UserHasController(userNum)) return;
  TheJoypadMgr->Reassign({{userNum, TheJoypadMgr->FirstPadOf(JoypadData::kNonUser)}});
}

void LockWiiJoypad(int pad) { TheJoypadMgr->SetLocked(pad, true); }

void UnlockWiiJoypad(int pad) { TheJoypadMgr->SetLocked(pad, false); }

void UnlockAllWiiJoypads() {
  for (int pad = 0; pad < kNumJoypads; ++pad) UnlockWiiJoypad(pad);
}

bool JoypadTypeHasLeftyFlip(Symbol controllerType) {
  const DataArray* config = FindSystemConfig("joypad", "controllers", controllerType);
  return config && config->FindOr("lefty_flip", false);
}

JoypadAction JoypadButtonToAction(JoypadButton button, Symbol controllerType) {
  for (const DataNode& node : ButtonMeanings(controllerType)) {
    const DataArrayPtr meaning = node.Array();
    if (meaning->Int(0) == button) return static_cast<JoypadAction>(meaning->Int(1));
  }
  return kActionNone;
}

JoypadButton JoypadActionToButton(int userNum, JoypadAction action) {
  for (const DataNode& node : ButtonMeanings(JoypadControllerType(userNum))) {
    const DataArrayPtr meaning = node.Array();
    if (meaning->Int(1) == action) return static_cast<JoypadButton>(meaning->Int(0));
  }
  return kPadNoButton;
}
