#pragma once

#include <cstdint>

#include "engine/obj/ObjDirPtr.h"
#include "engine/ui/PanelDir.h"

/// The picture that stands in the window while the game starts: the scene and the shortest time of
/// the configuration's "splash". The option "fast" does away with that time. App owns it.
class Splash {
 public:
  /// Needs the renderer and the interface's classes.
  void Show();
  /// Returns once the picture has had its time.
  void Finish();

 private:
  /// Held until the menus have loaded, which then share its fonts instead of reading them again.
  ObjDirPtr<PanelDir> mScene;
  int64_t mEndNanos = 0;
};
