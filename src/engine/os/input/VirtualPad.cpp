#include "engine/os/input/VirtualPad.h"

#include "engine/os/input/JoypadMgr.h"

namespace {

struct StickButton {
  JoypadButton button;
  JoypadAxis axis;
  float direction;
};

constexpr StickButton kLeftStickButtons[] = {{kPadLeftStickUp, kAxisLY, -1},
                                             {kPadLeftStickRight, kAxisLX, 1},
                                             {kPadLeftStickDown, kAxisLY, 1},
                                             {kPadLeftStickLeft, kAxisLX, -1}};

// The gap between the two keeps a stick that trembles on the edge from pressing again and again.
constexpr float kStickPress = 0.6f;
constexpr float kStickRelease = 0.4f;

}  // namespace

VirtualPad::VirtualPad(Symbol type, const std::string& device)
    : mPad(TheJoypadMgr->Claim(type, device)), mReading{.type = type} {}

VirtualPad::~VirtualPad() {
  if (TheJoypadMgr && mPad != kNoPad) TheJoypadMgr->Release(mPad);
}

void VirtualPad::Press(JoypadButton button, float pressure) {
  JoypadReading reading = mReading;
  reading.pressures.at(button) = pressure;
  Set(reading);
}

void VirtualPad::Tap(JoypadButton button) {
  Press(button);
  Release(button);
}

void VirtualPad::SetAxis(JoypadAxis axis, float value) {
  JoypadReading reading = mReading;
  reading.axes.at(axis) = value;
  Set(reading);
}

void VirtualPad::Set(JoypadReading reading) {
  for (const auto& [button, axis, direction] : kLeftStickButtons) {
    const float threshold = mReading.pressures[button] > 0 ? kStickRelease : kStickPress;
    reading.pressures[button] = reading.axes[axis] * direction > threshold ? 1 : 0;
  }
  mReading = reading;
  if (mPad != kNoPad) TheJoypadMgr->Submit(mPad, reading);
}
