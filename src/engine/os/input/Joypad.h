#pragma once

#include <cstdint>

#include "engine/os/input/JoypadData.h"

// The input layer. Controllers take the lowest free of the eight pads as they are plugged in. Users
// 0 to 3 start out holding the pads of the same numbers. Any user or pad number may be asked about:
// one that does not exist has no controller. Main thread only; messages are in JoypadMsgs.h.

namespace Vtn {
class Object;
}

/// With `useDevices`, the machine's controllers and keyboard become pads.
void JoypadInit(bool useDevices);
void JoypadTerminate();
/// Has the texts name keys as the keyboard's layout does: "[A]" becomes the letter that is where a
/// US keyboard has A. Once the window is open.
void JoypadLabelKeys();
/// Sends the messages for all that the pads have done since the last call.
void JoypadPoll();

/// The empty symbol stands for all joypad messages.
void JoypadSubscribe(Vtn::Object* sink, Symbol message = {});
void JoypadUnsubscribe(Vtn::Object* sink, Symbol message = {});
/// For "key" messages.
void KeyboardSubscribe(Vtn::Object* sink);
void KeyboardUnsubscribe(Vtn::Object* sink);

// State

/// Null when the number is no pad's.
const JoypadData* JoypadGetPadData(int pad);
/// Null when the user holds no pad.
const JoypadData* JoypadGetData(int userNum);
/// Whether the user holds a pad, plugged in or not.
bool UserHasController(int userNum);
bool JoypadIsConnected(int userNum);
/// Both give "none" without a controller.
Symbol JoypadControllerType(int userNum);
Symbol JoypadControllerTypePadNum(int pad);
/// How hard the user's controller is being shaken: 0 at rest, 100 for a full swing on one axis.
int GetAccelerationByUser(int userNum);
/// -1 while the keyboard holds none.
int JoypadKeyboardPad();
/// Since a button of any pad was last pressed, or since the start.
int64_t JoypadIdleMs();
/// Whether a button is held on any of the first four pads.
bool JoypadPollWiiRemotes();

// Users and pads. Every change sends "joypad_reassign".

/// Both give -1 for none.
int JoypadGetUsersPadNum(int userNum);
int JoypadGetUserFromPadNum(int pad);
/// The pad's last user gets the pad that this user gives up.
void JoypadAssociateUserAndPad(int userNum, int pad);
void JoypadSwapUsers(int userA, int userB);
void JoypadSwapPads(int padA, int padB);
/// A remote player has the number, so no pad may speak for it until it is freed.
void JoypadReserveUserNum(int userNum);
void JoypadFreeUserNum(int userNum);

/// A locked pad is kept for the kind of controller that it has now, even while that is unplugged.
void LockWiiJoypad(int pad);
void UnlockWiiJoypad(int pad);
void UnlockAllWiiJoypads();

// What the configuration says of each kind of controller

bool JoypadTypeHasLeftyFlip(Symbol controllerType);
JoypadAction JoypadButtonToAction(JoypadButton button, Symbol controllerType);
/// kPadNoButton when the user's controller has no button for the action.
JoypadButton JoypadActionToButton(int userNum, JoypadAction action);
