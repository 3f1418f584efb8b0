#pragma once

#include <array>
#include <deque>
#include <initializer_list>
#include <string>

#include "engine/obj/MsgSource.h"
#include "engine/os/input/JoypadData.h"
#include "engine/system/Timer.h"

/// The inside of the input layer: the pads, who holds them, and the readings that have not yet been
/// turned into messages. The rest of the program uses Joypad.h.
class JoypadMgr {
 public:
  static constexpr int kNumUsers = 4;

  struct Assignment {
    int userNum = JoypadData::kNonUser;
    int pad = kNoPad;
  };

  JoypadMgr();

  MsgSource& PadMessages() { return mPadMessages; }
  MsgSource& KeyMessages() { return mKeyMessages; }

  const JoypadData* Data(int pad) const { return IsPad(pad) ? &mPads[pad].data : nullptr; }
  int FirstPadOf(int userNum) const;
  /// Makes all the changes, and only then announces them.
  void Reassign(std::initializer_list<Assignment> assignments);

  void SetLocked(int pad, bool locked);
  bool IsLocked(int pad) const { return IsPad(pad) && !mPads[pad].lockedType.Null(); }

  /// Takes a free pad for a controller: one that is kept for this very device or else for its kind,
  /// else the lowest. kNoPad when full.
  int Claim(Symbol type, const std::string& device);
  /// Whether it was locked by another device than the one that has it now.
  bool IsLent(int pad) const;
  void Release(int pad);
  void Submit(int pad, const JoypadReading& reading);

  void Poll();
  /// In SystemMs.
  int64_t LastPressMs() const { return mLastPressMs; }

 private:
  struct Pad {
    JoypadData data;
    std::deque<JoypadReading> pending;
    Symbol lockedType;
    std::string lockedDevice;
    std::string device;  ///< Also the last one, while none has claimed the pad.
    bool claimed = false;
  };

  static bool IsPad(int pad) { return pad >= 0 && pad < kNumJoypads; }
  void Report(int pad, const JoypadReading& reading);
  template <class Msg>
  void SendButtons(int pad, uint32_t buttons, Symbol type);

  std::array<Pad, kNumJoypads> mPads;
  int64_t mLastPressMs = SystemMs();
  MsgSource mPadMessages;
  MsgSource mKeyMessages;
};

extern JoypadMgr* TheJoypadMgr;
