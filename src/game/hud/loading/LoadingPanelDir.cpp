#include "game/hud/loading/LoadingPanelDir.h"

#include "engine/char/clips/CharClipSamples.h"
#include "engine/char/clips/CharClipUtl.h"
#include "engine/char/clips/CharDriver.h"
#include "engine/char/composite/CompositeCharacter.h"
#include "engine/char/skeleton/CharBonesMeshes.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/obj/PathProperty.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/os/load/LoadMgr.h"

namespace {

constexpr int kMaxPathLength = 255;
constexpr const char* kBandChars[] = {"vocals", "guitar", "bass", "drum"};
constexpr const char* kPoseNames[] = {"vocal_pose", "guitar_pose", "bass_pose",
                                      "drum_pose",  "h2h_pose_0",  "h2h_pose_1"};

CharClip* FindFrameClip(CharClipSet& clips, int frame) {
  return clips.FindClip(Symbol(MakeString("frame_%d", frame)));
}

void NotifyEditor() {
  if (Vtn::Object* editor = ObjectDir::sMainDir->FindObject("vesk")) {
    editor->Handle(Message("update_objects"), false);
  }
}

}  // namespace

LoadingPanelDir::LoadingPanelDir() : mClipSet(this), mEditChar(this), mPoses(this) {
  mPoses.resize(kNumSlots);
}

LoadingPanelDir::~LoadingPanelDir() = default;

DataNode LoadingPanelDir::Handle(DataArray* msg, bool warn) {
  static const MessageTable<LoadingPanelDir> kMessages{
      {"import_clip", &LoadingPanelDir::ImportClip},
      {"save_pose", &LoadingPanelDir::SavePose},
      {"restore_clips", &LoadingPanelDir::RestoreClips},
  };
  return kMessages.Dispatch<WorldDir>(*this, msg, warn);
}

bool LoadingPanelDir::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<LoadingPanelDir> kProperties{
      {"clip_file_path", &LoadingPanelDir::mClipFilePath},
      {"clip_set", &LoadingPanelDir::mClipSet},
      {"edit_char", &LoadingPanelDir::mEditChar, &LoadingPanelDir::SyncEditChar},
      {"h2h_char_type", &LoadingPanelDir::mH2hCharType},
  };
  return kProperties.Sync<WorldDir>(*this, value, path, index, op);
}

void LoadingPanelDir::Copy(const Vtn::Object* from, CopyType type) {
  WorldDir::Copy(from, type);
  const auto* source = dynamic_cast<const LoadingPanelDir*>(from);
  if (!source) return;
  mClipFilePath = source->mClipFilePath;
  mClipSet = source->mClipSet;
  mLoadedClips = source->mLoadedClips;
  mEditChar = source->mEditChar;
  mPoses = source->mPoses;
  for (int slot = kNumBandSlots; slot < kNumSlots; ++slot) {
    mSavedClips[slot] = source->mSavedClips[slot];
  }
  mH2hCharType = source->mH2hCharType;
}

void LoadingPanelDir::PreLoad(BinStream& in) {
  in >> mRevision;
  WorldDir::PreLoad(in);
}

void LoadingPanelDir::PostLoad(BinStream& in) {
  WorldDir::PostLoad(in);
  if (!IsProxy()) {
    mClipFilePath.Set(FileRoot(), in.ReadString(kMaxPathLength));
    if (mRevision >= 2) in >> mH2hCharType;
  }
  if (!in.Fail()) LoadClipSet();
}

void LoadingPanelDir::LoadClipSet() {
  if (mClipFilePath.Empty()) return;
  const bool async = false;
  const bool share = false;
  mLoadedClips.LoadFile(mClipFilePath, async, share);
  mClipSet = dynamic_cast<CharClipSet*>(mLoadedClips.Get());
}

// Posing

String LoadingPanelDir::CharName(int slot) const {
  if (slot < kNumBandSlots) return kBandChars[slot];
  return MakeString("%s%d", mH2hCharType, slot - kNumBandSlots);
}

CompositeCharacter* LoadingPanelDir::FindChar(int slot) {
  return Find<CompositeCharacter>(CharName(slot), false);
}

template <class T>
void LoadingPanelDir::ShowAll() {
  for (T* drawable : ObjDirItr<T>(this, true)) drawable->SetShowing(true);
}

void LoadingPanelDir::Enter() {
  WorldDir::Enter();
  for (int slot = 0; slot < kNumSlots; ++slot) {
    mPoses[slot] = Find<CharClip>(kPoseNames[slot], false);
  }
  NotifyEditor();
  SetPoses();
}

void LoadingPanelDir::Exit() {
  RestoreClips();
  WorldDir::Exit();
}

