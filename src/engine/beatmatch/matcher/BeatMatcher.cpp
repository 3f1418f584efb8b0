#include "engine/beatmatch/matcher/BeatMatcher.h"

#include <climits>
#include <cmath>

#include "engine/beatmatch/conductor/BeatMaster.h"
#include "engine/beatmatch/conductor/MasterAudio.h"
#include "engine/beatmatch/matcher/BeatMatchController.h"
#include "engine/beatmatch/matcher/MercurySwitchFilter.h"
#include "engine/beatmatch/matcher/PhraseCatcher.h"
#include "engine/beatmatch/matcher/Playback.h"
#include "engine/beatmatch/matcher/TrackWatcher.h"
#include "engine/math/Scalar.h"

namespace {

constexpr int kFillsOff = INT_MAX;

}  // namespace

struct BeatMatcher::Track {
  BeatmatchTrackType type;
  TrackWatcher watcher;
  std::unique_ptr<PhraseCatcher> catcher;
};

BeatMatcher::BeatMatcher(int player, int slot, Symbol controllerType, SongData* songData,
                         DataArray* songAudio, DataArray* config, BeatMaster* master)
    : mPlayer(player),
      mSlot(slot),
      mControllerType(controllerType),
      mSongData(songData),
      mConfig(config),
      mAudio(master->GetAudio()),
      mDrumPlayer(songAudio) {
  mSongData->SetBeatMatcher(this);
  if (DataArrayPtr filter; config->FindData("mercury_switch_filter", filter, false)) {
    mTiltFilter = NewMercurySwitchFilter(filter);
  }
  TheBeatMatchPlayback->SetPlayerSink(player, this);
}

BeatMatcher::~BeatMatcher() { TheBeatMatchPlayback->RemoveSink(this); }

// Tracks

void BeatMatcher::AddTrack(int track, Symbol, Symbol instrument, bool drumStyle) {
  TrackWatcher watcher(
      {track, drumStyle, mPlayer, mSlot, mSongData, this, mConfig->FindArray("watcher")},
      mControllerType);
  watcher->AddSink(mSink);
  watcher->AddSink(mAudio);
  watcher->SetIsCurrentTrack(track == mCurTrack);
  watcher->SetSyncOffset(mSyncOffset);
  watcher->SetCheating(mAutoplay);
  mTracks.push_back({InstrumentToTrackType(instrument), std::move(watcher)});
}

void BeatMatcher::PostLoad() {
  if (!UsesPhrases()) return;
  for (int index = 0; index < std::ssize(mTracks); ++index) {
    Track& track = mTracks[index];
    track.catcher = std::make_unique<PhraseCatcher>(
        mConfig->FindArray("phrases"), index,
        BarFinder(*mSongData, index, GetBarFinderRoundTicks()),
        *mSongData->GetGemInfoList(index, mPlayer), track.watcher, *mSink);
    track.watcher->SetCatcher(track.catcher.get());
  }
}

bool BeatMatcher::UsesPhrases() const { return mConfig->FindArray("phrases", false); }

int BeatMatcher::GetBarFinderRoundTicks() const { return mConfig->FindOr("bar_round_ticks", 80); }

TrackWatcherImpl* BeatMatcher::CurrentWatcher() const {
  return mTracks.empty() ? nullptr : mTracks[mCurTrack].watcher.Impl();
}

bool BeatMatcher::IsTrackOfType(int track, BeatmatchTrackType type) const {
  return track >= 0 && track < std::ssize(mTracks) && mTracks[track].type == type;
}

void BeatMatcher::ChangeTrack(int direction) {
  if (!mAutoplay) SetTrack(mSink->GetNewTrack(mCurTrack, direction));
}

void BeatMatcher::SetTrack(int track) {
  if (track < 0 || track >= std::ssize(mTracks)) return;
  const int old = std::exchange(mCurTrack, track);
  mTracks[old].watcher->SetIsCurrentTrack(false);
  mTracks[track].watcher->SetIsCurrentTrack(true);
  HandOverFrets();
  mSink->ChangeTrack(mPlayer, old, track);
  mAudio->ChangeTrack(mPlayer, old, track);
  TheBeatMatchOutput->Record(mPlayer, mNow, "TRACK\t%d", track);
}

void BeatMatcher::HandOverFrets() {
  if (TrackWatcherImpl* watcher = CurrentWatcher(); watcher && mController) {
    watcher->SetFretsHeld(mController->GetFretButtons());
  }
}

// The clock

bool BeatMatcher::IsReady() {
  if (mWaitingForAudio && (mAudio->Fail() || mAudio->IsReady())) mWaitingForAudio = false;
  return !mWaitingForAudio;
}

