#pragma once

#include <functional>

#include "engine/math/Near.h"
#include "engine/obj/Message.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/rnd/scene/RndUtl.h"
#include "engine/system/data/DataContext.h"
#include "support/rnd/RndTest.h"

/// Draws, animates and polls by noting that it did. A segment along y hits it at its sphere's
/// centre.
class Probe : public RndDrawable, public RndAnimatable, public RndPollable {
 public:
  OBJ_CLASS_NAME("Probe")

  static inline std::vector<String> sLog;

  DataNode Handle(DataArray* msg, bool warn) override { return RndDrawable::Handle(msg, warn); }
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override {
    return RndDrawable::SyncProperty(value, path, index, op);
  }
  void Copy(const Vtn::Object* from, CopyType type) override { RndDrawable::Copy(from, type); }
  void Load(BinStream& in) override { RndDrawable::Load(in); }

  void DrawShowing() override {
    const RndEnviron* env = RndEnviron::sCurrent;
    sLog.push_back(env && env != TheRnd->DefaultEnv() ? Name() + " in " + env->Name() : Name());
  }
  bool MakeWorldSphere(Sphere& sphere, bool) override {
    return PlaceSphere(GetSphere(), {}, sphere);
  }
  RndDrawable* CollideShowing(const Segment& segment, float& distance, Plane&) override {
    distance = (GetSphere().center.y - segment.start.y) / (segment.end.y - segment.start.y);
    return distance <= 1 ? this : nullptr;
  }
  void SetFrame(float frame, float blend) override {
    RndAnimatable::SetFrame(frame, blend);
    weight = blend;
    if (onFrame) onFrame();
  }
  float EndFrame() override { return end; }
  void Poll() override {
    sLog.push_back(Name());
    if (onFrame) onFrame();
  }
  void Enter() override { sLog.push_back("enter " + Name()); }

  float end = 0;
  float weight = 0;
  std::function<void()> onFrame;
};

class SceneTest : public RndTest {
 protected:
  explicit SceneTest(const RndConfig& config = {}) : RndTest(config) {
    Vtn::Object::Register<Probe>();
    mScenes.AddLayouts("(class Probe (base Draw))");
    Probe::sLog.clear();
  }

  /// Runs a script that sees the scene's objects.
  DataNode Run(std::string_view script) {
    const DataThisScope scope(&Scene());
    return Script(script);
  }
  static std::vector<String> TakeLog() { return std::exchange(Probe::sLog, {}); }
  std::vector<String> Drawn() {
    Scene().Draw();
    return TakeLog();
  }
  /// The names in an array of objects.
  static std::vector<String> Names(const DataNode& objects) {
    std::vector<String> names;
    for (const DataNode& node : objects.LiteralArray()->Nodes()) {
      names.push_back(node.GetObj() ? node.GetObj()->Name() : "");
    }
    return names;
  }
};
