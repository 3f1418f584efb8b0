#pragma once

#include <string>

#include "engine/os/input/JoypadData.h"

/// A controller worked by code, which is plugged in while it lives. Tests play with these, and each
/// real device works one. What is done to it shows at the next poll of the input layer.
class VirtualPad {
 public:
  /// `type` is a kind of controller, such as "wii_roguitar", "wii_rodrums" or "wii_remote". A
  /// locked pad is kept for the `device` that had it.
  explicit VirtualPad(Symbol type, const std::string& device = {});
  VirtualPad(const VirtualPad&) = delete;
  VirtualPad& operator=(const VirtualPad&) = delete;
  ~VirtualPad();

  /// kNoPad when all pads were taken; it then does nothing.
  int PadNum() const { return mPad; }

  void Press(JoypadButton button, float pressure = 1);
  void Release(JoypadButton button) { Press(button, 0); }
  /// Presses and releases.
  void Tap(JoypadButton button);
  /// The left stick, pushed far enough, also holds the button of that direction.
  void SetAxis(JoypadAxis axis, float value);
  /// Sets every control at once, and the kind of controller.
  void Set(JoypadReading reading);

 private:
  int mPad = kNoPad;
  JoypadReading mReading;
};
