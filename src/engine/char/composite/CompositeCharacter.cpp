#include "engine/char/composite/CompositeCharacter.h"

#include "engine/char/clips/CharDriver.h"
#include "engine/char/composite/CharDesc.h"
#include "engine/char/hair/CharHair.h"
#include "engine/char/outfit/CharEditMode.h"
#include "engine/char/outfit/ColorPalette.h"
#include "engine/char/outfit/OutfitLoader.h"
#include "engine/char/skeleton/CharServoBone.h"
#include "engine/char/skeleton/Waypoint.h"
#include "engine/math/Rotation.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/obj/PropertyTable.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/mesh/RndMeshDeform.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/rnd/texture/RndTexRenderer.h"

namespace {

constexpr float kWaypointRadius = 6;
constexpr float kWaypointAngRadius = 0.2617994f;  ///< 15 degrees.
/// The cosine of a lean of one degree.
constexpr float kUpright = 0.99985f;
constexpr Vector3 kHiHatPosition{-17.972454f, 27.217228f, 36.100765f};
/// The bias of the level of detail that marks a texture as rendered anew.
constexpr float kRenderedMipMapK = 666;

}  // namespace

void CompositeCharacter::Init() {
  Register<CompositeCharacter, OutfitLoader>();
  DataVariable("char.edit_mode") = 0;
  DataVariable("char.warn_missing_clips") = 0;
}

CompositeCharacter::CompositeCharacter() : mWaypoint(Vtn::Object::New<Waypoint>()) {
  mWaypoint->SetRadius(kWaypointRadius);
  mWaypoint->SetAngRadius(kWaypointAngRadius);
  SetAbsRegulate(true);
}

CompositeCharacter::~CompositeCharacter() = default;

void CompositeCharacter::AddedObject(Vtn::Object* object) {
  Character::AddedObject(object);
  mHasRamToClear = true;
  if (object->Name() == "expression.drv") mFaceDriver = dynamic_cast<CharDriver*>(object);
  if (object->Name() == "main_add.drv") mAddDriver = dynamic_cast<CharDriver*>(object);
  if (object->Name() == "OutfitLoader.outfit") mOutfitLoader = dynamic_cast<OutfitLoader*>(object);
}

void CompositeCharacter::RemovingObject(Vtn::Object* object) {
  Character::RemovingObject(object);
  for (ObjPtr<CharDriver>* driver : {&mFaceDriver, &mAddDriver, &mActiveDriver}) {
    if (driver->Is(object)) *driver = nullptr;
  }
  if (mOutfitLoader.Is(object)) mOutfitLoader = nullptr;
}

void CompositeCharacter::SyncObjects() {
  mHasRamToClear = true;
  CollectSkin();
  SyncMakeup();
  HandleType(Message("change_char_config"));
  Deform();
  SetSkinColor(mSkinColorIndex);
  SetEyeColor(mEyeColorIndex);
  SetEyebrowColor(mEyebrowColorIndex);
  FixSocks();
  if (const std::unique_ptr<CharDesc> pending = std::move(mPendingDesc)) {
    pending->ConfigureChar(this);
  }
  Character::SyncObjects();
  HookUpHair();
}

void CompositeCharacter::HookUpHair() {
  mHairs.clear();
  for (CharHair* hair : ObjDirItr<CharHair>(this, true)) {
    hair->Hookup();
    mHairs.push_back(hair);
  }
}

void CompositeCharacter::ResetHair() {
  for (CharHair* hair : mHairs) hair->RequestReset(1);
}

void CompositeCharacter::Enter() {
  mForceVertical = true;
  mRestartPending = mForcePoll = mFrozen = false;
  ForgetGroups();
  SetState("", StateWith(kCharActivityMask | kCharInstrumentMask | kCharSideMask, 0), kPlayNextBeat,
           false);
  SetAbsRegulate(true);
  Character::Enter();
  FindPartner();
}

void CompositeCharacter::Exit() {
  Character::Exit();
  ForgetGroups();
}

void CompositeCharacter::Poll() {
  if (mFrozen) return;
  if (mForceVertical) KeepVertical();
  KeepClipsPlaying();
  PlaceHiHat();

  const bool showing = Showing();
  if (mForcePoll) SetShowing(true);
  Character::Poll();
  if (mForcePoll) SetShowing(showing);
}

void CompositeCharacter::KeepVertical() {
  if (LocalXfm().m.z.z < kUpright) MakeVertical(DirtyLocalXfm().m);
}

void CompositeCharacter::PlaceHiHat() {
  static const Symbol kDrum("drum");
  static const Symbol kChannel("bone_hihat_pos.pos");
  CharServoBone* servo = Type() == kDrum ? BoneServo() : nullptr;
  if (CharBones::Channel* channel = servo ? servo->FindChannel(kChannel) : nullptr) {
    channel->value = kHiHatPosition;
    channel->weight = 1;
  }
}

void CompositeCharacter::SyncWaypoint() {
  mWaypoint->SetLocalXfm(LocalXfm());
  MakeVertical(mWaypoint->DirtyLocalXfm().m);
  Teleport(mWaypoint.get());
  ResetHair();
}

void CompositeCharacter::Mats(std::vector<RndMat*>& mats) {
  for (RndMat* mat : ObjDirItr<RndMat>(this, true)) {
    if (!Contains(mat->Name(), "skin.mat") && !Contains(mat->Name(), "naked.mat")) continue;
    mat->SetShaderOptions({.skinned = true});
    mats.push_back(mat);
  }
}

