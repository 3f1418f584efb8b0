#pragma once

// What the set-up of a song needs to know of controllers and microphones.

#include "engine/beatmatch/TrackType.h"

class DuviUser;

/// Which users a question about controllers is asked of.
enum GameControllerState : int { kAnyUser, kParticipatingUser, kNonParticipatingUser };

namespace controllers {

/// The kind of beat-match controller that reads the user's pad.
Symbol GetController(DuviUser* user);
constexpr int MaxNumControllers(ControllerType type) { return type == kControllerGuitar ? 2 : 1; }
bool IsControllerAvailable(ControllerType type);
bool IsControllerConnected(ControllerType type, GameControllerState state);
bool HasParticipatingGuitarController();
bool IsControllerTypeWithLowestPadNum(int userNum, ControllerType type);
/// 0 to 4; -1 without a five-way switch, and between its positions.
int GetFxSwitchPosition(int pad);
bool IsMissingMic(int userNum, bool twoWanted);
void AssignUSBMics();

}  // namespace controllers
