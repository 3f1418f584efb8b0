#pragma once

#include <gmock/gmock.h>

#include "engine/system/data/DataMacro.h"
#include "engine/ui/UIManager.h"
#include "game/hud/init/DuviInit.h"
#include "game/hud/track/TrackSceneTest.h"

using testing::ElementsAre;
using testing::IsEmpty;

/// A meter's scene on its own. Its triggers note that they have fired.
class MeterTest : public TrackSceneTest {
 protected:
  MeterTest() {
    UIManager::Create();
    DataSetMacro("INIT_DUVI", DataArray::Of({1}));
    DuviInit();
  }
  ~MeterTest() override {
    mMeter.reset();
    DuviTerminate();
    UIManager::Destroy();
  }

  /// Source for triggers of these names, less ".trig".
  static String Triggers(std::string_view names) {
    return MakeString(
        R"({foreach $name (%s) (EventTrigger {sprint $name ".trig"} (type recorder))})", names);
  }
  /// The names, less ".trig", of those that have fired since the last call.
  static std::vector<String> Fired() {
    std::vector<String> names = Heard();
    for (String& name : names) name.erase(name.find(".trig"));
    return names;
  }

  template <class T>
  T& Load(std::string_view source) {
    mMeter = Enter<T>(source);
    return dynamic_cast<T&>(*mMeter);
  }
  template <class T>
  T& Part(std::string_view name) {
    T* part = mMeter->Find<T>(name, false);
    if (!part) Fatal("The meter has no \"%s\" of that class", name);
    return *part;
  }
  float FrameOf(std::string_view name) { return Part<RndAnimatable>(name).Frame(); }
  bool Shows(std::string_view name) { return Part<RndDrawable>(name).Showing(); }
  /// Runs script text with the meter as $this.
  DataNode Tell(std::string_view script) {
    const DataThisScope self(mMeter.get());
    return Script(script);
  }

  std::unique_ptr<RndDir> mMeter;
};
