#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "engine/system/Symbol.h"

inline constexpr int kNumJoypads = 8;
inline constexpr int kNoPad = -1;

/// Every kind of controller reports these numbers; config/joypad_names.dta has them for scripts.
enum JoypadButton : int {
  kPadL2,
  kPadR2,
  kPadOrange,  ///< Also the kick pedal.
  kPadTilt,
  kPadYellow,
  kPadRed,
  kPadGreen,
  kPadBlue,
  kPadSelect,
  kPadShift,   ///< Held with a guitar's solo frets, and with a hit on a drum.
  kPadCymbal,  ///< Held with a hit on a cymbal.
  kPadStart,
  kPadUp,  ///< Up and down are also the strum bar.
  kPadRight,
  kPadDown,
  kPadLeft,
  kPadLeftStickUp,
  kPadLeftStickRight,
  kPadLeftStickDown,
  kPadLeftStickLeft,
  kPadRightStickUp,
  kPadRightStickRight,
  kPadRightStickDown,
  kPadRightStickLeft,
  kNumPadButtons,
  kPadNoButton = kNumPadButtons,
};

/// The button's bit in a mask; none for a number that is no button.
constexpr uint32_t ButtonBit(int button) {
  return button >= 0 && button < kNumPadButtons ? 1u << button : 0;
}

/// What a button means in the menus.
enum JoypadAction : int {
  kActionNone = 0,
  kActionConfirm = 1,
  kActionCancel = 2,
  kActionOption = 3,
  kActionStart = 4,
  kActionSelect = 5,
  kActionUp = 6,
  kActionRight = 7,
  kActionDown = 8,
  kActionLeft = 9,
  kActionPageBack = 10,
  kActionPageForward = 11,
  kActionOption1 = 12,
  kActionOption2 = 13,
  kActionAltOption = 15,
  kNumJoypadActions = 16,
};

/// The sticks (right and down are positive), the triggers and the motion sensor.
enum JoypadAxis : int {
  kAxisLX,
  kAxisLY,
  kAxisRX,
  kAxisRY,
  kAxisTL,
  kAxisTR,
  kAxisSX,
  kAxisSY,
  kAxisSZ,
  kNumPadAxes,
};

/// From "LX", "LY", "RX", "RY", "TL", "TR", "SX", "SY" or "SZ".
std::optional<JoypadAxis> JoypadAxisFromName(Symbol name);

/// The code that the configuration gives a kind of controller; 0 for an empty pad.
using JoypadType = int;

/// What a controller's controls read at one moment.
struct JoypadReading {
  /// The kind of controller; empty when none is plugged in.
  Symbol type;
  /// How hard each button is held, from 0 (not held) to 1.
  std::array<float, kNumPadButtons> pressures{};
  /// Each from -1 to 1.
  std::array<float, kNumPadAxes> axes{};

  uint32_t Buttons() const;
};

/// One of the pads, as of the button message now going out or else of the last poll. The input
/// layer owns it.
class JoypadData {
 public:
  static constexpr int kNonUser = -1;
  /// Buckets run from 0, for none, to this.
  static constexpr int kMaxBucket = 7;

  bool IsConnected() const { return !mReading.type.Null(); }
  int UserNum() const { return mUserNum; }
  /// "wii_roguitar" and the like, or "none".
  Symbol ControllerType() const;
  JoypadType Type() const;

  /// Bit n is set while button n is held.
  uint32_t Buttons() const { return mButtons; }
  bool IsHeld(int button) const { return mButtons & ButtonBit(button); }
  float GetAxis(JoypadAxis axis) const { return mReading.axes[axis]; }
  /// 0 for a name that is no axis.
  float GetAxis(Symbol name) const;
  /// A guitar's five-way switch; exactly 0 when it has none.
  float EffectsSwitch() const { return GetAxis(kAxisTL); }

  int GetVelocityBucket(Symbol axis) const;
  int GetPressureBucket(JoypadButton button) const;

  /// A kit shows which cymbals it has only by their being hit.
  bool HasGreenCymbal() const { return mHasGreenCymbal; }
  bool HasYellowCymbal() const { return mHasYellowCymbal; }

 private:
  friend class JoypadMgr;

  void Take(const JoypadReading& reading);
  /// Those held that are buttons of their own.
  uint32_t Presses() const { return mButtons & ~mCymbalFlags; }

  JoypadReading mReading;
  uint32_t mButtons = 0;
  /// A kit holds up or down to tell which cymbal was hit.
  uint32_t mCymbalFlags = 0;
  int mUserNum = kNonUser;
  bool mHasGreenCymbal = false;
  bool mHasYellowCymbal = false;
};
