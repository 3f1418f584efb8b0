#pragma once

#include "engine/system/String.h"

class CamShot;
class UIPanel;

/// Steps through the camera shots in a panel's scene that share a base name: "head.shot", and then
/// "head_1.shot" (or "head1", "head01" or "head_01") and so on. A member of that panel.
class ShotCycle {
 public:
  explicit ShotCycle(const UIPanel& panel) : mPanel(panel) {}

  const String& Base() const { return mBase; }
  /// Without such a shot it returns false, and leaves the camera alone.
  bool Select(std::string_view base);
  /// After the last comes the base shot. Without that it returns false, and forces no shot.
  bool SelectNext();
  bool HasMultipleShots() const { return mIndex > 0 || FindNthShot(1); }
  CamShot* FindNthShot(int n) const;

 private:
  CamShot* FindBaseShot() const;
  void Force(CamShot* shot) const;

  const UIPanel& mPanel;
  String mBase;
  int mIndex = 0;
};
