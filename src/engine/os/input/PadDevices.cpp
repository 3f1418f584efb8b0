#include "engine/os/input/PadDevices.h"

#include <utility>

#include "engine/os/input/JoypadMgr.h"
#include "engine/os/input/JoypadMsgs.h"
#include "engine/system/Debug.h"
#include "engine/system/Locale.h"

using platform::Control;

namespace {

constexpr char kKeyboard[] = "keyboard";

bool Detects(const DataArray* detect, const platform::DeviceAdded& device) {
  return Contains(device.description, detect->FindOr<String>("name", "")) &&
         detect->FindOr("standard_layout", device.hasStandardLayout) == device.hasStandardLayout &&
         detect->FindOr("button_count", device.numButtons) == device.numButtons;
}

}  // namespace

PadDevices::Device::Device(PadLayout from, const std::string& identity)
    : layout(std::move(from)), pad(layout.Reading().type, identity) {
  pad.Set(layout.Reading());
}

void PadDevices::Device::Move(Control control, float value) {
  if (!layout.Uses(control)) return;
  layout.Move(control, value);
  pad.Set(layout.Reading());
}

PadDevices::PadDevices(const DataArray* config) {
  if (!config) return;
  if (const DataArray* devices = config->FindArray("devices", false)) ReadRules(devices);
  if (const DataArray* keyboard = config->FindArray("keyboard", false)) ReadKeyboard(keyboard);
}

void PadDevices::ReadRules(const DataArray* config) {
  for (const DataNode& node : config->Nodes(1)) {
    const DataArrayPtr rule = node.Array(config);
    mRules.push_back({rule->FindArray("detect"), PadLayout(rule, Control::FromPadName)});
  }
}

void PadDevices::ReadKeyboard(const DataArray* config) {
  for (const DataNode& node : config->Nodes(1)) {
    const DataArrayPtr instrument = node.Array(config);
    const String keyName = instrument->Find<String>("chosen_by");
    const std::optional<Control> key = Control::FromKeyName(keyName);
    if (!key) return ScriptError(instrument, "There is no key named \"%s\"", keyName);
    mInstruments.push_back({*key, PadLayout(instrument, Control::FromKeyName)});
  }
}

void PadDevices::Poll() {
  for (const platform::InputEvent& event : mInput.Poll()) {
    std::visit([this](const auto& happening) { On(happening); }, event);
  }
  if (!std::exchange(mPolled, true) && mDevices.empty() && !mInstruments.empty()) {
    PlugKeyboard(mInstruments.front().layout);
  }
}

void PadDevices::On(const platform::DeviceAdded& event) {
  for (const Rule& rule : mRules) {
    if (Detects(rule.detect, event)) return Plug(event, rule.layout);
  }
  Log("The controller \"%s\" with %d buttons is not known. README.md says how to add it.\n",
      event.description, event.numButtons);
}

void PadDevices::Plug(const platform::DeviceAdded& device, const PadLayout& layout) {
  if (!mKeyboardUsed) mKeyboard.reset();
  std::optional<PadLayout> keyboard;
  if (mKeyboard && TheJoypadMgr->IsLent(KeyboardPad())) {
    keyboard = std::move(mKeyboard->layout);
    mKeyboard.reset();
  }
  mDevices.try_emplace(device.device, layout, device.identity);
  if (keyboard) PlugKeyboard(*keyboard);
}

void PadDevices::On(const platform::DeviceRemoved& event) { mDevices.erase(event.device); }

void PadDevices::On(const platform::ControlMoved& event) {
  if (event.device == platform::kKeyboardDevice) return OnKey(event.control, event.value);
  const auto found = mDevices.find(event.device);
  if (found != mDevices.end()) found->second.Move(event.control, event.value);
}

void PadDevices::On(const platform::KeyTyped& event) {
  for (const unsigned char key : UTF8toASCII(event.text)) {
    TheJoypadMgr->KeyMessages().Export(KeyboardKeyMsg(key, event.shift, event.ctrl, event.alt));
  }
}

void PadDevices::OnKey(Control key, float value) {
  if (mInstruments.empty()) return;
  for (const KeyboardInstrument& instrument : mInstruments) {
    if (instrument.key == key && value > 0) return ChooseInstrument(instrument.layout);
  }
  const PadLayout& layout = mKeyboard ? mKeyboard->layout : mInstruments.front().layout;
  if (!layout.Uses(key) || (value == 0 && !mKeyboardUsed)) return;
  mKeyboardUsed = true;
  PlugKeyboard(layout).Move(key, value);
}

void PadDevices::ChooseInstrument(const PadLayout& layout) {
  Device& keyboard = PlugKeyboard(layout);
  mKeyboardUsed = true;
  if (TheJoypadMgr->IsLocked(keyboard.pad.PadNum())) return;
  keyboard.layout = layout;
  keyboard.pad.Set(layout.Reading());
}

PadDevices::Device& PadDevices::PlugKeyboard(const PadLayout& layout) {
  return mKeyboard ? *mKeyboard : mKeyboard.emplace(layout, kKeyboard);
}
