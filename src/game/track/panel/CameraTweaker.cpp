#include "game/track/panel/CameraTweaker.h"

#include <algorithm>
#include <limits>

#include "engine/obj/ObjUtil.h"
#include "engine/os/input/Joypad.h"
#include "engine/system/Debug.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/hud/panel/TrackPanelDirBase.h"

namespace {

constexpr char kCopyName[] = "temp_config";
/// An empty pad, and the instruments, whose players are busy.
constexpr JoypadType kIgnoredTypes[] = {0, 4, 5, 7, 8};

struct ButtonControl {
  const char* property;
  JoypadButton plus;
  JoypadButton minus;
  float rate;  ///< In a second.
  float least = std::numeric_limits<float>::lowest();
};
constexpr ButtonControl kButtonControls[] = {
    {"pitch", kPadUp, kPadDown, 3},          {"side_angle", kPadRight, kPadLeft, 3},
    {"fade_start", kPadBlue, kPadGreen, 50}, {"fade_length", kPadYellow, kPadRed, 50, 0},
    {"fov", kPadTilt, kPadR2, 3, 1},         {"z_pos", kPadL2, kPadOrange, 10},
};

struct StickControl {
  const char* property;
  JoypadAxis axis;
  float rate;
};
constexpr StickControl kStickControls[] = {
    {"y_pos", kAxisLY, -50},
    {"x_offset", kAxisLX, 5},
    {"track_speed", kAxisRY, 15},
};

/// Null when the scene has no layout to copy.
Vtn::Object* UseCopy(TrackPanelDirBase& scene) {
  Vtn::Object* copy = scene.FindObject(kCopyName);
  if (!copy && scene.Configuration()) {
    copy = CloneObject(scene.Configuration(), false).release();
    copy->SetName(kCopyName, &scene);
  }
  return copy;
}

float Value(const Vtn::Object& layout, Symbol property) {
  return layout.FindProperty(property).value_or(0).Float();
}

void Tweak(Vtn::Object& layout, const JoypadData& pad, float seconds) {
  for (const auto& [property, plus, minus, rate, least] : kButtonControls) {
    const float change = seconds * rate * (pad.IsHeld(plus) - pad.IsHeld(minus));
    layout.SetProperty(property, std::max(Value(layout, property) + change, least));
  }
  for (const auto& [property, axis, rate] : kStickControls) {
    const float tilt = pad.GetAxis(axis);
    layout.SetProperty(property, Value(layout, property) + seconds * rate * tilt * tilt * tilt);
  }
}

void Report(const Vtn::Object& layout) {
  const auto print = [&](const char* name) { Log("%s %g\n", name, Value(layout, name)); };
  for (const ButtonControl& control : kButtonControls) print(control.property);
  for (const StickControl& control : kStickControls) print(control.property);
}

}  // namespace

void CameraTweaker::Poll(TrackPanelDirBase& scene, float seconds) {
  Vtn::Object* layout = UseCopy(scene);
  if (!layout) return;
  bool reportHeld = false;
  for (int user = 0; user < kMaxUsers; ++user) {
    const JoypadData* pad = JoypadGetData(user);
    if (!pad || std::ranges::count(kIgnoredTypes, pad->Type())) continue;
    Tweak(*layout, *pad, seconds);
    reportHeld |= pad->IsHeld(kPadSelect);
  }
  scene.SetConfiguration(layout);
  if (!std::exchange(mReportHeld, reportHeld) && reportHeld) Report(*layout);
}

void CameraTweaker::Restore(TrackPanelDirBase& scene) {
  scene.Handle(Message("configure_tracks"), true);
  delete scene.FindObject(kCopyName);
}
