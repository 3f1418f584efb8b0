#pragma once

#include <vector>

#include "engine/os/input/JoypadData.h"
#include "platform/input/Control.h"

class DataArray;

/// Turns the controls of one device into the buttons and axes of a pad, as an entry of
/// config/joypad_devices.dta or config/keyboard.dta says.
class PadLayout {
 public:
  using ControlLookup = std::optional<platform::Control> (*)(std::string_view name);

  PadLayout(const DataArray* config, ControlLookup findControl);

  bool Uses(platform::Control control) const;
  void Move(platform::Control control, float value);
  JoypadReading Reading() const;

 private:
  struct ButtonBinding {
    platform::Control control;
    JoypadButton button = kPadNoButton;
    /// The button is held beyond this value, on its side of zero.
    float threshold = 0.5f;
    float value = 0;
  };

  struct AxisBinding {
    platform::Control control;
    JoypadAxis axis = kAxisLX;
    float scale = 1;
    float value = 0;
  };

  void AddButton(const DataArray* binding, platform::Control control);
  void AddAxis(const DataArray* binding, platform::Control control);

  /// What the pad reads while every control is at zero.
  JoypadReading mRest;
  std::vector<ButtonBinding> mButtons;
  std::vector<AxisBinding> mAxes;
};
