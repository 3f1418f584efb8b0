#pragma once

#include <array>
#include <cstdint>

#include "engine/obj/Object.h"
#include "engine/os/input/JoypadMsgs.h"

/// Passes button and connection messages on to its owner, and repeats the press of a button that
/// stays held.
class JoypadClient : public Vtn::Object {
 public:
  /// For the buttons of every pad.
  explicit JoypadClient(Vtn::Object* owner);
  /// For the buttons of one user.
  JoypadClient(int userNum, Vtn::Object* owner);
  ~JoypadClient() override;

  /// Makes the left stick arrive as the d-pad.
  void SetVirtualDpad(bool on) { mVirtualDpad = on; }
  /// Bit n makes button n repeat.
  void SetRepeatMask(uint32_t buttons);
  /// The time until the first repeat, and between later ones.
  void SetHoldMs(float ms) { mHoldMs = ms; }
  void SetRepeatMs(float ms) { mRepeatMs = ms; }

  DataNode Handle(DataArray* msg, bool warn) override;

  /// Sends the repeats that are due, for every client.
  static void PollAll();

 private:
  /// The last repeating button that was pressed on a pad, while it is held.
  struct Hold {
    JoypadButton button = kPadNoButton;
    double nextRepeatMs = 0;
  };

  bool Wants(int pad) const;
  JoypadButton Translate(JoypadButton button) const;
  void OnButtonDown(const ButtonDownMsg& msg);
  void OnButtonUp(const ButtonUpMsg& msg);
  void Repeat(int pad);
  template <class Msg>
  void Send(JoypadButton button, int pad);

  Vtn::Object* mOwner = nullptr;
  std::optional<int> mUserNum;
  bool mVirtualDpad = false;
  uint32_t mRepeatMask = 0;
  float mHoldMs = 400;
  float mRepeatMs = 80;
  std::array<Hold, kNumJoypads> mHolds;
};
