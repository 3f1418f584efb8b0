#include "engine/beatmatch/conductor/MasterAudioData.h"

#include <cmath>

#include "engine/beatmatch/BeatMatchUtil.h"
#include "engine/math/Scalar.h"
#include "engine/obj/ObjectDir.h"
#include "engine/synth/stream/Stream.h"
#include "engine/system/Debug.h"

MasterAudio::Faders::Faders() {
  const std::pair<Fader&, const char*> names[]{
      {master, "MasterFader"},
      {foreground, "ForegroundFader"},
      {multiplayer, "MultiplayerFader"},
      {common, "CommonFader"},
      {background, "BackgroundFader"},
      {backgroundAtten, "BackgroundAttenFader"},
      {remote, "RemoteFader"},
      {practice, "PracticeFader"},
      {vocalDuck, "VocalDuckFader"},
      {vocalCue, "VocalCueFader"},
      {crowd, "CrowdFader"},
      {baseCrowd, "BaseCrowdFader"},
  };
  for (const auto& [fader, name] : names) fader.SetName(name, ObjectDir::sMainDir);
  crowd.SetVal(kSilentDb);
}

const LocalFaders& LocalFaders::Names() {
  static const LocalFaders kNames;
  return kNames;
}

MasterAudio::ChannelData::ChannelData(Stream& stream, int channel, float db, float pan, FXCore core)
    : mStream(stream),
      mChannel(channel),
      mBaseFader(stream.ChannelFaders(channel).AddLocal("base")),
      mInitialPan(pan),
      mCore(core) {
  mBaseFader->SetVal(db);
  SetPan(pan);
  mStream.SetFXCore(channel, core);
}

std::unique_ptr<MasterAudio::ChannelData> MasterAudio::ChannelData::Copy(int channel) const {
  return std::make_unique<ChannelData>(mStream, channel, mBaseFader->GetVal(), mInitialPan, mCore);
}

void MasterAudio::ChannelData::SetPan(float pan) {
  mPan = pan;
  mStream.SetPan(mChannel, pan);
}

void MasterAudio::ChannelData::SetStereo(bool stereo) {
  mStream.SetPan(mChannel, stereo ? mPan : 0);
}

void MasterAudio::ChannelData::SetFX(FXCore core, bool on) {
  if (core == mCore) mStream.SetFX(mChannel, on);
}

void MasterAudio::ChannelData::MoveFX(FXCore core) {
  if (mCore != kFXCore1) return;
  mCore = core;
  mStream.SetFXCore(mChannel, core);
}

void MasterAudio::ChannelData::SetPlayable(bool playable) {
  if (!playable) {
    mSlipTrack.reset();
  } else if (!mSlipTrack) {
    mSlipTrack.emplace(&mStream, mChannel);
  }
}

void MasterAudio::ChannelData::SetSlipTrackSpeed(float speed) {
  constexpr float kUsableSlip = 0.9f;
  if (!mSlipTrack) return;
  if (std::abs(mSlipTrack->GetCurrentOffset()) > kUsableSlip * mSlipTrack->MaxSlip()) speed = 1;
  if (speed == mSlipSpeed) return;
  mSlipTrack->SetSpeed(speed);
  mSlipSpeed = speed;
  mSpeedChanged = true;
}

void MasterAudio::ChannelData::Reset(bool force) {
  if (!mSlipTrack || !(force || mSpeedChanged)) return;
  mSlipTrack->SetOffset(0);
  SetSlipTrackSpeed(1);
  mSpeedChanged = false;
}

void MasterAudio::ChannelData::PlayChunk(float startMs, float endMs) {
  if (mSlipTrack) mSlipTrack->PlayChunk(startMs, endMs);
}

void MasterAudio::ChannelData::ForceOn() {
  if (mSlipTrack) mSlipTrack->ForceOn();
}

void MasterAudio::ChannelData::Poll() {
  if (mSlipTrack) mSlipTrack->Poll();
}

