#include "game/menus/outfits/ShotCycle.h"

#include "engine/ui/UIPanel.h"
#include "engine/world/camera/CamShot.h"
#include "engine/world/camera/CameraManager.h"
#include "engine/world/venue/WorldDir.h"

bool ShotCycle::Select(std::string_view base) {
  mBase = base;
  mIndex = 0;
  CamShot* shot = FindBaseShot();
  if (shot) Force(shot);
  return shot != nullptr;
}

bool ShotCycle::SelectNext() {
  CamShot* shot = FindNthShot(++mIndex);
  if (!shot) {
    mIndex = 0;
    shot = FindBaseShot();
  }
  Force(shot);
  return shot != nullptr;
}

CamShot* ShotCycle::FindBaseShot() const {
  return mPanel.FindInScene<CamShot>(MakeString("%s.shot", mBase), false);
}

CamShot* ShotCycle::FindNthShot(int n) const {
  for (const char* format : {"%s_%d.shot", "%s%d.shot", "%s0%d.shot", "%s_0%d.shot"}) {
    if (auto* shot = mPanel.FindInScene<CamShot>(MakeString(format, mBase, n), false)) return shot;
  }
  return nullptr;
}

void ShotCycle::Force(CamShot* shot) const {
  auto* world = dynamic_cast<WorldDir*>(mPanel.LoadedDir());
  if (!world) return;
  CameraManager& cameras = world->GetCameraManager();
  // Staying with the current shot also withdraws one that was about to start.
  cameras.ForceCameraShot(shot == cameras.CurrentShot() ? nullptr : shot);
}
