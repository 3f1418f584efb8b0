#include "engine/world/lighting/Spotlight.h"

#include "engine/obj/MathProperties.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/rnd/effects/RndFlare.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/rnd/scene/RndLight.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/world/lighting/BeamShape.h"
#include "engine/world/lighting/LightPreset.h"
#include "engine/world/lighting/SpotlightDrawer.h"

namespace {

/// The mesh keeps its arrays, from which the spotlight's bounds are measured.
std::unique_ptr<RndMesh> NewMesh(BeamShape shape) {
  auto mesh = Vtn::Object::New<RndMesh>();
  mesh->SetMutable(RndMesh::kSyncAll);
  mesh->Verts() = std::move(shape.verts);
  mesh->Faces() = std::move(shape.faces);
  mesh->Sync(RndMesh::kSyncAll | RndMesh::kSyncKeepFaceOrder);
  mesh->SetTransConstraint(shape.constraint, nullptr, false);
  return mesh;
}

}  // namespace

constinit std::unique_ptr<RndEnviron> Spotlight::sEnviron;
constinit std::unique_ptr<RndMesh> Spotlight::sDiskMesh;

void Spotlight::Init() {
  Register<Spotlight>();
  sEnviron = New<RndEnviron>();
  sDiskMesh = NewMesh(BuildBoard());
}

void Spotlight::Terminate() {
  sDiskMesh.reset();
  sEnviron.reset();
}

Spotlight::Spotlight() : mFlare(New<RndFlare>()) {
  mColorOwner = this;
  mFlare->SetTransParent(this);
  UpdateFlare();
}

Spotlight::~Spotlight() {
  CloseSlaves();
  SpotlightDrawer::ClearLights();
}

void Spotlight::SetColorIntensity(const Vtn::Color& color, float intensity) {
  mColorOwner->mColor = color;
  mColorOwner->mIntensity = intensity;
}

void Spotlight::SetColor(int packed) {
  SetColorIntensity(Vtn::Color::FromPacked(packed), Intensity());
}

void Spotlight::SetFlareEnabled(bool enabled) {
  mSettings.flareEnabled = enabled;
  UpdateFlare();
}

void Spotlight::SetFlareIsBillboard(bool billboard) {
  mSettings.flareIsBillboard = billboard;
  UpdateFlare();
}

void Spotlight::UpdateFlare() {
  mFlare->SetShowing(mSettings.flareEnabled);
  mFlare->SetPointTest(mSettings.flareEnabled && !mSettings.flareIsBillboard);
  if (!mFlare->PointTest()) mFlare->SkipFade(mSettings.flareEnabled);
}

void Spotlight::SetBeamMat(RndMat* mat) {
  mBeam.mat = mat;
  if (mBeamMesh) mBeamMesh->SetMat(mat);
}

void Spotlight::Generate() {
  mBeamMesh.reset();
  if (mBeam.length > 0) {
    const bool ng = SpotlightDrawer::sCurrent->IsNG();
    mBeamMesh = NewMesh(ng ? BuildNGShaft(mBeam) : BuildShaft(mBeam, mSettings.alpha));
    mBeamMesh->SetMat(mBeam.mat);
    mBeamMesh->SetTransParent(this);
  }
  UpdateBounds();
}

void Spotlight::PropogateToPresets(int mask) {
  for (LightPreset* preset : ObjDirItr<LightPreset>(Dir(), true)) preset->SetSpotlight(this, mask);
}

void Spotlight::Replace(Vtn::Object* from, Vtn::Object* to) {
  RndTransformable::Replace(from, to);
  if (mColorOwner.Is(from)) SetColorOwner(dynamic_cast<Spotlight*>(to));
}

void Spotlight::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndTransformable::Copy(from, type);
  RndDrawable::Copy(from, type);
  const auto* source = dynamic_cast<const Spotlight*>(from);
  if (!source || source == this || type == kCopyMerge) return;

  CloseSlaves();
  mSettings = source->mSettings;
  mBeam = source->mBeam;
  SetColorIntensity(source->Color(), source->Intensity());
  mFlare->Copy(source->mFlare.get(), kCopyDeep);
  mFlare->SetTransParent(this);
  UpdateFlare();
  if (source->mBeamMesh) {
    mBeamMesh = New<RndMesh>();
    mBeamMesh->Copy(source->mBeamMesh.get(), kCopyDeep);
    mBeamMesh->SetTransParent(this);
  }
}

DataNode Spotlight::Handle(DataArray* msg, bool warn) {
  static const MessageTable<Spotlight> kMessages{
      {"propogate_targeting_to_presets",
       [](Spotlight& self) { self.PropogateToPresets(kCaptureTargeting); }},
      {"propogate_coloring_to_presets",
       [](Spotlight& self) { self.PropogateToPresets(kCaptureColoring); }},
  };
  return kMessages.Dispatch<RndDrawable, RndTransformable, RndPollable, Vtn::Object>(*this, msg,
                                                                                     warn);
}

