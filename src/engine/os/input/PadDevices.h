#pragma once

#include <map>
#include <optional>
#include <vector>

#include "engine/os/input/PadLayout.h"
#include "engine/os/input/VirtualPad.h"
#include "engine/system/data/DataArray.h"
#include "platform/input/InputDevices.h"

/// Makes a pad of each of the machine's controllers, and one of its keyboard. The input layer owns
/// it.
///
/// Pad 0 is the one that is signed in, so it should be the one that is played. The keyboard holds a
/// pad only once it has been used, or from a start without controllers until the first arrives.
/// That can be the pad of a controller that was lost, until it is back.
class PadDevices {
 public:
  /// `config` is the section "joypad", or null for no pads at all.
  explicit PadDevices(const DataArray* config);

  void Poll();
  /// kNoPad while the keyboard holds none.
  int KeyboardPad() const { return mKeyboard ? mKeyboard->pad.PadNum() : kNoPad; }

 private:
  struct Device {
    Device(PadLayout from, const std::string& identity);
    void Move(platform::Control control, float value);

    PadLayout layout;
    VirtualPad pad;
  };

  struct KeyboardInstrument {
    platform::Control key;
    PadLayout layout;
  };

  /// What turns the devices that it detects into pads.
  struct Rule {
    DataArrayPtr detect;
    PadLayout layout;
  };

  void ReadRules(const DataArray* config);
  void ReadKeyboard(const DataArray* config);
  void On(const platform::DeviceAdded& event);
  void On(const platform::DeviceRemoved& event);
  void On(const platform::ControlMoved& event);
  void On(const platform::KeyTyped& event);
  void OnKey(platform::Control key, float value);
  void ChooseInstrument(const PadLayout& layout);
  void Plug(const platform::DeviceAdded& device, const PadLayout& layout);
  /// As that instrument, unless it is plugged in already.
  Device& PlugKeyboard(const PadLayout& layout);

  platform::InputDevices mInput;
  std::vector<Rule> mRules;
  std::map<platform::DeviceId, Device> mDevices;
  /// The first is what the keyboard starts as.
  std::vector<KeyboardInstrument> mInstruments;
  std::optional<Device> mKeyboard;
  bool mKeyboardUsed = false;
  bool mPolled = false;
};
