#include "engine/beatmatch/conductor/MasterAudio.h"

#include "engine/beatmatch/chart/SongData.h"
#include "engine/beatmatch/conductor/MasterAudioData.h"
#include "engine/math/Scalar.h"
#include "engine/obj/MessageTable.h"
#include "engine/synth/stream/Stream.h"

namespace {

constexpr float kMuteFadeMs = 50;
/// How long a part rings on after a swing in the coda, and how long it then takes to die.
constexpr float kMashRingMs = 500;

}  // namespace

template <class F>
void MasterAudio::ForEachChannel(int track, F visit) {
  if (const TrackData* data = FindTrack(track)) {
    for (const int channel : data->Channels(kAllSlots)) visit(*mChannels[channel]);
  }
}

MasterAudio::TrackData* MasterAudio::FindTrack(int track) const {
  return track >= 0 && track < NumTracks() ? mTracks[track].get() : nullptr;
}

DataNode MasterAudio::Handle(DataArray* msg, bool warn) {
  static const MessageTable<MasterAudio> kMessages{
      {"set_vocal_cue_fader", &MasterAudio::SetVocalCueFader},
      {"set_crowd_fader", &MasterAudio::SetCrowdFader},
      {"set_base_crowd_fader", &MasterAudio::SetBaseCrowdFader},
      {"toggle_mute_master", &MasterAudio::ToggleMuteMaster},
      {"set_mute_master", &MasterAudio::SetMuteMaster},
  };
  return kMessages.Dispatch<>(*this, msg, warn);
}

// The stream

bool MasterAudio::IsReady() {
  mReady = mStream && mStream->IsReady();
  return mReady;
}

bool MasterAudio::IsPlaying() const { return mStream && mStream->IsPlaying(); }
bool MasterAudio::IsFinished() const { return mStream && mStream->IsFinished(); }
bool MasterAudio::Fail() const { return mFailed || (mStream && mStream->Fail()); }
float MasterAudio::GetTime() const { return mStream ? mStream->GetTime() : 0; }

void MasterAudio::Play() {
  if (!mStream) return;
  mStream->Play();
  for (const auto& channel : mChannels) channel->ForceOn();
}

void MasterAudio::SetPaused(bool paused) {
  if (!mStream) return;
  if (paused) {
    mStream->Stop();
  } else if (!mStream->IsPlaying()) {
    mStream->Play();
  }
}

void MasterAudio::Jump(float ms) {
  if (!mStream) return;
  mStream->Stop();
  mReady = false;
  mStream->Resync(ms);
  UnmuteAllTracks();
  for (int track = 0; track < NumTracks(); ++track) {
    mTracks[track]->Reset();
    ResetSlipTrack(track, true);
  }
}

void MasterAudio::Poll() {
  if (mMuckWithPitch && IsPlaying()) PollPitchJiggle();
  if (!mReady) return;
  for (const auto& channel : mChannels) channel->Poll();
  for (int track = 0; track < NumTracks(); ++track) {
    const TrackData& data = *mTracks[track];
    if (data.buttonMashing && GetTime() - data.lastMashMs > kMashRingMs) {
      SetTrackFader(track, kAllSlots, LocalFaders::Names().mute, kSilentDb, kMashRingMs);
    }
  }
}

void MasterAudio::PollPitchJiggle() {
  constexpr int kPollsBetween = 60;
  constexpr float kFast = 1.001f;
  constexpr float kSlow = 0.999001f;
  // Any speed outside these was chosen for practice.
  constexpr float kFastest = 1.002001f;
  constexpr float kSlowest = 0.998003f;
  if (mJigglePolls++ < kPollsBetween) return;
  mJigglePolls = 0;
  const bool up = std::exchange(mJiggleUp, !mJiggleUp);
  const float speed = mStream->GetSpeed();
  if (speed > kSlowest && speed < kFastest) mStream->SetSpeed(up ? kFast : kSlow);
}

// Levels

void MasterAudio::SetMasterVolume(float db) {
  mMasterVolume = db;
  SetMuteMaster(mMasterMuted);
}

void MasterAudio::SetMuteMaster(bool mute) {
  mMasterMuted = mute;
  mFaders->master.SetVal(mute ? kSilentDb : mMasterVolume);
}

void MasterAudio::SetForegroundVolume(float db) { mFaders->foreground.SetVal(db); }
void MasterAudio::SetBackgroundVolume(float db) { mFaders->background.SetVal(db); }
void MasterAudio::SetVocalCueFader(float db) { mFaders->vocalCue.SetVal(db); }
void MasterAudio::SetVocalFailFader(float db) { mFaders->vocalFail.SetVal(db); }
void MasterAudio::SetBaseCrowdFader(float db) { mFaders->baseCrowd.SetVal(db); }

void MasterAudio::SetVocalDuckFader(float db) {
  constexpr float kFadeMs = 250;
  mFaders->vocalDuck.DoFade(db, kFadeMs);
}

void MasterAudio::SetCrowdFader(float db) {
  constexpr float kFadeMs = 4000;
  mFaders->crowd.DoFade(db, kFadeMs);
}

