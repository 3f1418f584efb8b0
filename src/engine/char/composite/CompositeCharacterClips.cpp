// Which clips a composite character loads and plays.

#include <algorithm>
#include <charconv>

#include "engine/char/clips/CharClipGroup.h"
#include "engine/char/clips/CharDriver.h"
#include "engine/char/composite/CompositeCharacter.h"
#include "engine/char/outfit/OutfitLoader.h"
#include "engine/char/skeleton/Waypoint.h"
#include "engine/system/Debug.h"
#include "engine/system/data/DataContext.h"
#include "engine/system/data/DataMacro.h"

namespace {

constexpr float kAngleMargin = 0.3490658f;  ///< 20 degrees.
constexpr float kDistanceMargin = 14;
constexpr std::string_view kDircut = "dircut";

CharClipSet* ClipsOf(const CharDriver* driver) { return driver ? driver->Clips().Get() : nullptr; }

/// A loader lists them last.
std::span<OutfitLoader::Category> DircutCategories(OutfitLoader& loader) {
  const int first = loader.FindCategoryIndex(kDircut);
  return first < 0 ? std::span<OutfitLoader::Category>() : loader.Categories().subspan(first);
}

float FrameOf(const CharClip& clip, const CompositeCharacter::ClipStart& start) {
  const std::optional<float> event =
      start.event.Null() ? clip.StartFrame() : clip.EventFrame(start.event);
  if (!event) Warn("%s has no event %s", PathName(&clip), start.event);
  const float framesPerUnit = start.units == kTaskBeats ? 1 : clip.FramesPerSecond();
  return event.value_or(clip.StartFrame()) + start.offset * framesPerUnit;
}

}  // namespace

void CompositeCharacter::SetAttitude(uint32_t attitude) {
  if ((attitude & kCharAttitudeMask) == GetAttitude()) return;
  SetState(mMainGroup, StateWith(kCharAttitudeMask, attitude), kPlayNow, false);
}

void CompositeCharacter::SetH2hLocation(int location) {
  if (location == 0) mState |= kCharH2hLeft;
  if (location == 1) mState |= kCharH2hRight;
}

void CompositeCharacter::SetH2h(bool headToHead) {
  if (!headToHead) mState |= kCharCoop;
}

void CompositeCharacter::SetAbsRegulate(bool on) {
  mWaypoint->SetAngleMargin(on ? kAngleMargin : 0);
  mWaypoint->SetDistanceMargin(on ? kDistanceMargin : 0);
}

bool CompositeCharacter::HasAddDriver() const { return ClipsOf(mAddDriver) != nullptr; }

CharClipDriver* CompositeCharacter::SetState(std::string_view group, uint32_t flags, int playFlags,
                                             bool force) {
  if (group != mMainGroup) {
    mMainGroup = group;
    force = true;
  }
  mState = flags;

  const CharDriver* oldDriver = mActiveDriver;
  const bool playsSeated = HasAddDriver() && mMainGroup == "sit" && (flags & kCharPlayingMask);
  mActiveDriver = playsSeated ? mAddDriver.Get() : Driver();
  if (!force && mActiveDriver) {
    const CharClip* playing = mActiveDriver->FirstPlayingClip();
    force = mActiveDriver != oldDriver || !playing || (playing->Flags() & mState) != mState;
  }
  return force ? PlayMainClip(playFlags) : nullptr;
}

