#include "engine/char/clips/CharDriver.h"

#include <algorithm>

#include "engine/char/clips/CharClipGroup.h"
#include "engine/char/skeleton/CharBonesMeshes.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/BinStream.h"
#include "engine/system/Debug.h"

namespace {

/// Room for a few clips fading out, one fading in and one waiting.
constexpr size_t kUsualChainLength = 8;

}  // namespace

CharDriver::CharDriver() { mChain.reserve(kUsualChainLength); }

CharDriver::~CharDriver() = default;

DataNode CharDriver::Handle(DataArray* msg, bool warn) {
  static const MessageTable<CharDriver> kMessages{
      {"play",
       [](CharDriver& self, const DataNode& clip, std::optional<int> playFlags) {
         return self.Play(clip, playFlags.value_or(kPlayNow)) != nullptr;
       }},
      {"play_group",
       [](CharDriver& self, Symbol group, std::optional<int> playFlags) {
         return self.PlayGroup(group, playFlags.value_or(kPlayNow)) != nullptr;
       }},
      {"first_playing_clip", &CharDriver::FirstPlayingClip},
      {"clear", &CharDriver::Clear},
  };
  return kMessages.Dispatch<RndPollable, Vtn::Object>(*this, msg, warn);
}

bool CharDriver::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<CharDriver> kProperties{
      {"bones", &CharDriver::mBones, &CharDriver::Clear},
      {"clips", [](CharDriver& self) { return self.mClips.Get(); }},
      {"idle_group", &CharDriver::mIdleGroup, &CharDriver::SetIdleGroup},
  };
  return kProperties.Sync<CharWeightable>(*this, value, path, index, op);
}

void CharDriver::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  CharWeightable::Copy(from, type);
  const auto* source = dynamic_cast<const CharDriver*>(from);
  if (!source) return;
  mBones = source->mBones;
  SetClips(source->mClips);
  mIdleGroup = source->mIdleGroup;
}

void CharDriver::Load(BinStream& in) {
  in.SkipRevision();
  Vtn::Object::Load(in);
  CharWeightable::Load(in);
  FilePath clips;
  in >> mBones >> clips >> mIdleGroup;
  Clear();
  // Not shared: each character loads the clips of its own attitude into its set.
  if (!in.Fail()) mClips.LoadFile(clips, false, false);
}

void CharDriver::SetClips(const ObjDirPtr<CharClipSet>& clips) {
  if (clips.Get() == mClips.Get()) return;
  Clear();
  mClips = clips;
}

void CharDriver::SetIdleGroup(Symbol group) {
  if (std::exchange(mIdleGroup, group) != group && !group.Null()) PlayGroup(group, kPlayNow);
}

CharClipDriver* CharDriver::Play(CharClip* clip, int playFlags, float startFrame, float offset) {
  if (!clip) return nullptr;
  if (mBones) {
    clip->StuffBones(*mBones);
    if (clip->Relative()) clip->Relative()->StuffBones(*mBones);
  }

  std::optional<float> start;
  if (startFrame != kNoFrame || offset != 0) {
    start = (startFrame == kNoFrame ? clip->StartFrame() : startFrame) + offset;
  }
  const CharClipDriver playing(*clip, playFlags, start);
  if ((playing.PlayFlags() & kPlayStartMask) != kPlayLast) {
    std::erase_if(mChain, [](const CharClipDriver& other) { return other.Weight() == 0; });
  }
  DropHiddenClips();
  mChain.push_back(playing);
  if (mChain.size() == 1) mChain.back().Start(TheTaskMgr->Beat(), false);
  return &mChain.back();
}

CharClipDriver* CharDriver::Play(const DataNode& clipName, int playFlags, float startFrame,
                                 float offset) {
  CharClip* clip = mClips ? mClips->FindClip(clipName) : nullptr;
  if (!clip && clipName.Type() != kDataObject) {
    Warn("%s has no clip %s", PathName(this), clipName.Str());
  }
  return Play(clip, playFlags, startFrame, offset);
}

CharClipDriver* CharDriver::PlayGroup(Symbol group, int playFlags) {
  CharClipGroup* clips = mClips ? mClips->Find<CharClipGroup>(group.View()) : nullptr;
  return clips ? Play(clips->GetClip(0), playFlags) : nullptr;
}

CharClip* CharDriver::FirstPlayingClip() const {
  const auto newest = std::find_if(
      mChain.rbegin(), mChain.rend(),
      [](const CharClipDriver& playing) { return playing.Clip() && playing.Weight() != 0; });
  return newest == mChain.rend() ? nullptr : newest->Clip();
}

CharClip* CharDriver::LastClip() const { return mChain.empty() ? nullptr : mChain.front().Clip(); }

bool CharDriver::Starved() const {
  // A clip at full weight hides the older ones already, though only the next poll drops them.
  return mChain.empty() || (mChain.back().Weight() == 1 && mChain.back().Loops());
}

float CharDriver::EvaluateFlags(uint32_t flags) const {
  float share = 0;
  for (const CharClipDriver& playing : mChain) {
    const bool matches = playing.Clip() && (playing.Clip()->Flags() & flags) == flags;
    share = Interp(share, matches ? 1.0f : 0.0f, SmoothStep(playing.Weight()));
  }
  return share;
}

void CharDriver::Enter() {
  Clear();
  CharPollable::Enter();
}

void CharDriver::Poll() {
  DropHiddenClips();
  if (!mIdleGroup.Null() && Starved() && !PlayGroup(mIdleGroup, kPlayLast)) mIdleGroup = {};
  AdvanceChain();
  if (!mBones || mChain.empty() || Weight() == 0) return;

  for (const CharClipDriver& playing : mChain) {
    if (playing.Weight() == 0) continue;
    playing.Clip()->BlendInto(*mBones, Weight() * SmoothStep(playing.Weight()), playing.Frame());
  }
  mBones->ClipsBlended(Weight());
}

void CharDriver::AdvanceChain() {
  const CharClipDriver::Clock clock{TheTaskMgr->Beat(), TheTaskMgr->DeltaBeat(),
                                    TheTaskMgr->DeltaSeconds()};
  const CharClipDriver* before = nullptr;
  for (CharClipDriver& playing : mChain) {
    if (playing.Started()) {
      playing.Advance(clock);
    } else if (!before || playing.IsDue(*before, clock)) {
      playing.Start(clock.beat, before != nullptr);
    } else {
      break;
    }
    before = &playing;
  }
}

/// Those that a newer clip has taken over from, and those that have been deleted.
void CharDriver::DropHiddenClips() {
  std::erase_if(mChain, [](const CharClipDriver& playing) { return !playing.Clip(); });
  const auto full = std::find_if(mChain.rbegin(), mChain.rend(), [](const CharClipDriver& playing) {
    return playing.Weight() == 1;
  });
  if (full != mChain.rend()) mChain.erase(mChain.begin(), std::prev(full.base()));
}

void CharDriver::PollDeps(std::list<Vtn::Object*>&, std::list<Vtn::Object*>& change) {
  change.push_back(mBones);
}
