// A spotlight's scene record.

#include "engine/char/skeleton/Character.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/effects/RndFlare.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/rnd/scene/RndLight.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/world/lighting/Spotlight.h"

namespace {

constexpr int kOldestRev = 9;
constexpr int kNewestRev = 33;
/// The one revision that gave an image's name after each material.
constexpr int kRevWithImageNames = 18;

RndMesh* ConvertGroupToMesh(const RndGroup* group) {
  if (!group) return nullptr;
  for (RndDrawable* member : group->Draws().Objects()) {
    if (auto* mesh = dynamic_cast<RndMesh*>(member)) return mesh;
  }
  return nullptr;
}

}  // namespace

Symbol UpgradeSubpart(RndTransformable* target, Symbol subpart) {
  const Symbol pelvis("bone_pelvis.mesh");
  return dynamic_cast<Character*>(target) && FindSubpart(target, pelvis) ? pelvis : subpart;
}

void Spotlight::BeamDef::Load(BinStream& in, int rev) {
  in >> isCone >> length >> bottomRadius >> topRadius;
  in >> topSideBorder >> bottomSideBorder >> bottomBorder >> mat;
  if (rev == kRevWithImageNames) in.ReadName();
  in >> offset;
  if (rev < 10) in.Get<Vtn::Color>();
  in >> angleOffset;
  if (rev >= 21) in >> brighten >> xsection;
  if (rev >= 24) in >> expand;
  if (rev >= 27) in >> shape;
  if (rev >= 25) in >> cutouts;
  if (rev >= 32) in >> sections >> segments;
}

void Spotlight::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (rev < kOldestRev || rev > kNewestRev) return;
  Vtn::Object::Load(in);
  RndDrawable::Load(in);
  RndTransformable::Load(in);
  CloseSlaves();
  mSettings = Settings(this);

  in >> mSettings.spotScale >> mSettings.spotHeight;
  LoadBeam(in, rev);
  LoadLightCan(in, rev);
  if (!mSettings.target.Load(in, false)) StopAiming();
  if (rev >= 29) in >> mSettings.spotTarget;
  in >> mSettings.lightCanOffset;
  if (rev >= 31) in.Skip(1);
  in >> mColor;
  mColor.a = 1;
  if (rev >= 10) in >> mIntensity;
  mSettings.spotMat = LoadMat(in, rev);
  in >> mSettings.dampingConstant >> mSettings.subpart;
  LoadFlare(in, rev);
  if (rev >= 12) {
    in >> mSettings.lensSize >> mSettings.lensOffset;
    mSettings.lensMat = LoadMat(in, rev);
  }
  if (rev >= 13) in >> mSettings.additionalObjects;
  if (rev >= 28) in >> mSettings.slaves;
  if (rev >= 16) in >> mSettings.targetShadow;
  LoadPresetFlags(in, rev);
  if (rev >= 30) mColorOwner.Load(in, false);
  SetColorOwner(mColorOwner);
  if (rev >= 33) in >> mSettings.alpha;

  if (rev < 20 && mSettings.targetShadow) mSettings.subpart = UpgradeSubpart(Target(), Subpart());
  Generate();
}

/// Old records have a list of beams, of which the first counts.
void Spotlight::LoadBeam(BinStream& in, int rev) {
  const int count = rev >= 23 ? 1 : in.ReadCount();
  mBeam = BeamDef(this);
  mBeam.length = 0;
  if (count > 0) mBeam.Load(in, rev);
  for (int i = 1; i < count; ++i) BeamDef(this).Load(in, rev);
}

void Spotlight::LoadLightCan(BinStream& in, int rev) {
  if (rev >= 22) {
    in >> mSettings.lightCan;
    return;
  }
  ObjPtr<RndGroup> group(this);
  in >> group;
  mSettings.lightCan = ConvertGroupToMesh(group);
}

void Spotlight::LoadFlare(BinStream& in, int rev) {
  if (rev >= 11) {
    mFlare->SetMat(LoadMat(in, rev));
    mFlare->SetSizes(in.Get<Vector2>());
    mFlare->SetRange(in.Get<Vector2>());
    mFlare->SetSteps(in.Get<int32_t>());
    in >> mSettings.flareOffset;
  }
  if (rev >= 14) in >> mSettings.flareEnabled;
  if (rev >= 15) in >> mSettings.flareIsBillboard;
  UpdateFlare();
}

void Spotlight::LoadPresetFlags(BinStream& in, int rev) {
  if (rev >= 17) in >> mSettings.animateColorFromPreset;
  mSettings.animatePositionFromPreset =
      rev >= 26 ? in.Get<bool>() : mSettings.animateColorFromPreset;
}

RndMat* Spotlight::LoadMat(BinStream& in, int rev) {
  ObjPtr<RndMat> mat(this);
  in >> mat;
  if (rev != kRevWithImageNames) return mat;
  const String image = in.ReadName();
  return mat || image.empty() || !Dir() ? mat.Get() : RndMat::LookupOrCreateMat(image, Dir());
}