CharClipDriver* CompositeCharacter::PlayMainClip(int playFlags) {
  CharClipSet* clips = mMainGroup.empty() ? nullptr : ClipsOf(mActiveDriver);
  if (!clips) return nullptr;
  auto* group = clips->Find<CharClipGroup>(mMainGroup, false);
  if (!group) {
    Warn("%s has no clip group %s", PathName(this), mMainGroup);
    return nullptr;
  }

  uint32_t flags = StateWith(kCharTempoMask, 0);
  if (mMainGroup == "realtime_idle") flags = (flags & ~kCharActivityMask) | kCharIdleRealtime;
  CharClip* clip = group->GetClip(flags);
  if (!clip) {
    if (DataVariable("char.warn_missing_clips").Bool()) {
      Warn("%s has no clip for %s in %s", mMainGroup, FlagString(flags), PathName(this));
    }
    return nullptr;
  }

  if (HasAddDriver()) {
    CharDriver* other = mActiveDriver == Driver() ? mAddDriver.Get() : Driver();
    if (other) other->Play("still", kPlayNow);
  }
  CharClipDriver* started = mActiveDriver->Play(clip, playFlags);
  if (started) MakeMRU(mPartner, clip);
  return started;
}

CharClipDriver* CompositeCharacter::ChangeGroup(std::string_view group, bool force, int playFlags,
                                                const ClipStart& start) {
  force |= std::exchange(mRestartPending, false) || start.offset != 0;
  if (!mGroupOverride.empty()) group = mGroupOverride;
  CharClipDriver* started = SetState(group, mState, playFlags, force);
  if (!started) return nullptr;
  mFrozen = false;
  if (start.offset != 0) started->SetFrame(FrameOf(*started->Clip(), start));
  return started;
}

/// {character change_group group [force] [now] [offset units event]}
void CompositeCharacter::OnChangeGroup(DataArray* msg) {
  const auto flag = [&](int i) { return i < msg->Size() && msg->Bool(i); };
  const ClipStart start{.offset = msg->Size() > 5 ? msg->Float(5) : 0,
                        .units = msg->Size() > 6 ? TaskUnits{msg->Int(6)} : kTaskSeconds,
                        .event = msg->Size() > 7 ? msg->ForceSym(7) : Symbol()};
  ChangeGroup(msg->Str(2), flag(3), flag(4) ? kPlayNow : kPlayNextBeat, start);
}

void CompositeCharacter::ChangeFaceGroup(std::string_view group) {
  if (!ClipsOf(mFaceDriver) || group == mFaceGroup) return;
  mFaceGroup = group;
  PlayFaceClip(true);
}

void CompositeCharacter::PlayFaceClip(bool now) {
  CharClipSet* clips = ClipsOf(mFaceDriver);
  auto* group = clips ? clips->Find<CharClipGroup>(mFaceGroup) : nullptr;
  if (!group) return;
  CharClip* clip = now ? group->GetClip(kCharFirstFace) : nullptr;
  if (!clip) clip = group->GetClip(mState & kCharFirstFace);
  mFaceDriver->Play(clip, now ? kPlayNow : kPlayLast);
}

void CompositeCharacter::KeepClipsPlaying() {
  if (mActiveDriver) {
    const CharClip* playing = mActiveDriver->FirstPlayingClip();
    if (playing && (playing->PlayFlags() & kPlayLoopMask) == kPlayNoLoop) mRestartPending = true;
    if (mActiveDriver->Starved()) PlayMainClip(kPlayLast);
  }
  if (mFaceDriver && !mFaceGroup.empty() && mFaceDriver->Starved()) PlayFaceClip(false);
}

void CompositeCharacter::ForgetGroups() {
  mMainGroup.clear();
  mGroupOverride.clear();
  mFaceGroup.clear();
}

void CompositeCharacter::ClearGroup() {
  SetState("", mState, kPlayNow, false);
  ForgetGroups();
  if (Driver()) Driver()->Clear();
  if (mAddDriver) mAddDriver->Clear();
}

void CompositeCharacter::FindPartner() {
  mPartner = nullptr;
  if (!Driver()) return;
  const DataNode answer = HandleType(Message("get_matching_dude"));
  if (answer.Type() == kDataObject) mPartner = answer.Obj<CompositeCharacter>();
  if (!mPartner) return;
  mPartner->mPartner = this;
  if (mPartner->Driver()) MakeMRU(this, mPartner->Driver()->FirstPlayingClip());
}