void MasterAudio::SetHeadToHead(bool headToHead) {
  mHeadToHead = headToHead;
  mFaders->multiplayer.SetVal(headToHead ? mSettings.multiplayer : 0);
}

void MasterAudio::SetLevels(const DataArray* levels) {
  mLevels.push_back(0);
  if (!levels) return;
  for (const DataNode& level : levels->Nodes(1)) mLevels.push_back(level.Float(levels));
}

void MasterAudio::SetStereo(bool stereo) {
  for (const auto& channel : mChannels) channel->SetStereo(stereo);
}

void MasterAudio::ActivePlayersChanged(float, int playerMask) {
  constexpr int kBothPlayers = 0b11;
  if (!mHeadToHead) return;
  const bool common = playerMask == 0 || playerMask == kBothPlayers;
  mFaders->common.SetVal(common ? mSettings.multiplayerCommon : 0);
}

// Tracks

void MasterAudio::FillChannelList(std::list<int>& channels, int track) const {
  if (const TrackData* data = FindTrack(track)) {
    std::ranges::copy(data->Channels(kAllSlots), std::back_inserter(channels));
  }
}

void MasterAudio::SetRemoteTrack(int track) {
  if (!mAddFaders) return;
  mFaders->remote.SetVal(mSettings.remote);
  SetTrackFader(track, kAllSlots, LocalFaders::Names().remote, mSettings.remote, 0);
}

void MasterAudio::SetFX(int track, FXCore core, bool on) {
  ForEachChannel(track, [&](ChannelData& channel) { channel.SetFX(core, on); });
}

FXCore MasterAudio::GetFXCore(int track) const {
  const TrackData* data = FindTrack(track);
  return data ? data->fxCore : kFXCore1;
}

void MasterAudio::SetSpeed(int track, int player, float speed) {
  const TrackData* data = FindTrack(track);
  if (!mReady || !data || data->player != player) return;
  ForEachChannel(track, [speed](ChannelData& channel) { channel.SetSlipTrackSpeed(speed); });
}

void MasterAudio::ResetSlipTrack(int track, bool force) {
  if (IsPlaying()) ForEachChannel(track, [force](ChannelData& channel) { channel.Reset(force); });
}

void MasterAudio::MuteTrack(int track) { MuteTrack(track, kAllSlots, kDontPlayPass, kMuteFadeMs); }

void MasterAudio::MuteTrack(int track, int slot, DontPlayReason reason, float fadeMs) {
  const TrackData* data = FindTrack(track);
  if (!data || data->nonmutable) return;
  float db = reason == kDontPlayMiss ? mSettings.mute : mSettings.pass;
  if (data->player == -1) db = mSettings.unplayed;
  SetTrackFader(track, slot, LocalFaders::Names().mute, db, fadeMs);
}

void MasterAudio::UnmuteTrack(int track, int slot) {
  SetTrackFader(track, slot, LocalFaders::Names().mute, 0, 0);
}

void MasterAudio::MuteAllTracks(DontPlayReason reason, float fadeMs) {
  for (int track = 0; track < NumTracks(); ++track) {
    mTracks[track]->SetSucceeding(false, kAllSlots, GetTime());
    MuteTrack(track, kAllSlots, reason, fadeMs);
  }
}

void MasterAudio::UnmuteAllTracks() {
  for (int track = 0; track < NumTracks(); ++track) UnmuteTrack(track, kAllSlots);
}

void MasterAudio::SetNonmutable(int track) {
  if (TrackData* data = FindTrack(track)) data->nonmutable = true;
  UnmuteTrack(track, kAllSlots);
}

void MasterAudio::FadeOutDrums(int track) {
  constexpr float kFadeMs = 1000;
  if (TrackData* data = FindTrack(track)) data->inDrumFill = true;
  SetTrackFader(track, kAllSlots, LocalFaders::Names().drumFill, kSilentDb, kFadeMs);
}

void MasterAudio::RestoreDrums(int track) {
  constexpr float kFadeMs = 125;
  if (TrackData* data = FindTrack(track)) data->inDrumFill = false;
  SetTrackFader(track, kAllSlots, LocalFaders::Names().drumFill, 0, kFadeMs);
}

void MasterAudio::SetButtonMashingMode(int track, bool on) {
  TrackData* data = FindTrack(track);
  if (!data) return;
  data->buttonMashing = on;
  data->lastMashMs = GetTime();
}

bool MasterAudio::IsSucceeding(int track, int slot) const {
  const TrackData* data = FindTrack(track);
  return !data || data->GetSucceeding(slot);
}

void MasterAudio::HandleSubmix(int track, std::string_view mix) {
  TrackData* data = FindTrack(track);
  if (!data) return;
  data->SetMapping(mix);
  if (TrackData* copy = FindTrack(data->copyTrack)) copy->SetMapping(mix);
}

