// The lane as a whole: its measures, its two styles and the order of a frame.

#include "game/vocals/lane/VocalTrack.h"

#include <cmath>

#include "engine/beatmatch/chart/VocalNoteList.h"
#include "engine/math/SongTime.h"
#include "engine/obj/MessageTable.h"
#include "engine/rnd/mesh/RndLine.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/rnd/text/RndText.h"
#include "engine/system/MakeString.h"
#include "engine/system/data/DataFunc.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/users/DuviUser.h"
#include "game/hud/SongClock.h"
#include "game/play/session/Game.h"
#include "game/play/session/GamePanel.h"
#include "game/play/song/SongDB.h"
#include "game/vocals/lane/LaneUtil.h"
#include "game/vocals/player/VocalPlayer.h"

namespace {

/// A song's scroll speed is the time, in ms, that this much of the lane shows.
constexpr float kScrollSpeedWidth = 16.8f;
/// While scrolling, things come this many spans ahead of their time, and stay so long after it.
constexpr float kLookAheadSpans = 1.5f;
constexpr float kLingerMs = 1000;
/// Texts of each kind that are made before the song starts.
constexpr int kWarmTexts = 20;

bool gDebugSpew = false;

float SongScrollSpeed() { return TheSongMgr->SongScrollSpeed(MetaPerformer::Current()->Song()); }

/// Whole numbers above 0 become 1, so that the top of the range is on the lane.
float WrapFraction(float fraction) {
  if (!std::isfinite(fraction)) return 0;
  return fraction > 0 ? fraction - std::ceil(fraction) + 1 : fraction - std::floor(fraction);
}

}  // namespace

VocalTrack::VocalTrack(int player, Symbol type) : Track(player, type) {
  DataRegisterFunc("vocal_jitter_debug",
                   [](DataArray*) -> DataNode { return gDebugSpew = !gDebugSpew; });
}

VocalTrack::~VocalTrack() = default;

DataNode VocalTrack::Handle(DataArray* msg, bool warn) {
  static const MessageTable<VocalTrack> kMessages{
      {"initialize", &VocalTrack::Init},
      {"set_display_mode", &VocalTrack::SetVocalStyle},
      {"display_mode", &VocalTrack::mStyle},
  };
  return kMessages.Dispatch<Track>(*this, msg, warn);
}

// Set-up

void VocalTrack::SetDir(RndDir* dir) {
  mLane = dynamic_cast<VocalTrackDir*>(dir);
  Init();
}

void VocalTrack::Init() {
  GetTrackConfig().SetTrackNum(TheGameConfig->GetTrackNum(GetPlayerNum()));
  mGems = {};
  if (!mLane) return;
  mLane->SetArrowVisible(false);
  for (const bool pitched : {false, true}) {
    std::array<std::unique_ptr<RndText>, kWarmTexts> texts;
    for (auto& text : texts) text = CreateText(pitched);
    for (auto& text : texts) {
      if (text) ReturnToPool(mTextPool[pitched], std::move(text));
    }
  }
  if (DuviUser* user = GetDuviUser()) SetVocalStyle(user->GetGameplayOptions()->GetVocalStyle());
}

void VocalTrack::Restart(VocalPlayer* player) {
  mPlayer = player;
  mPhrase = {};
  mNextPhraseEndMs = 0;
  mGems = {};
  if (mShout) SetScreamThresholds(mShout->level, mShout->seconds);
  UpdateVocalStyle();
}

void VocalTrack::SetScreamThresholds(float level, float seconds) {
  mShout = {level, seconds};
  if (mPlayer) mPlayer->SetScreamThresholds(level, seconds);
}

// The style of display

void VocalTrack::SetVocalStyle(VocalStyle style) {
  if (std::exchange(mStyle, style) == style) return;
  UpdateVocalStyle();
  if (!IsScrolling()) {
    mGems.ReleaseGemsBefore(SongClockMs());
  }
}

void VocalTrack::SetStaticVocals(bool isStatic) {
  SetVocalStyle(isStatic ? kVocalStyleStatic : kVocalStyleScrolling);
}

void VocalTrack::UpdateVocalStyle() {
  if (mPlayer && !mPlayer->IsNet()) ShareStyleWithRemoteSingers();
  if (!mLane) return;
  mLane->UpdateConfiguration();
  Measure();
  RestartLaneAnims();
  mLyricsOnly = HasNetPlayer() && TheGameMode->Rules().isDuviArrangement;
  RebuildHUD();
}

void VocalTrack::ShareStyleWithRemoteSingers() const {
  for (const Player* other : TheGame->GetActivePlayers()) {
    auto* track = dynamic_cast<VocalTrack*>(other->GetTrack());
    if (track && other->IsNet() && other->GetTrackNum() != GetTrackConfig().TrackNum()) {
      track->SetVocalStyle(mStyle);
    }
  }
}