void CompositeCharacter::MakeMRU(CompositeCharacter* character, const CharClip* clip) {
  CharClipSet* clips = character && clip ? ClipsOf(character->Driver()) : nullptr;
  if (auto* namesake = clips ? clips->Find<CharClip>(clip->Name(), false) : nullptr) {
    namesake->MakeMRU();
  }
}

OutfitLoader* CompositeCharacter::ClipLoaderOf(const CharDriver* driver) {
  CharClipSet* clips = ClipsOf(driver);
  return clips ? clips->Find<OutfitLoader>("clips.outfit", false) : nullptr;
}

void CompositeCharacter::LoadClips(bool async) {
  const auto load = [&](CharDriver* driver, bool restart) {
    OutfitLoader* loader = ClipLoaderOf(driver);
    if (!loader) return;
    if (restart) driver->Enter();
    SyncClipLoader(loader);
    loader->StartLoad(async);
  };
  load(Driver(), !async);
  load(mAddDriver, !async);
  load(Find<CharDriver>("right_hand.dmidi", false), false);
  load(Find<CharDriver>("left_hand.dmidi", false), false);
}

void CompositeCharacter::SyncClipLoader(OutfitLoader* loader) {
  if (!loader || !loader->Dir()) return;
  const auto select = [&](Symbol category, bool wanted, Symbol clips) {
    loader->Select(category, wanted ? clips : OutfitLoader::kNoneName);
  };
  const String& clipSet = loader->Dir()->Name();
  const char* attitude = AttitudeString(GetAttitude());
  const char* tempo = TempoString(GetTempo());
  if (Contains(clipSet, "-hand")) return select("tempo_only", mClipMode == kClipsSong, tempo);

  const bool onlyPlays = Contains(clipSet, "_play");
  select("realtime", mClipMode >= kClipsRealtime, attitude);
  select("tempo", mClipMode == kClipsSong, MakeString("%s_%s", tempo, attitude));
  select("shell", mClipMode == kClipsShell && !onlyPlays, "shell");
  select("finale", mClipMode == kClipsFinale && !onlyPlays, attitude);
  if (onlyPlays) return;
  for (OutfitLoader::Category& category : DircutCategories(*loader)) category.MarkDirty();
}

bool CompositeCharacter::ClipsLoading() const {
  const OutfitLoader* loader = ClipLoaderOf(Driver());
  return loader && loader->IsLoading();
}

bool CompositeCharacter::AddDircut(std::string_view group) {
  const DataArray* required = DataGetMacro("REQUIRED_CLIP_GROUPS");
  if (required && required->Contains(group)) return true;
  const auto place = std::ranges::lower_bound(mDircuts, group);
  if (place != mDircuts.end() && *place == group) return true;
  if (mDircuts.size() == kMaxDircuts) return false;
  mDircuts.emplace(place, group);
  return true;
}

void CompositeCharacter::ClearDircuts() {
  mDircuts.clear();
  if (OutfitLoader* loader = ClipLoaderOf(Driver())) {
    for (OutfitLoader::Category& category : DircutCategories(*loader)) category.Clear(true);
  }
}

String CompositeCharacter::DircutFile(std::string_view name) {
  if (name.size() < kDircut.size()) return OutfitLoader::kNoneName;
  int64_t index = 0;  // The first category has no number.
  std::from_chars(name.data() + kDircut.size(), name.data() + name.size(), index);
  CharClipSet* clips = ClipsOf(Driver());
  if (index < 0 || index >= std::ssize(mDircuts) || !clips) return OutfitLoader::kNoneName;

  const String& cut = mDircuts[index];
  const auto* group = clips->Find<CharClipGroup>(cut);
  if (!group) return OutfitLoader::kNoneName;
  const bool perAttitude = group->Flags() & CharClipGroup::kPerAttitude;
  return perAttitude ? MakeString("%s_%s", cut, AttitudeString(GetAttitude())) : cut;
}