void MasterAudio::SetTrackFader(int track, int slot, Symbol name, float db, float fadeMs) {
  const TrackData* data = FindTrack(track);
  if (!mAddFaders || !data) return;
  const auto apply = [&](int channel) {
    Fader* fader = mStream->ChannelFaders(channel).FindLocal(name);
    if (fader) fadeMs > 0 ? fader->DoFade(db, fadeMs) : fader->SetVal(db);
  };
  std::ranges::for_each(data->Channels(slot), apply);
  if (slot == kAllSlots || name != LocalFaders::Names().mute) return;
  for (uint32_t rest = data->InactiveChannels(GetTime(), db == 0); rest; rest &= rest - 1) {
    apply(std::countr_zero(rest));
  }
}

// Results

int MasterAudio::GemSlot(int track, int gem) const {
  return gem == -1 ? kAllSlots : mSongData->GetGemList(track)->GetGem(gem).LowestSlot();
}

void MasterAudio::FailSlot(int track, int slot, float ms, DontPlayReason reason) {
  TrackData* data = FindTrack(track);
  if (!data) return;
  data->SetSucceeding(false, slot, ms);
  if (data->Style() == kAudioUnmute) MuteTrack(track, slot, reason, kMuteFadeMs);
}

void MasterAudio::SeeGem(int track, float, int gem) {
  TrackData* data = FindTrack(track);
  if (!data) return;
  if (data->inDrumFill) data->lastFillGem = gem;
  if (data->Style() != kAudioUnmute || data->buttonMashing) return;
  const int slot = GemSlot(track, gem);
  if (data->GetSucceeding(slot)) {
    UnmuteTrack(track, slot);
  } else {
    MuteTrack(track, slot, kDontPlayPass, kMuteFadeMs);
  }
}

void MasterAudio::Hit(int track, float ms, int gem, bool, bool) {
  TrackData* data = FindTrack(track);
  if (!data) return;
  const int slot = GemSlot(track, gem);
  data->SetSucceeding(true, slot, ms);
  data->lastHitGem = gem;
  UnmuteTrack(track, slot);
  if (data->Style() != kAudioSlip) return;
  const GameGemList& gems = *mSongData->GetGemList(track);
  ForEachChannel(track, [&](ChannelData& channel) {
    channel.PlayChunk(gems.TimeAt(gem), gems.TimeAtNext(gem));
  });
}

void MasterAudio::Miss(int track, int, float ms, int gem) {
  FailSlot(track, GemSlot(track, gem), ms, kDontPlayMiss);
}

void MasterAudio::Pass(int track, float ms, int gem, bool currentTrack) {
  const TrackData* data = FindTrack(track);
  if (!currentTrack || !data || data->buttonMashing || data->inDrumFill) return;
  FailSlot(track, GemSlot(track, gem), ms, kDontPlayPass);
}

void MasterAudio::Ignore(int track, float ms, int gem, int player) {
  const TrackData* data = FindTrack(track);
  if (data && data->player == player && gem > data->lastFillGem) Pass(track, ms, gem, true);
}

void MasterAudio::PlayGem(int track, float ms, int gem) { Hit(track, ms, gem, false, false); }

void MasterAudio::ReleaseGem(int track, float ms, int gem, float remainingMs) {
  const TrackData* data = FindTrack(track);
  if (!data || gem != data->lastHitGem || remainingMs <= 0) return;
  if (mSongData->GetGemList(track)->GetGem(gem).ignoreDuration) return;
  const int slot = GemSlot(track, gem);
  MuteTrack(track, slot, kDontPlayPass, kMuteFadeMs);
  FailSlot(track, slot, ms, kDontPlayMiss);
}

void MasterAudio::FillSwing(int track, int, int, int, bool onGem, bool) {
  constexpr float kAttackMs = 10;
  TrackData* data = FindTrack(track);
  if (!data || !data->buttonMashing) return;
  if (onGem) data->lastMashMs = GetTime();
  SetTrackFader(track, kAllSlots, LocalFaders::Names().mute, onGem ? 0 : kSilentDb,
                onGem ? kAttackMs : kMashRingMs);
}

void MasterAudio::ChangeTrack(int player, int oldTrack, int newTrack) {
  if (TrackData* old = FindTrack(oldTrack); old && old->player == player) old->player = -1;
  if (TrackData* data = FindTrack(newTrack)) data->player = player;
  mFocusTrack = newTrack;
  UpdateFocusVolumes();
}

void MasterAudio::Capturing(int track, bool on) {
  TrackData* data = FindTrack(track);
  if (!data) return;
  data->captured = on;
  UpdateFocusVolumes();
  if (!on) data->Reset();
}

void MasterAudio::UpdateFocusVolumes() {
  size_t captured = 0;
  for (int track = 0; track < NumTracks(); ++track) {
    captured += mTracks[track]->captured && track != mFocusTrack;
  }
  const float level = mLevels.empty() ? 0 : mLevels[std::min(captured, mLevels.size() - 1)];
  for (int track = 0; track < NumTracks(); ++track) {
    const TrackData& data = *mTracks[track];
    // A singer has no matcher to claim the track, and is known by its being nonmutable.
    const bool played = data.player != -1 || data.nonmutable;
    const float unplayedDb = data.captured ? level : kSilentDb;
    SetTrackFader(track, kAllSlots, LocalFaders::Names().focus, played ? 0 : unplayedDb, 0);
  }
  mFaders->backgroundAtten.SetVal(level);
}