void BeatMatcher::Start() {
  for (Track& track : mTracks) {
    if (track.catcher) track.catcher->Start();
  }
  TheBeatMatchOutput->Record(mPlayer, mNow, "TRACK\t%d", mCurTrack);
}

void BeatMatcher::SetNow(float ms) {
  mNow = ms;
  mSongPos = mSongData->CalcSongPos(ms);
  mTick = TruncateToInt(mSongPos.totalTick);
}

void BeatMatcher::Poll(float ms) {
  SetNow(ms);
  if (mController) mController->Poll();
  CheckMercurySwitch(ms);
  for (Track& track : mTracks) track.watcher->Poll(ms);
}

void BeatMatcher::Jump(float ms) {
  if (ms == mNow) return;
  SetNow(ms);
  mSwings = {};
  ResetGemStates(ms);
  if (mTiltFilter) mTiltFilter->Reset();
  mWaitingForAudio = true;
}

void BeatMatcher::ResetGemStates(float ms) {
  for (Track& track : mTracks) {
    track.watcher->Jump(ms);
    if (track.catcher) track.catcher->Jump();
  }
}

// Settings

void BeatMatcher::SetSyncOffset(float ms) {
  mSyncOffset = ms;
  for (Track& track : mTracks) track.watcher->SetSyncOffset(ms);
}

void BeatMatcher::Enable(bool on) {
  for (Track& track : mTracks) track.watcher->Enable(on);
  EnableController(on);
  if (!on) mAudio->MuteTrack(mCurTrack);
}

void BeatMatcher::SetControllerType(Symbol type) {
  if (std::exchange(mControllerType, type) == type) return;
  for (Track& track : mTracks) track.watcher.ReplaceImpl(type);
  HandOverFrets();
}

void BeatMatcher::EnableController(bool on) {
  if (mController) mController->Disable(!on);
}

bool BeatMatcher::UsingAlternateButtons() const { return mController && mController->IsShifted(); }

void BeatMatcher::SetAutoplay(bool on) {
  mAutoplay = on;
  for (Track& track : mTracks) track.watcher->SetCheating(on);
  HandOverFrets();
}

void BeatMatcher::AutoplayCoda(bool on) {
  for (Track& track : mTracks) track.watcher->SetAutoplayCoda(on);
}

void BeatMatcher::SetAutoplayError(int ms) {
  for (Track& track : mTracks) track.watcher->SetAutoplayError(ms);
}

// Input

bool BeatMatcher::Swing(int slot, bool strum, bool down, bool shifted) {
  constexpr float kStrumDebounceMs = 52;
  TrackWatcherImpl* watcher = CurrentWatcher();
  if (mAutoplay || !watcher) return false;
  const int velocityBucket = GetVelocityBucket(slot);
  bool bounce = IsPadBounce(velocityBucket);
  if (strum) {
    if (mNow - mSwings.acceptedMs <= kStrumDebounceMs) return false;
    bounce |= IsStrumBounce(down);
    mSwings.strummedDown = down;
  }

  mSink->Swing(mCurTrack, slot, mNow, down, shifted);
  TheBeatMatchOutput->Record(mPlayer, mNow, "SWING\t%d %d", slot, int{strum});
  if (!watcher->Swing(slot, strum, bounce)) {
    TheBeatMatchOutput->Record(mPlayer, mNow, "NOSWING\t%d %d", slot, int{strum});
    return false;
  }
  mSwings.acceptedMs = mNow;
  if (velocityBucket != 0) mSwings.velocityBucket = velocityBucket;
  return true;
}

// The softest hit just after a harder one is the kit shaking.
bool BeatMatcher::IsPadBounce(int velocityBucket) const {
  constexpr float kShakeMs = 25;
  return velocityBucket == 1 && mSwings.velocityBucket > 1 && mNow - mSwings.acceptedMs <= kShakeMs;
}

bool BeatMatcher::IsStrumBounce(bool down) const {
  constexpr float kAfterStrumMs = 150;
  constexpr float kAfterReleaseMs = 50;
  return down == mSwings.strummedDown && mNow - mSwings.acceptedMs <= kAfterStrumMs &&
         mNow - mSwings.releaseMs <= kAfterReleaseMs;
}

void BeatMatcher::NonStrumSwing(int slot, bool down) {
  if (mAutoplay) return;
  if (TrackWatcherImpl* watcher = CurrentWatcher()) watcher->NonStrumSwing(slot, down);
  TheBeatMatchOutput->Record(mPlayer, mNow, "HOPO\t%d %d", slot, int{down});
}

