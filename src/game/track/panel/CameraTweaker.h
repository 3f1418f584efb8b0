#pragma once

class TrackPanelDirBase;

/// A developer's tool: it tunes a copy of a track panel's layout with the controllers, during a
/// song. The track panel owns it while it is switched on.
class CameraTweaker {
 public:
  void Poll(TrackPanelDirBase& scene, float seconds);
  /// Puts the scene's own layout back.
  static void Restore(TrackPanelDirBase& scene);

 private:
  bool mReportHeld = false;
};
