#include "engine/char/clips/CharClipGroup.h"

#include "engine/char/clips/CharClip.h"
#include "engine/math/Rand.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"

CharClipGroup::CharClipGroup() = default;

CharClipGroup::~CharClipGroup() = default;

bool CharClipGroup::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<CharClipGroup> kProperties{
      {"clips", &CharClipGroup::mClips},
      {"flags", &CharClipGroup::mFlags},
  };
  return kProperties.Sync<Vtn::Object>(*this, value, path, index, op);
}

void CharClipGroup::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  const auto* source = dynamic_cast<const CharClipGroup*>(from);
  if (!source || source == this) return;
  if (type != kCopyMerge) {
    mClips.clear();
    mFlags = source->mFlags;
  }
  for (CharClip* clip : source->mClips) {
    if (!mClips.contains(clip)) mClips.push_back(clip);
  }
}

void CharClipGroup::Load(BinStream& in) {
  in.SkipRevision();
  Vtn::Object::Load(in);
  in >> mClips >> mFlags;
}

CharClip* CharClipGroup::GetClip(uint32_t flags) {
  CharClip* chosen = nullptr;
  for (CharClip* clip : mClips) {
    if (!clip || (clip->Flags() & flags) != flags) continue;
    if (!chosen || clip->LastUse() < chosen->LastUse()) chosen = clip;
  }
  if (chosen) chosen->MakeMRU();
  return chosen;
}

void CharClipGroup::Randomize() {
  const std::vector<CharClip*> clips(mClips.begin(), mClips.end());
  mClips.clear();
  for (CharClip* clip : clips) {
    if (!clip) continue;
    clip->ForgetUse();
    mClips.insert(std::next(mClips.begin(), RandomInt(0, mClips.size() + 1)), clip);
  }
}