void CompositeCharacter::CompressTextures(ObjPtrList<RndTex>& textures) {
  for (RndTexRenderer* renderer : ObjDirItr<RndTexRenderer>(this, true)) {
    renderer->Draw();
    if (renderer->OutputTexture()) textures.push_back(renderer->OutputTexture());
  }
}

void CompositeCharacter::UncompressTextures() {
  for (RndTexRenderer* renderer : ObjDirItr<RndTexRenderer>(this, true)) {
    RndTex* texture = renderer->OutputTexture();
    if (!texture) continue;
    texture->SetMipMapK(kRenderedMipMapK);
    texture->SetBitmap(texture->Width(), texture->Height(), texture->Bpp(), RndTex::kRenderedNoZ,
                       texture->NumMips() > 0);
  }
}

void CompositeCharacter::ClearRam() {
  if (CharEditMode() || !std::exchange(mHasRamToClear, false)) return;
  for (RndTexRenderer* renderer : ObjDirItr<RndTexRenderer>(this, true)) {
    if (renderer->GetDraw() != this) delete renderer->GetDraw();
  }
  for (RndMeshDeform* skin : ObjDirItr<RndMeshDeform>(this, true)) delete skin;
  for (RndMesh* mesh : ObjDirItr<RndMesh>(this, true)) {
    mesh->Verts() = RndMesh::VertVector();
    mesh->Faces() = std::vector<RndMesh::Face>();
  }
  delete Find<CharClipSet>("deform_clips", false);
}

void CompositeCharacter::Finalize() {
  if (CharEditMode()) return;
  for (RndMat* mat : ObjDirItr<RndMat>(this, true)) {
    if (mat->TwoColor()) mat->FinalizeTwoColor();
  }
  ClearRam();
}

DataNode CompositeCharacter::Handle(DataArray* msg, bool warn) {
  using Self = CompositeCharacter;
  static const MessageTable<Self> kMessages{
      {"get_play_flags", &Self::mState},
      {"flag_string", [](Self&, uint32_t flags) { return FlagString(flags); }},
      {"set_play",
       [](Self& self, uint32_t bits) {
         self.SetState(self.mMainGroup, self.StateWith(kCharActivityMask, bits), kPlayNow, false);
       }},
      {"set_guitar_flags", &Self::SetGuitarFlags},
      {"set_h2h_location", &Self::SetH2hLocation},
      {"set_h2h_mode", &Self::SetH2h},
      {"hit", [](Self&) {}},
      {"pass", [](Self&) {}},
      {"miss", [](Self&) {}},

      {"change_group", &Self::OnChangeGroup},
      {"change_face_group", &Self::ChangeFaceGroup},
      {"clear_group", &Self::ClearGroup},
      {"group_override", [](Self& self, const String& group) { self.mGroupOverride = group; }},
      {"sync_waypoint", &Self::SyncWaypoint},
      {"set_abs_regulate", &Self::SetAbsRegulate},
      {"reset_hair", &Self::ResetHair},

      {"load_clips", &Self::LoadClips},
      {"clips_loading", &Self::ClipsLoading},
      {"sync_clip_loader", &Self::SyncClipLoader},
      {"add_dircut", &Self::AddDircut},
      {"clear_dircuts", &Self::ClearDircuts},
      {"get_dircut_file", &Self::DircutFile},

      {"valid_instrument", &Self::ValidInstrument},
      {"set_skin_color", [](Self& self, int index) { self.SetSkinColor(index); }},
      {"list_prefabs", &Self::ListPrefabs},
      {"load_prefab", &Self::OnLoadPrefab},
      {"load_prefab_array",
       [](Self& self, const DataArrayPtr& description) { self.LoadPrefabArray(description); }},
      {"write_character", &Self::WriteConfig},
      {"deform", &Self::Deform},
      {"deform_frame", &Self::DeformFrame},
      {"clear_ram", &Self::ClearRam},
      {"finalize", &Self::Finalize},
  };
  return kMessages.Dispatch<Character>(*this, msg, warn);
}

bool CompositeCharacter::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  using Self = CompositeCharacter;
  static const PropertyTable<Self> kProperties{
      {"attitude", &Self::GetAttitude, &Self::SetAttitude},
      {"tempo", &Self::GetTempo, &Self::SetTempo},
      {"clip_mode", &Self::mClipMode},
      {"frozen", &Self::mFrozen},
      {"force_vertical", &Self::mForceVertical},
      {"force_poll", &Self::mForcePoll},

      {"gender", &Self::mGender},
      {"prefab_name", &Self::mPrefabName},
      {"skin_color_index", &Self::mSkinColorIndex, [](Self& self, int i) { self.SetSkinColor(i); }},
      {"skin_color_palette", &Self::mSkinColorPalette},
      {"skin_tattoo_palette", &Self::mSkinTattooPalette},
      {"skin_shader", &Self::mSkinShader},
      {"eye_color_index", &Self::mEyeColorIndex, &Self::SetEyeColor},
      {"eye_color_palette", &Self::mEyeColorPalette},
      {"eyebrow_color_index", &Self::mEyebrowColorIndex, &Self::SetEyebrowColor},
      {"tattoo_prefab", &Self::mTattooPrefab, &Self::SetTattooPrefab},
      {"height", &Self::mHeight, &Self::SetHeight},
      {"weight", &Self::mWeight, &Self::SetWeight},
  };
  return kProperties.Sync<Character>(*this, value, path, index, op);
}
