#include "engine/world/WorldInit.h"

#include "engine/world/camera/CamShot.h"
#include "engine/world/camera/WiiDOFProc.h"
#include "engine/world/lighting/LightHue.h"
#include "engine/world/lighting/LightPreset.h"
#include "engine/world/lighting/Spotlight.h"
#include "engine/world/lighting/SpotlightDrawer.h"
#include "engine/world/lighting/WorldFireworks.h"
#include "engine/world/venue/EventAnim.h"
#include "engine/world/venue/VideoScreen.h"
#include "engine/world/venue/WorldCrowd.h"
#include "engine/world/venue/WorldDir.h"
#include "engine/world/venue/WorldInstance.h"
#include "engine/world/venue/WorldReflection.h"

void WorldInit() {
  WorldDir::Init();
  CamShot::Init();
  Spotlight::Init();
  SpotlightDrawer::Init();
  Vtn::Object::Register<EventAnim, VideoScreen, WorldCrowd, WorldInstance, WorldReflection>();
  Vtn::Object::Register<LightHue, LightPreset, WorldFireworks>();
  Vtn::Object::Register<WiiDOFProc>();
}

void WorldTerminate() {
  DOFProc::Terminate();
  SpotlightDrawer::Terminate();
  Spotlight::Terminate();
  CamShot::Terminate();
  WorldDir::Terminate();
}
