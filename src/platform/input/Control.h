#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace platform {

/// One key, button or axis of a device. Keys and buttons read 0 or 1, triggers 0 to 1 and other
/// axes -1 to 1.
struct Control {
  enum Kind : int {
    /// By its place on the keyboard, whatever the layout prints on it.
    kKey,
    /// Of the standard gamepad layout, for the devices that are known to have it.
    kButton,
    kAxis,
    /// By the device's own numbering.
    kRawButton,
    kRawAxis,
    kRawHat,
  };
  enum HatDirection : int { kHatUp, kHatRight, kHatDown, kHatLeft, kNumHatDirections };

  Kind kind = kKey;
  int index = 0;

  bool operator==(const Control&) const = default;

  /// "A", "Space", "Left Shift", "F1", "Up" and so on, named as on a US keyboard.
  static std::optional<Control> FromKeyName(std::string_view name);
  /// The letter that the present layout has on the key with that name, or the name itself where
  /// that is no letter of the Latin alphabet. A window must be open.
  static std::string KeyLabel(std::string_view name);
  /// "a", "leftshoulder", "dpup", "rightx" and so on for the standard layout; else "button3",
  /// "axis2", "hat_up".
  static std::optional<Control> FromPadName(std::string_view name);
};

}  // namespace platform