void VocalTrack::Measure() {
  mWidth = mLane->Place("fade_right.mesh").x - mLane->Place("fade_left.mesh").x;
  if (!IsScrolling()) mWidth -= 2 * Settings().sideFadeLength;
  const float spanMs = SongScrollSpeed() * mWidth / kScrollSpeedWidth;
  mSpanMs = spanMs > 0 ? spanMs : kDefaultSpanMs;

  // The highest and the lowest tube stay inside the lane.
  const float margin = Settings().TubeWidth(GetPlayerDifficulty());
  mBottomZ = mLane->Place("pitch_bottom.trans").z + margin;
  mTopZ = mLane->Place("pitch_top.trans").z - margin;
  mUnpitchedZ = IsScrolling() ? Settings().currentZ : (mBottomZ + mTopZ) / 2;
}

void VocalTrack::RestartLaneAnims() {
  if (auto* nowBar = mLane->FindPart<RndAnimatable>("now_bar.tnm")) nowBar->SetFrame(0, 1);
  if (IsScrolling()) mLane->Pose("tambourine_preview.anim", 0);

  auto* masks = mLane->FindPart<RndAnimatable>("mask_scroll.anim");
  if (!masks) return;
  masks->StopAnimation();
  masks->SetFrame(0, 1);
  if (IsScrolling() && Settings().maskScrollRate > 0) {
    const float period = SongScrollSpeed() / Settings().maskScrollRate;
    masks->Animate(0, false, 0, RndAnimatable::k30Fps, 0, 1, period, 1, "loop");
  }
}

// Places on the lane

float VocalTrack::StaticX(float ms, Window window) const {
  const float fraction = window.Length() > 0 ? (ms - window.startMs) / window.Length() : 0;
  return mWidth * fraction - mWidth / 2;
}

float VocalTrack::PitchToZ(float pitch, bool pitched, bool clamp) const {
  if (!pitched || !mPlayer || !mLane) return mUnpitchedZ;
  const auto [low, high] = IsScrolling() ? mPlayer->SongPitchRange() : mPlayer->PhrasePitchRange();
  const float range = std::max({high - low, Settings().minPitchRange, 1.0f});
  const float fraction = (pitch - (low + high - range) / 2) / range;
  return Interp(mBottomZ, mTopZ, clamp ? std::clamp(fraction, 0.0f, 1.0f) : WrapFraction(fraction));
}

void VocalTrack::Attach(RndTransformable& object, std::string_view group) {
  if (auto* members = mLane->FindPart<RndGroup>(group)) members->AddObject(&object);
  if (IsScrolling()) object.SetTransParent(mLane->FindPart<RndTransformable>("scroller.trans"));
}

// The chart

std::span<const VocalNote> VocalTrack::Notes() const { return mPlayer->NoteList().GetNotes(); }

const VocalPhrase* VocalTrack::NextPhrase() const {
  return mPlayer->GetNextPhraseMarker(mPlayer->CurrentPhrase());
}

bool VocalTrack::InUnison(int tick) const {
  return TheSongDB->GetCommonPhraseID(GetTrackConfig().TrackNum(), tick) != -1;
}

bool VocalTrack::Shows(const VocalNote& note) const {
  return mPlayer->Plays(note) && mPlayer->GetEnabledStateAt(note.ms) == kPlayerEnabled;
}

bool VocalTrack::InTambourinePhrase() const { return mPlayer && mPlayer->InTambourinePhrase(); }

// Building

void VocalTrack::RebuildHUD() {
  while (!mLyrics.empty()) ReturnOldestLyric();
  InvalidateNoteTubes(kLaneForever);
  InvalidateTimedMeshes(mMarkers, kLaneForever);
  InvalidateTimedMeshes(mMasks, kLaneForever);
  mGems.ReleaseGems();
  mCursors = {};
  if (!mPlayer || !mLane) return;

  const std::vector<VocalPhrase>& phrases = mPlayer->NoteList().GetPhrases();
  const VocalPhrase* phrase = mPlayer->CurrentPhrase();
  const float endMs = VocalPlayer::PhraseEndMs(phrase);
  mPhrase.endMs = 0;
  // A phrase's words are built during the phrase before it, as its preview.
  if (phrase ? phrase != phrases.data() : !phrases.empty()) {
    const VocalPhrase& before = phrase ? phrase[-1] : phrases.back();
    mPhrase.endMs = before.ms;
    BuildPhrase(before.EndMs(), endMs);
  }
  BuildPhrase(endMs, VocalPlayer::PhraseEndMs(NextPhrase()));
  if (InTambourinePhrase()) mLane->SetTambourine(true);
}

void VocalTrack::OnPhraseComplete(float endMs, float nextEndMs, int lastPoints) {
  if (!mPlayer || !mLane) return;
  BuildPhrase(endMs, nextEndMs);
  ShowScoreDebug("last: %i\n", lastPoints);
}

void VocalTrack::BuildPhrase(float endMs, float nextEndMs) {
  mPhrase = {mPhrase.endMs, endMs};
  mNextPhraseEndMs = nextEndMs;
  if (IsScrolling()) return;

  InvalidateNoteTubes(kLaneForever);
  if (!mLyricsOnly) {
    if (auto* phrase = mPlayer->CurrentPhrase())
      PrepareNoteTubes(phrase->firstNote, phrase->endNote);
    PreparePhonemeLine();
    PrepareTambourine();
    mLane->NewPhrase();
    InvalidateTimedMeshes(mMarkers, kLaneForever);
    BuildBeatMarkers(mPhrase, false);
    if (NextPhrase()) BuildBeatMarkers({endMs, NextPhrase()->EndMs()}, true);
    BuildMasks();
  }
  BuildStaticLyrics();
}