/// A light that leaves the list must not keep the spotlight's cutouts.
bool Spotlight::SyncSlaves(DataNode& value, DataArray* path, int index, PropOp op) {
  if (!IsReadOp(op)) CloseSlaves();
  return PropSync(mSettings.slaves, value, path, index, op);
}

bool Spotlight::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  using Self = Spotlight;
  static const PropertyTable<Spotlight> kProperties{
      {"length", &Self::BeamSetting<&BeamDef::length>, &Self::Generate},
      {"top_radius", &Self::BeamSetting<&BeamDef::topRadius>, &Self::Generate},
      {"bottom_radius", &Self::BeamSetting<&BeamDef::bottomRadius>, &Self::Generate},
      {"top_side_border", &Self::BeamSetting<&BeamDef::topSideBorder>, &Self::Generate},
      {"bottom_side_border", &Self::BeamSetting<&BeamDef::bottomSideBorder>, &Self::Generate},
      {"bottom_border", &Self::BeamSetting<&BeamDef::bottomBorder>, &Self::Generate},
      {"material", &Self::BeamSetting<&BeamDef::mat>, &Self::SetBeamMat},
      {"offset", &Self::BeamSetting<&BeamDef::offset>, &Self::Generate},
      {"angle_offset", &Self::BeamSetting<&BeamDef::angleOffset>, &Self::Generate},
      {"is_cone", &Self::BeamSetting<&BeamDef::isCone>, &Self::Generate},
      {"brighten", &Self::BeamSetting<&BeamDef::brighten>},
      {"expand", &Self::BeamSetting<&BeamDef::expand>, &Self::Generate},
      {"shape", &Self::BeamSetting<&BeamDef::shape>, &Self::Generate},
      {"xsection", &Self::BeamSetting<&BeamDef::xsection>},
      {"cutouts", &Self::BeamSetting<&BeamDef::cutouts>},
      {"sections", &Self::BeamSetting<&BeamDef::sections>, &Self::Generate},
      {"segments", &Self::BeamSetting<&BeamDef::segments>, &Self::Generate},
      {"alpha", &Self::Setting<&Settings::alpha>},

      {"light_can", &Self::Setting<&Settings::lightCan>, &Self::UpdateBounds},
      {"light_can_offset", &Self::Setting<&Settings::lightCanOffset>, &Self::UpdateBounds},
      {"light_can_sort", &Self::Setting<&Settings::lightCanSort>},
      {"lens_size", &Self::Setting<&Settings::lensSize>, &Self::UpdateBounds},
      {"lens_offset", &Self::Setting<&Settings::lensOffset>, &Self::UpdateBounds},
      {"lens_material", &Self::Setting<&Settings::lensMat>, &Self::UpdateBounds},
      {"spot_target", &Self::Setting<&Settings::spotTarget>, &Self::UpdateBounds},
      {"spot_scale", &Self::Setting<&Settings::spotScale>, &Self::UpdateBounds},
      {"spot_height", &Self::Setting<&Settings::spotHeight>, &Self::UpdateBounds},
      {"spot_material", &Self::Setting<&Settings::spotMat>, &Self::UpdateBounds},
      {"additional_objects", &Self::Setting<&Settings::additionalObjects>},
      {"slaves", &Self::SyncSlaves},

      {"flare_material", [](Self& self) { return self.mFlare->Mat(); },
       [](Self& self, RndMat* mat) { self.mFlare->SetMat(mat); }},
      {"flare_size", [](Self& self) { return self.mFlare->Sizes(); },
       [](Self& self, const Vector2& sizes) { self.mFlare->SetSizes(sizes); }},
      {"flare_range", [](Self& self) { return self.mFlare->Range(); },
       [](Self& self, const Vector2& range) { self.mFlare->SetRange(range); }},
      {"flare_steps", [](Self& self) { return self.mFlare->Steps(); },
       [](Self& self, int steps) { self.mFlare->SetSteps(steps); }},
      {"flare_offset", &Self::Setting<&Settings::flareOffset>, &Self::UpdateBounds},
      {"flare_enabled", &Self::FlareEnabled, &Self::SetFlareEnabled},
      {"flare_visibility_test", [](Self& self) { return !self.mSettings.flareIsBillboard; },
       [](Self& self, bool test) { self.SetFlareIsBillboard(!test); }},

      {"target", &Self::Setting<&Settings::target>, &Self::UpdateTransforms},
      {"target_subpart", &Self::GetSubpart, &Self::SetSubpart},
      {"target_shadow", &Self::Setting<&Settings::targetShadow>},
      {"damping_constant", &Self::Setting<&Settings::dampingConstant>},

      {"color", [](Self& self) { return self.Color().Pack(); }, &Self::SetColor},
      {"intensity", &Self::Intensity, &Self::SetIntensity},
      {"color_owner", &Self::mColorOwner, &Self::SetColorOwner},
      {"animate_position_from_preset", &Self::Setting<&Settings::animatePositionFromPreset>},
      {"animate_color_from_preset", &Self::Setting<&Settings::animateColorFromPreset>},
  };
  return kProperties.Sync<RndDrawable, RndTransformable, Vtn::Object>(*this, value, path, index,
                                                                      op);
}
