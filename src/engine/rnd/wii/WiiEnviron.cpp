#include "engine/rnd/wii/WiiEnviron.h"

#include "engine/rnd/wii/WiiLight.h"
#include "engine/rnd/wii/WiiMat.h"
#include "engine/rnd/wii/WiiRnd.h"

void WiiEnviron::Select(const Vector3*) {
  UpdateLights();
  RndEnviron::Select(nullptr);
}

void WiiEnviron::UpdateLights() {
  int count = 0;
  const auto load = [&count](RndLight* light) {
    auto* wiiLight = dynamic_cast<WiiLight*>(light);
    if (wiiLight && wiiLight->Showing() && count < gpu::kMaxLights) wiiLight->Update(count++);
  };

  load(FirstPointLight());
  const bool pointLit = count > 0;
  for (RndLight* light : Lights()) {
    if (!pointLit && light && light->LightType() == RndLight::kDirectional) load(light);
  }
  TheWiiRnd->Device().EnableLights((1u << count) - 1, pointLit);
  WiiMat::Forget();
}