// A frame

void VocalTrack::Poll(float ms) {
  Track::Poll(ms);
  if (!mLane) return;
  if (mPlayer && IsScrolling()) UpdateScrolling(ms);
  PollLyrics(ms);
  for (const Timed<RndMesh>& mask : mMasks) mask.object->SetShowing(MasksVisible());
  UpdatePressToTalk(mPlayer && mPlayer->PressingToTalk());
  if (!mPlayer) return;

  if (!IsScrolling()) mLane->Pose("guide.grp", 0);
  UpdateTambourineGems();
  if (mPhrase.Length() > 0) PollKaraoke(ms);
  ShowScoreDebug("current: %i\n", static_cast<int>(mPlayer->PhrasePoints()));
  UpdateSpotlight();
}

void VocalTrack::UpdateScrolling(float ms) {
  if (auto* scroller = mLane->FindPart<RndTransformable>("scroller.trans")) {
    scroller->SetLocalPos({-ScrollX(ms), 0, 0});
  }
  const Window shown{ms - kLingerMs, ms + kLookAheadSpans * mSpanMs};
  InvalidateNoteTubes(shown.startMs);
  InvalidateTimedMeshes(mMarkers, shown.startMs);
  InvalidateTimedMeshes(mMasks, shown.startMs);

  // After a jump or a rebuild, the cursors skip what has passed.
  const int first = CountBefore(Notes(), shown.startMs, &VocalNote::GetEndMs);
  const int end = CountBefore(Notes(), shown.endMs, &VocalNote::ms);
  mCursors.tubeNote = PrepareNoteTubes(std::max(mCursors.tubeNote, first), end);
  ScrollLyrics(std::max(mCursors.lyricNote, first), end);
  ScrollBeats(shown);
  ScrollPhrases(shown);
  ScrollGems(shown);
}

void VocalTrack::PollKaraoke(float ms) {
  if (!IsScrolling()) {
    auto* nowBar = mLane->FindPart<RndTransformable>("now_bar.grp");
    if (nowBar) nowBar->DirtyLocalXfm().v.x = StaticX(ms, mPhrase);
    if (mShowPhonemes) UpdatePhonemeLine(mPlayer->LastFrame().seconds * kMsPerSecond);
  }
  mLane->Pose("adjust.tnm", IsScrolling() ? 1 : 0);
  UpdatePitchGuide(ms);
  mLane->SetPhraseMeter(std::clamp(mPlayer->FramePhraseMeterFrac(), 0.0f, 1.0f));
  if (!TheGamePanel->IsGameOver()) {
    mLane->SetStreak(mPlayer->GetCurrentStreak(), mPlayer->GetIndividualMultiplier(), 1);
  }
}

void VocalTrack::UpdatePressToTalk(bool on) {
  if (std::exchange(mPressToTalkShown, on) == on) return;
  mLane->FirePart(on ? "press_to_talk_on.trig" : "press_to_talk_off.trig");
}

void VocalTrack::UpdateSpotlight() {
  const bool on = mPlayer->InCommonPhrase();
  if (std::exchange(mSpotlightShown, on) == on) return;
  mLane->FirePart(on ? "spotlight_start.trig" : "spotlight_stop.trig");
}

void VocalTrack::ToggleScoreDebug() {
  mShowScoreDebug = !mShowScoreDebug;
  auto* group = mLane ? mLane->FindPart<RndGroup>("debug_score.grp") : nullptr;
  if (group) group->SetShowing(mShowScoreDebug);
}

void VocalTrack::ShowScoreDebug(std::string_view format, int points) {
  auto* text = mShowScoreDebug ? mLane->FindPart<RndText>("debug_score_current.txt") : nullptr;
  if (text) text->SetText(MakeString(format, points));
}

// The volume control

void VocalTrack::PushGameplayOptions(VocalParam param) {
  Track::PushGameplayOptions(param);
  mVocalParam = param;
}

int VocalTrack::IncrementVolume(int step) {
  GameplayOptions* options = Options();
  if (!options) return 0;
  switch (mVocalParam) {
    case kVocalParamMicGain:
      options->SetMicGain(options->GetMicGain() + step);
      if (step != 0) TheProfileMgr->UpdateMicGain(GetPlayerNum());
      return options->GetMicGain();
    case kVocalParamVolume:
      options->SetVocalVolume(options->GetVocalVolume() + step);
      if (step != 0) TheProfileMgr->UpdateVocalVolue(GetPlayerNum());
      return options->GetVocalVolume();
    case kVocalParamCueVolume:
      if (step != 0) TheProfileMgr->SetVocalCueVolume(TheProfileMgr->GetVocalCueVolume() + step);
      return TheProfileMgr->GetVocalCueVolume();
    default:
      return 0;
  }
}
