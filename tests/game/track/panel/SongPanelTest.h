#pragma once

#include "engine/obj/TaskMgr.h"
#include "engine/rnd/text/RndText.h"
#include "engine/system/Debug.h"
#include "engine/ui/widgets/UILabel.h"
#include "game/hud/panel/TrackPanelDirBase.h"
#include "game/play/player/Player.h"
#include "game/play/session/Game.h"
#include "game/track/panel/TrackPanel.h"
#include "support/play/PlayTest.h"

/// The game's own track panel, in one of the disc's songs.
class SongPanelTest : public PlayTest {
 protected:
  void Play(const std::vector<BotBand::Part>& parts, Symbol mode = "qp_coop",
            Symbol song = "papersatellites") {
    Form(parts, mode);
    if (!Band().Start(song)) Fatal("%s cannot be played", song);
  }

  /// An object of the panel's scene, which must be there.
  template <class T>
  static T& Part(std::string_view path) {
    T* part = GetTrackPanelDir()->Find<T>(path, false);
    if (!part) Fatal("The track panel has no \"%s\" of that class", path);
    return *part;
  }
  static const String& TextOf(std::string_view path) { return Part<RndText>(path).Text(); }
  static float FrameOf(std::string_view path) { return Part<RndAnimatable>(path).Frame(); }
  static bool Shows(std::string_view path) { return Part<RndDrawable>(path).Showing(); }
  static DataNode PropertyOf(std::string_view path, Symbol name) {
    return Part<Vtn::Object>(path).Property(name);
  }

  void Wait(float seconds) {
    Band().RunUntil([] { return false; }, seconds);
  }
  /// Once the meters have settled.
  Picture Look(std::string_view name) {
    Wait(0.4f);
    return DrawnScreenshot(name);
  }
};
