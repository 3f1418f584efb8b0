#pragma once

#include "engine/obj/TaskMgr.h"
#include "engine/system/data/DataContext.h"
#include "game/hud/init/TrackInit.h"
#include "game/hud/track/GemTrackDir.h"
#include "support/rnd/RndTest.h"

/// A track's scene without a game around it. Scenes of the type `recorder` note what they are told.
class TrackSceneTest : public RndTest {
 protected:
  explicit TrackSceneTest(std::string_view config = "")
      : RndTest({.objects = Objects(), .other = config}) {
    TrackInit();
    Vtn::Object::Register<GemTrackDir>();
    Heard();
  }

  /// Loads and enters a scene of the class T.
  template <class T>
  std::unique_ptr<T> Enter(std::string_view source) {
    std::unique_ptr<T> scene = mScenes.Load<T>(source);
    scene->RndDir::Enter();
    return scene;
  }

  /// Moves the song on to that time, and runs the tasks that are due.
  static void SongAt(float seconds) {
    TheTaskMgr->SetSecondsAndBeat(seconds, 2 * seconds, false);
    TheTaskMgr->Poll();
  }

  /// What the recorders have been told since the last call, as "name:message".
  static std::vector<String> Heard() {
    DataNode& log = DataVariable("heard");
    std::vector<String> heard;
    if (const DataArray* entries = log.LiteralArray()) {
      for (const DataNode& entry : entries->Nodes()) heard.push_back(entry.Str());
    }
    log = DataArray::New();
    return heard;
  }

 private:
  static const String& Objects() {
    static const String kObjects = [] {
      String handlers;
      for (const char* event :
           {"reset", "hit", "hit_3p", "hit_drum", "hit_cymbal", "hit_bonus", "combo", "coda_hit",
            "burn", "burn_bonus", "coda_burn", "stop_burn", "miss", "failed", "saved", "trigger"}) {
        handlers +=
            MakeString(R"((%s {push_back $heard {sprint {$this name} ":%s"}}))", event, event);
      }
      return MakeString(R"(
          (RndDir (types (recorder (glow 0) (set_glow ($on) {set [glow] $on}) %s)))
          (EventTrigger (supported_events ()) (types (recorder %s))))",
                        handlers, handlers);
    }();
    return kObjects;
  }
};
