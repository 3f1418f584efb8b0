#pragma once

#include <map>
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "platform/input/Control.h"

union SDL_Event;

namespace platform {

/// Names a device for as long as it stays plugged in; never used again afterwards.
using DeviceId = int;
inline constexpr DeviceId kKeyboardDevice = -1;

struct DeviceAdded {
  DeviceId device = 0;
  /// In lower case: its name, that of its gamepad layout where it has another, the ids of its
  /// vendor and product as in "0e6f:02a4", and "guitar" or "drum" when the driver knows it for one.
  std::string description;
  bool hasStandardLayout = false;
  int numButtons = 0;
  /// The same whenever a device like it is plugged in at the same place.
  std::string identity;
};

struct DeviceRemoved {
  DeviceId device = 0;
};

struct ControlMoved {
  DeviceId device = 0;
  Control control;
  float value = 0;
};

/// What a key writes, as the keyboard's layout has it. Repeats while held.
struct KeyTyped {
  /// UTF-8. Enter, Tab, Backspace and Escape give their control characters.
  std::string text;
  bool shift = false;
  bool ctrl = false;
  bool alt = false;
};

using InputEvent = std::variant<DeviceAdded, DeviceRemoved, ControlMoved, KeyTyped>;

/// The keyboard and every controller that is plugged in, now or later. The input layer owns it and
/// uses it on the main thread. Keys arrive only while a window has the focus.
class InputDevices {
 public:
  InputDevices();
  InputDevices(const InputDevices&) = delete;
  InputDevices& operator=(const InputDevices&) = delete;
  ~InputDevices();

  /// All that has happened since the last call, in order, so even the shortest tap is seen.
  std::vector<InputEvent> Poll();

 private:
  class OpenDevice;

  void Translate(const SDL_Event& event, std::vector<InputEvent>& out);
  void Add(int deviceIndex, std::vector<InputEvent>& out);

  std::map<DeviceId, std::unique_ptr<OpenDevice>> mDevices;
  bool mStarted = false;
};

}  // namespace platform
