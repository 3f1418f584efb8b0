#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/input/InputDevices.h"

namespace platform {

/// A controller made of software that `InputDevices` takes for a real one: plugged in while it
/// lives, which must be within the life of `InputDevices`. It has the standard gamepad layout, or
/// else that many buttons, six axes and a hat.
class VirtualDevice {
 public:
  explicit VirtualDevice(const std::string& name, std::optional<int> numButtons = {});
  VirtualDevice(const VirtualDevice&) = delete;
  VirtualDevice& operator=(const VirtualDevice&) = delete;
  ~VirtualDevice();

  /// Moves a control, named as for `Control::FromPadName`.
  void Set(std::string_view control, float value);

 private:
  DeviceId mId = 0;
};

/// Presses or releases a key, named as for `Control::FromKeyName`, as the keyboard would.
void SimulateKey(std::string_view name, bool pressed);
/// A few characters, as the keyboard's layout would give them.
void SimulateText(const std::string& utf8);
/// Gives the keys to the game's window, or to another one.
void SimulateFocus(bool hasKeys);

}  // namespace platform
