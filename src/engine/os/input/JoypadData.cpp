#include "engine/os/input/JoypadData.h"

#include <algorithm>
#include <cmath>

#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataArray.h"

namespace {

int BucketOf(float value) {
  return static_cast<int>(std::ceil(std::min(std::abs(value), 1.0f) * JoypadData::kMaxBucket));
}

}  // namespace

std::optional<JoypadAxis> JoypadAxisFromName(Symbol name) {
  constexpr const char* kNames[kNumPadAxes] = {"LX", "LY", "RX", "RY", "TL",
                                               "TR", "SX", "SY", "SZ"};
  for (int axis = 0; axis < kNumPadAxes; ++axis) {
    if (name == kNames[axis]) return static_cast<JoypadAxis>(axis);
  }
  return std::nullopt;
}

uint32_t JoypadReading::Buttons() const {
  uint32_t buttons = 0;
  for (int button = 0; button < kNumPadButtons; ++button) {
    if (pressures[button] > 0) buttons |= ButtonBit(button);
  }
  return buttons;
}

Symbol JoypadData::ControllerType() const { return IsConnected() ? mReading.type : Symbol("none"); }

JoypadType JoypadData::Type() const {
  const DataArray* config = FindSystemConfig("joypad", "controllers", ControllerType());
  return config ? config->Find<int>("code") : 0;
}

float JoypadData::GetAxis(Symbol name) const {
  const std::optional<JoypadAxis> axis = JoypadAxisFromName(name);
  return axis ? GetAxis(*axis) : 0;
}

int JoypadData::GetVelocityBucket(Symbol axis) const { return BucketOf(GetAxis(axis)); }

int JoypadData::GetPressureBucket(JoypadButton button) const {
  return IsHeld(button) ? BucketOf(mReading.pressures[button]) : 0;
}

void JoypadData::Take(const JoypadReading& reading) {
  if (reading.type != mReading.type) mHasGreenCymbal = mHasYellowCymbal = false;
  const uint32_t pressed = reading.Buttons() & ~mButtons;
  if (pressed & ButtonBit(kPadCymbal)) {
    if (pressed & ButtonBit(kPadGreen)) mHasGreenCymbal = true;
    if (pressed & ButtonBit(kPadYellow)) mHasYellowCymbal = true;
  }
  mReading = reading;
  mButtons = reading.Buttons();
  // They can stay a moment longer than the cymbal.
  if (IsHeld(kPadCymbal)) mCymbalFlags |= ButtonBit(kPadUp) | ButtonBit(kPadDown);
  mCymbalFlags &= mButtons;
}