void LoadingPanelDir::SetPoses() {
  if (TheLoadMgr->EditMode()) ShowAll<CompositeCharacter>();
  for (int slot = 0; slot < kNumSlots; ++slot) {
    CompositeCharacter* character = FindChar(slot);
    if (!character || !character->Driver() || !mPoses[slot]) continue;
    if (!mSavedClips[slot]) mSavedClips[slot] = character->Driver()->Clips();
    Pose(*character, mPoses[slot]);
  }
}

void LoadingPanelDir::Pose(CompositeCharacter& character, CharClip* pose) {
  CharDriver* driver = character.Driver();
  if (!driver) return;
  driver->SetClips(ObjDirPtr<CharClipSet>(mClipSet));
  driver->Play(pose, kPlayNow);
}

void LoadingPanelDir::RestoreClips() {
  for (int slot = 0; slot < kNumSlots; ++slot) {
    const CompositeCharacter* character = FindChar(slot);
    if (mSavedClips[slot] && character && character->Driver()) {
      character->Driver()->SetClips(mSavedClips[slot]);
    }
    mSavedClips[slot].Reset();
  }
}

// For the editor

void LoadingPanelDir::AdoptPose(int slot, CharClip& clip) {
  delete mPoses[slot].Get();
  clip.SetName(kPoseNames[slot], this);
  mPoses[slot] = &clip;
}

void LoadingPanelDir::ImportClip() {
  delete mClipSet.Get();
  for (int slot = 0; slot < kNumBandSlots; ++slot) delete mPoses[slot].Get();
  LoadClipSet();
  if (!mClipSet) return;
  for (int slot = 0; slot < kNumBandSlots; ++slot) {
    if (CharClip* clip = FindFrameClip(*mClipSet, slot)) AdoptPose(slot, *clip);
  }
  SetPoses();
}

int LoadingPanelDir::EditSlot() const {
  for (int slot = 0; mEditChar && slot < kNumSlots; ++slot) {
    if (mEditChar->Name() == CharName(slot)) return slot;
  }
  return kNoSlot;
}

CharClip* LoadingPanelDir::GetEditClip() const {
  return EditSlot() == kNoSlot ? nullptr : mPoses[EditSlot()].Get();
}

void LoadingPanelDir::SyncEditChar() {
  if (!mEditChar) return;
  if (auto* pelvis = Find<RndTransformable>("bone_pelvis.mesh", false)) {
    pelvis->SetTransParent(mEditChar, false);
  }
  auto* pose = dynamic_cast<CharClipSamples*>(GetEditClip());
  if (!pose) return;
  SetBonesFromClip(pose);
  ShowAll<RndDrawable>();
  mEditChar->SetShowing(false);
}

void LoadingPanelDir::SetBonesFromClip(CharClip* clip) {
  std::list<Vtn::Object*> transforms;
  for (RndTransformable* trans : ObjDirItr<RndTransformable>(this, true)) {
    transforms.push_back(trans);
  }
  CharBonesMeshes bones;
  bones.SetName("char_bones", this);
  bones.StuffMeshes(transforms);
  clip->StuffBones(bones);
  bones.Zero();
  if (const CharClip* base = clip->Relative()) {
    base->ScaleAdd(bones, 1, 0);
    clip->RotateTo(bones, 1, 0);
  } else {
    clip->ScaleAdd(bones, 1, 0);
  }
  bones.PoseMeshes();
}

void LoadingPanelDir::CopyBonesToClipSet() {
  for (RndTransformable* bone : ObjDirItr<RndTransformable>(mClipSet, true)) {
    auto* moved = Find<RndTransformable>(bone->Name(), false);
    if (!moved) continue;
    bone->RndTransformable::Copy(moved, kCopyShallow);
    if (auto* mesh = dynamic_cast<RndDrawable*>(moved)) mesh->SetShowing(false);
  }
}

void LoadingPanelDir::SavePose() {
  if (!mEditChar) return;
  LoadClipSet();
  if (!mClipSet) return;
  CopyBonesToClipSet();
  const ObjPtr<CharClipSamples> pose(this,
                                     dynamic_cast<CharClipSamples*>(FindFrameClip(*mClipSet, 0)));
  if (!pose) return;
  CharClipUtl::SetCharClipSamples(pose, 1, 0, 0);
  // A clip that no slot takes lasts only as long as its set.
  if (EditSlot() != kNoSlot) {
    AdoptPose(EditSlot(), *pose);
    LoadClipSet();
  }
  Pose(*mEditChar, pose);
  mEditChar->SetShowing(true);
  mEditChar = nullptr;
  NotifyEditor();
}
