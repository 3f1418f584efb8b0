#include "game/menus/training/PracticeBackgroundPanel.h"

#include "engine/obj/MessageTable.h"
#include "engine/world/camera/CameraManager.h"
#include "engine/world/venue/WorldDir.h"
#include "game/hud/camera/DuviCamShot.h"

DataNode PracticeBackgroundPanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<PracticeBackgroundPanel> kMessages{
      {"select_cam", &PracticeBackgroundPanel::SelectCam},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

void PracticeBackgroundPanel::SelectCam(std::string_view name) {
  auto* venue = dynamic_cast<WorldDir*>(LoadedDir());
  auto* shot = FindInScene<DuviCamShot>(name, false);
  if (!venue || !shot) return;
  CameraManager& cameras = venue->GetCameraManager();
  if (shot != cameras.CurrentShot()) cameras.ForceCameraShot(shot);
}