void BeatMatcher::FretButtonDown(int slot) {
  if (mAutoplay) return;
  mSink->FretButtonDown(slot, mNow);
  TheBeatMatchOutput->Record(mPlayer, mNow, "DOWN\t%d", slot);
  if (TrackWatcherImpl* watcher = CurrentWatcher()) watcher->FretButtonDown(slot);
}

void BeatMatcher::FretButtonUp(int slot) {
  if (mAutoplay) return;
  mSink->FretButtonUp(slot, mNow);
  TheBeatMatchOutput->Record(mPlayer, mNow, "UP\t%d", slot);
  if (TrackWatcherImpl* watcher = CurrentWatcher()) watcher->FretButtonUp(slot);
}

void BeatMatcher::MercurySwitch(float value) {
  if (mAutoplay) return;
  if (value != mLastTilt) TheBeatMatchOutput->Record(mPlayer, mNow, "FLIP\t%4.2f", value);
  mLastTilt = value;
}

void BeatMatcher::ForceMercurySwitch(bool on) {
  if (mAutoplay) return;
  mTiltForced = on;
  UpdateMercurySwitch(on);
  TheBeatMatchOutput->Record(mPlayer, mNow, "FFLIP\t%d", int{on});
}

void BeatMatcher::CheckMercurySwitch(float ms) {
  if (!mTiltFilter) return;
  const bool on = mTiltFilter->Poll(ms, mLastTilt) || mTiltForced;
  if (on != mTiltOn) UpdateMercurySwitch(on);
}

void BeatMatcher::UpdateMercurySwitch(bool on) {
  mTiltOn = on;
  mSink->MercurySwitch(on, mNow);
}

// Fills, solos and the coda

void BeatMatcher::SetFillsEnabled(bool on) { SetFillsEnabled(on ? mTick : kFillsOff); }

void BeatMatcher::SetFillsEnabled(int tick) {
  mFillsFromTick = 0;
  FillExtent next;
  const bool underWay = tick != kFillsOff && !mTracks.empty() && InFill(tick, true);
  const bool wait = underWay && mSongData->GetFillInfo(mCurTrack)->NextFillExtents(tick, next);
  mFillsFromTick = wait ? next.start : tick;
}

bool BeatMatcher::FillsEnabled(int tick) const {
  return mForceFill || (!mNoFills && tick >= mFillsFromTick);
}

bool BeatMatcher::InFill(int tick, bool includeEnd) const {
  if (mForceFill) return true;
  return !mTracks.empty() && !IsTrackOfType(mCurTrack, kBeatmatchVocals) && FillsEnabled(tick) &&
         mSongData->GetFillInfo(mCurTrack)->FillAt(tick, includeEnd);
}

bool BeatMatcher::InSolo(int tick) const {
  return !mTracks.empty() && mSongData->GetPhraseList(mCurTrack, kSoloPhrase)->IsTickInPhrase(tick);
}

bool BeatMatcher::InCoda(int tick) const {
  return mCodaStartTick != kNoCoda && tick >= mCodaStartTick;
}

bool BeatMatcher::InCodaFreestyle(int tick, bool includeEnd) const {
  return !mTracks.empty() && InCoda(tick) &&
         mSongData->GetFillInfo(mCurTrack)->FillAt(tick, includeEnd);
}

// The controller and the sound, for the watchers

float BeatMatcher::GetWhammyBar() const {
  return mWhammyEnabled && mController ? mController->GetWhammyBar() : 0;
}

int BeatMatcher::GetVelocityBucket(int slot) const {
  return mController ? mController->GetVelocityBucket(slot) : 0;
}

int BeatMatcher::GetVirtualSlot(int slot) const {
  return mController ? mController->GetVirtualSlot(slot) : slot;
}

void BeatMatcher::SetPitchBend(int track, float semitones, bool external) {
  constexpr float kSemitone = 1.0594631f;
  if (IsTrackOfType(track, kBeatmatchDrum) || external != mDrivePitchBendExternally) return;
  mAudio->SetSpeed(track, mPlayer, std::pow(kSemitone, semitones));
}

void BeatMatcher::ResetPitchBend(int track) {
  if (track == mCurTrack && !IsTrackOfType(track, kBeatmatchDrum)) {
    mAudio->ResetSlipTrack(track, false);
  }
}

void BeatMatcher::SetButtonMashingMode(bool on) {
  if (IsTrackOfType(mCurTrack, kBeatmatchGuitar)) mAudio->SetButtonMashingMode(mCurTrack, on);
}

void BeatMatcher::PlayDrum(int slot, bool fill, float db) {
  if (!fill || mFillAudio) mDrumPlayer.Play(slot, db);
}