MasterAudio::TrackData::TrackData(const SubmixCollection& submixes, DataArray* entry,
                                  int channelSet, AudioStyle style, bool drumStyle)
    : mSubmixes(&submixes),
      mEntry(entry),
      mChannelSet(channelSet),
      mStyle(style),
      mDrumStyle(drumStyle) {
  const DataNode& channels = entry->Node(channelSet);
  mMapping = NewSlotChannelMapping(submixes, channels, !drumStyle);
  mMultiSlot = channels.LiteralArray() && channels.LiteralArray()->Size() > 2;
  Reset();
}

bool MasterAudio::TrackData::Playable() const { return mEntry && mEntry->Sym(0) != "vocals"; }

std::span<const int> MasterAudio::TrackData::Channels(int slot) const {
  return mMapping ? mMapping->Channels(slot) : std::span<const int>();
}

uint32_t MasterAudio::TrackData::InactiveChannels(float nowMs, bool unmuting) const {
  constexpr float kActiveMs = 5000;
  if (!mMultiSlot || !mMapping) return 0;
  uint32_t active = 0;
  uint32_t inactive = 0;
  bool allSucceeding = true;
  for (int slot = 0; slot < mMapping->GetNumSlots(); ++slot) {
    if (slot < kMaxSlots && nowMs - mSlots[slot].changeMs < kActiveMs) {
      active |= mMapping->ChannelBitfield(slot);
      allSucceeding &= mSlots[slot].succeeding;
    } else {
      inactive |= mMapping->ChannelBitfield(slot);
    }
  }
  return unmuting == allSucceeding ? inactive & ~active : 0;
}

void MasterAudio::TrackData::SetMapping(std::string_view mix) {
  if (!mSubmixes) return;
  const std::string_view name = mix.substr(0, mix.find(' '));
  const Submix* submix = mSubmixes->Find(name);
  const std::optional<ChannelList> channels = SelectChannels(mix.substr(name.size()));
  std::unique_ptr<SlotChannelMapping> mapping;
  if (submix && channels) mapping = submix->MapOnto(*channels);
  if (!submix) return Warn("There is no submix \"%s\"", name);
  if (!mapping) return Warn("The submix \"%s\" does not fit its track's channels", mix);
  mMapping = std::move(mapping);
  mMultiSlot = true;
}

std::optional<ChannelList> MasterAudio::TrackData::SelectChannels(std::string_view elements) const {
  ChannelList channels;
  while (!elements.empty()) {
    if (elements.starts_with(' ')) {
      elements.remove_prefix(1);
      continue;
    }
    // Anything but a number reads as 0, where the instrument's name is.
    const int element = ConsumeNumber(elements);
    if (element >= mEntry->Size() || mEntry->Type(element) != kDataInt) return std::nullopt;
    channels.push_back(mEntry->Int(element));
  }
  return channels.empty() ? OwnChannels() : channels;
}

std::unique_ptr<MasterAudio::TrackData> MasterAudio::TrackData::CreateSecondaryTrack() const {
  return std::make_unique<TrackData>(*mSubmixes, mEntry, mChannelSet + 1, mStyle, mDrumStyle);
}

std::unique_ptr<MasterAudio::TrackData> MasterAudio::TrackData::CreateCopy(
    DataArray* channels) const {
  return std::make_unique<TrackData>(*mSubmixes, DataArray::Of({Symbol(), channels}), 1, mStyle,
                                     mDrumStyle);
}

void MasterAudio::TrackData::SetSucceeding(bool succeeding, int slot, float ms) {
  if (!mMultiSlot) {
    mSucceeding = succeeding;
  } else if (slot == kAllSlots) {
    mSlots.fill({succeeding, ms});
  } else {
    mSlots[slot] = {succeeding, ms};
  }
}

bool MasterAudio::TrackData::GetSucceeding(int slot) const {
  if (!mMultiSlot) return mSucceeding;
  if (slot == kAllSlots) return std::ranges::all_of(mSlots, &SlotState::succeeding);
  return mSlots[slot].succeeding;
}

void MasterAudio::TrackData::Reset() {
  constexpr float kLongAgoMs = -10000;
  mSucceeding = true;
  mSlots.fill({true, kLongAgoMs});
  inDrumFill = false;
  lastFillGem = -1;
}
