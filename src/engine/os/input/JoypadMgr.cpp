#include "engine/os/input/JoypadMgr.h"

#include <algorithm>
#include <vector>

#include "engine/os/input/Joypad.h"
#include "engine/os/input/JoypadMsgs.h"

JoypadMgr* TheJoypadMgr = nullptr;

namespace {

/// Readings merge, since a drum hit arrives as a colour and its flags, one by one, and receivers
/// must see them together. They stay apart where merging would lose a tap or, as releases are sent
/// before presses, let go of a fret ahead of the strum that played it. A pad that passes straight
/// to a controller of the same kind was never empty.
bool CanMerge(const JoypadReading& before, const JoypadReading& last, const JoypadReading& next) {
  if (last.type.Null()) return before.type == next.type;
  if (before.type != last.type || last.type != next.type) return false;
  const uint32_t pressed = last.Buttons() & ~before.Buttons();
  const uint32_t released = before.Buttons() & ~last.Buttons();
  const bool releasesAfterPress = pressed && (last.Buttons() & ~next.Buttons());
  return !releasesAfterPress && !(released & next.Buttons());
}

}  // namespace

JoypadMgr::JoypadMgr() {
  for (int user = 0; user < kNumUsers; ++user) mPads[user].data.mUserNum = user;
}

int JoypadMgr::FirstPadOf(int userNum) const {
  for (int pad = 0; pad < kNumJoypads; ++pad) {
    if (mPads[pad].data.UserNum() == userNum) return pad;
  }
  return kNoPad;
}

void JoypadMgr::Reassign(std::initializer_list<Assignment> assignments) {
  std::vector<Assignment> changes;
  for (auto [userNum, pad] : assignments) {
    if (!IsPad(pad)) pad = kNoPad;
    const bool isUser = userNum >= 0 && userNum < kNumUsers;
    if (isUser && FirstPadOf(userNum) != pad) changes.push_back({userNum, pad});
  }
  for (const Assignment& change : changes) {
    const int oldPad = FirstPadOf(change.userNum);
    if (oldPad != kNoPad) mPads[oldPad].data.mUserNum = JoypadData::kNonUser;
  }
  for (const Assignment& change : changes) {
    if (change.pad != kNoPad) mPads[change.pad].data.mUserNum = change.userNum;
  }
  for (const Assignment& change : changes) {
    mPadMessages.Export(JoypadReassignMsg(change.userNum, change.pad));
  }
}

void JoypadMgr::SetLocked(int pad, bool locked) {
  if (!IsPad(pad)) return;
  mPads[pad].lockedType = locked ? mPads[pad].data.mReading.type : Symbol();
  mPads[pad].lockedDevice = mPads[pad].device;
}

bool JoypadMgr::IsLent(int pad) const {
  return IsLocked(pad) && mPads[pad].device != mPads[pad].lockedDevice;
}

int JoypadMgr::Claim(Symbol type, const std::string& device) {
  enum Fit { kNone, kFree, kKeptForKind, kKeptForDevice };
  const auto fit = [&](const Pad& pad) {
    if (pad.claimed) return kNone;
    if (pad.lockedType != type) return pad.lockedType.Null() ? kFree : kNone;
    return pad.lockedDevice == device ? kKeptForDevice : kKeptForKind;
  };
  const auto best = std::ranges::max_element(mPads, {}, fit);
  if (fit(*best) == kNone) return kNoPad;
  const int pad = static_cast<int>(best - mPads.begin());
  best->claimed = true;
  best->device = device;
  Submit(pad, {.type = type});
  return pad;
}

void JoypadMgr::Release(int pad) {
  Submit(pad, {});
  mPads[pad].claimed = false;
}

void JoypadMgr::Submit(int pad, const JoypadReading& reading) {
  std::deque<JoypadReading>& pending = mPads[pad].pending;
  const JoypadReading& before = pending.size() > 1 ? pending.end()[-2] : mPads[pad].data.mReading;
  if (!pending.empty() && CanMerge(before, pending.back(), reading)) pending.pop_back();
  pending.push_back(reading);
}

void JoypadMgr::Poll() {
  for (int pad = 0; pad < kNumJoypads; ++pad) {
    std::deque<JoypadReading>& pending = mPads[pad].pending;
    while (!pending.empty()) {
      const JoypadReading reading = pending.front();
      pending.pop_front();
      Report(pad, reading);
    }
  }
}

void JoypadMgr::Report(int pad, const JoypadReading& reading) {
  JoypadData& data = mPads[pad].data;
  const JoypadData old = data;
  data.Take(reading);
  if (data.Presses() & ~old.Presses()) mLastPressMs = SystemMs();
  SendButtons<ButtonUpMsg>(pad, old.Presses() & ~data.Presses(), old.mReading.type);
  if (reading.type != old.mReading.type) {
    mPadMessages.Export(JoypadConnectionMsg(data.UserNum(), data.IsConnected(), pad));
  }
  SendButtons<ButtonDownMsg>(pad, data.Presses() & ~old.Presses(), reading.type);
}

// In the order of their numbers, which puts frets before the strum bar.
template <class Msg>
void JoypadMgr::SendButtons(int pad, uint32_t buttons, Symbol type) {
  for (int number = 0; number < kNumPadButtons; ++number) {
    if (!(buttons & ButtonBit(number))) continue;
    const auto button = static_cast<JoypadButton>(number);
    mPadMessages.Export(
        Msg(mPads[pad].data.UserNum(), button, JoypadButtonToAction(button, type), pad));
  }
}
