#include "engine/os/input/PadLayout.h"

#include <algorithm>
#include <cmath>

#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataArray.h"

using platform::Control;

namespace {

std::span<const DataNode> Entries(const DataArray* config, Symbol key) {
  const DataArray* list = config->FindArray(key, false);
  return list ? list->Nodes(1) : std::span<const DataNode>();
}

Control ReadControl(const DataArray* binding, PadLayout::ControlLookup findControl) {
  const std::optional<Control> control = findControl(binding->Str(0));
  if (!control) ScriptError(binding, "There is no control named \"%s\"", binding->Str(0));
  return control.value_or(Control());
}

JoypadAxis ReadAxis(const DataArray* binding, int index) {
  const std::optional<JoypadAxis> axis = JoypadAxisFromName(binding->Sym(index));
  if (!axis) ScriptError(binding, "There is no axis named %s", binding->Sym(index));
  return axis.value_or(kAxisLX);
}

Symbol ReadType(const DataArray* config) {
  const Symbol type = config->Find<Symbol>("type");
  if (!FindSystemConfig("joypad", "controllers", type)) {
    ScriptError(config, "There is no controller of type %s", type);
  }
  return type;
}

}  // namespace

PadLayout::PadLayout(const DataArray* config, ControlLookup findControl)
    : mRest{.type = ReadType(config)} {
  for (const DataNode& node : Entries(config, "buttons")) {
    AddButton(node.Array(config), ReadControl(node.Array(config), findControl));
  }
  for (const DataNode& node : Entries(config, "axes")) {
    AddAxis(node.Array(config), ReadControl(node.Array(config), findControl));
  }
  for (const DataNode& node : Entries(config, "rest")) {
    const DataArrayPtr rest = node.Array(config);
    mRest.axes[ReadAxis(rest, 0)] = rest->Float(1);
  }
}

void PadLayout::AddButton(const DataArray* binding, Control control) {
  ButtonBinding added{control, static_cast<JoypadButton>(binding->Int(1))};
  if (binding->Size() > 2) added.threshold = binding->Float(2);
  if (!ButtonBit(added.button)) return ScriptError(binding, "There is no button %d", added.button);
  mButtons.push_back(added);
}

void PadLayout::AddAxis(const DataArray* binding, Control control) {
  AxisBinding added{control, ReadAxis(binding, 1)};
  if (binding->Size() > 2) added.scale = binding->Float(2);
  mAxes.push_back(added);
}

bool PadLayout::Uses(Control control) const {
  const auto binds = [control](const auto& binding) { return binding.control == control; };
  return std::any_of(mButtons.begin(), mButtons.end(), binds) ||
         std::any_of(mAxes.begin(), mAxes.end(), binds);
}

void PadLayout::Move(Control control, float value) {
  for (ButtonBinding& binding : mButtons) {
    if (binding.control == control) binding.value = value;
  }
  for (AxisBinding& binding : mAxes) {
    if (binding.control == control) binding.value = value;
  }
}

JoypadReading PadLayout::Reading() const {
  JoypadReading reading = mRest;
  for (const auto& [control, button, threshold, value] : mButtons) {
    const bool held = threshold < 0 ? value < threshold : value > threshold;
    if (held) reading.pressures[button] = std::max(reading.pressures[button], std::abs(value));
  }
  for (const AxisBinding& binding : mAxes) {
    reading.axes[binding.axis] += binding.value * binding.scale;
  }
  for (float& axis : reading.axes) axis = std::clamp(axis, -1.0f, 1.0f);
  return reading;
}
