// A spotlight's drawing, bounds and collision.

#include "engine/char/skeleton/Character.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/effects/RndFlare.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/rnd/scene/RndUtl.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/system/ScopedValue.h"
#include "engine/world/lighting/SpotlightDrawer.h"

void Spotlight::SelectLight(const Vtn::Color& light) {
  const Vtn::Color ambient{light.r, light.g, light.b, sEnviron->AmbientColor().a};
  if (RndEnviron::sCurrent == sEnviron.get() && sEnviron->AmbientColor() == ambient) return;
  sEnviron->SetAmbientColor(ambient);
  sEnviron->Select(nullptr);
}

void Spotlight::DrawShowing() {
  if (std::isnan(LocalXfm().m.x.x)) return;
  if (SortsLightCan() && LightCanInView() && mSettings.lightCan->GetSphere().radius > 0) {
    DrawLightCan();
  }
  if (TheRnd->GetDrawMode() == Rnd::kDrawNormal) return SpotlightDrawer::DrawLight(this);
  if (mAims) DrawAllParts();
}

void Spotlight::DrawAllParts() {
  if (mDrawing) return;  // Two spotlights may list each other.
  const ScopedValue drawing(mDrawing, true);
  UpdateTransforms();
  const RndEnvironScope restore(nullptr, nullptr);
  SelectLight(Light());
  DrawAdditionalObjects();
  DrawLens();
  DrawBeam();
  DrawFlare();
  DrawTargetShadow();
  DrawFloorSpot();
  DrawAdditionalSpotlights();
}

bool Spotlight::LightCanInView() const {
  if (!mSettings.lightCan) return false;
  Sphere sphere;
  if (!PlaceSphere(mSettings.lightCan->GetSphere(), mLightCanXfm, sphere)) return true;
  return !RndCam::Current() || !(sphere > RndCam::Current()->WorldFrustum());
}

void Spotlight::DrawLightCan() {
  if (!mSettings.lightCan) return;
  mSettings.lightCan->SetWorldXfm(mLightCanXfm);
  mSettings.lightCan->DrawShowing();
}

void Spotlight::DrawAdditionalObjects() {
  for (RndDrawable* object : mSettings.additionalObjects) {
    if (object && !dynamic_cast<Spotlight*>(object)) object->DrawShowing();
  }
}

void Spotlight::DrawAdditionalSpotlights() {
  for (RndDrawable* object : mSettings.additionalObjects) {
    if (auto* spotlight = dynamic_cast<Spotlight*>(object)) spotlight->DrawShowing();
  }
}

void Spotlight::DrawDisk(RndMat* mat, const Transform& xfm) {
  sDiskMesh->SetWorldXfm(xfm);
  sDiskMesh->SetMat(mat);
  sDiskMesh->DrawShowing();
}

void Spotlight::DrawLens() {
  if (mSettings.lensMat) DrawDisk(mSettings.lensMat, mLensXfm);
}

void Spotlight::DrawFloorSpot() {
  if (DoFloorSpot()) DrawDisk(mSettings.spotMat, mFloorSpotXfm);
}

void Spotlight::DrawBeam() {
  if (mBeamMesh) mBeamMesh->DrawShowing();
}

void Spotlight::DrawFlare() {
  if (mFlare->Mat()) mFlare->Draw();
}

void Spotlight::DrawTargetShadow() {
  constexpr Vector3 kAboveFloor{0, 0, 3};
  auto* character = mSettings.targetShadow ? dynamic_cast<Character*>(Target()) : nullptr;
  if (!character) return;
  character->DrawShadow(WorldXfm(), Plane::Through(character->WorldXfm().v + kAboveFloor, kAxisZ));
}

void Spotlight::Mats(std::vector<RndMat*>& mats) {
  RndMat* canMat = mSettings.lightCan ? mSettings.lightCan->Mat() : nullptr;
  if (canMat) canMat->SetShaderOptions({.type = kShaderMultiMesh});
  for (RndMat* mat : {mSettings.lensMat.Get(), mSettings.spotMat.Get(), canMat, mBeam.mat.Get()}) {
    if (mat) mats.push_back(mat);
  }
}

void Spotlight::ListDrawChildren(std::vector<RndDrawable*>& children) {
  if (mSettings.lightCan) children.push_back(mSettings.lightCan);
  for (RndDrawable* object : mSettings.additionalObjects) {
    if (object) children.push_back(object);
  }
}

bool Spotlight::MakeWorldSphere(Sphere& sphere, bool total) {
  if (!total) return PlaceSphere(GetSphere(), WorldXfm(), sphere);
  sphere = {};
  const auto include = [&sphere](RndMesh& mesh, bool measure) {
    if (Sphere part; mesh.MakeWorldSphere(part, measure)) sphere.GrowToContain(part);
  };
  if (mBeamMesh) include(*mBeamMesh, true);
  if (DoFloorSpot()) {
    sDiskMesh->SetWorldXfm(mFloorSpotXfm);
    include(*sDiskMesh, true);
  }
  if (mSettings.lightCan) {
    mSettings.lightCan->SetWorldXfm(mLightCanXfm);
    include(*mSettings.lightCan, false);
  }
  return true;
}

void Spotlight::UpdateSphere() {
  Sphere sphere;
  MakeWorldSphere(sphere, true);
  SetSphere({sphere.center * Inverse(WorldXfm()), sphere.radius});
}

template <class Test>
auto Spotlight::TestLightCan(Test test) {
  RndMesh& can = *mSettings.lightCan;
  const bool showing = can.Showing();
  can.SetWorldXfm(mLightCanXfm);
  can.SetShowing(true);
  const auto result = test(can);
  can.SetShowing(showing);
  return result;
}

RndDrawable* Spotlight::CollideShowing(const Segment& segment, float& distance, Plane& plane) {
  const auto collide = [&](RndMesh& can) { return can.Collide(segment, distance, plane); };
  return mSettings.lightCan && TestLightCan(collide) ? this : nullptr;
}

int Spotlight::CollidePlane(const Plane& plane) {
  if (!mSettings.lightCan) return kBehindPlane;
  const int side = TestLightCan([&](RndMesh& can) { return can.CollidePlane(plane); });
  return side == kAcrossPlane ? kBehindPlane : side;
}
