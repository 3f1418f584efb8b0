#pragma once

#include "engine/char/CharInit.h"
#include "engine/char/outfit/OutfitConfig.h"
#include "engine/obj/TaskMgr.h"
#include "support/rnd/RndTest.h"

MATCHER_P4(IsWithin, tolerance, x, y, z, "") {
  *result_listener << MakeString("which is (%f %f %f)", arg.x, arg.y, arg.z);
  return Distance(arg, {static_cast<float>(x), static_cast<float>(y), static_cast<float>(z)}) <=
         tolerance;
}

inline auto IsAt(float x, float y, float z) { return IsWithin(0.002f, x, y, z); }

/// A scene with the character classes, in which each poll is a sixtieth of a second.
class MotionTest : public RndTest {
 protected:
  explicit MotionTest(const RndConfig& config = {}) : RndTest(config) {
    CharInit();
    OutfitConfig::Init();
    TheTaskMgr->SetDeltaTime(kTaskSeconds, 1.0f / 60);
  }

  RndTransformable& Bone(std::string_view name) { return Get<RndTransformable>(name); }
  Transform World(std::string_view name) { return Bone(name).WorldXfm(); }
  void Poll(std::string_view name, int times = 1) {
    for (int i = 0; i < times; ++i) Get<RndPollable>(name).Poll();
  }
  void Set(std::string_view name, std::string_view path, const DataNode& value) {
    Get<Vtn::Object>(name).SetProperty(Data(path), value);
  }
  DataNode Read(std::string_view name, std::string_view path) {
    return Get<Vtn::Object>(name).Property(Data(path));
  }
  DataNode Send(std::string_view name, const String& message) {
    return Get<Vtn::Object>(name).Handle(Data("self " + message), true);
  }
};
