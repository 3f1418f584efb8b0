#pragma once

// The mixer's own records, shared by its source files.

#include <array>
#include <optional>

#include "engine/beatmatch/conductor/MasterAudio.h"
#include "engine/beatmatch/conductor/SlotChannelMapping.h"
#include "engine/synth/Fader.h"
#include "engine/synth/stream/SlipTrack.h"

/// The faders that many channels share. All but vocalFail have names in the main directory.
struct MasterAudio::Faders {
  Faders();

  Fader master;
  Fader foreground;
  Fader multiplayer;
  Fader common;
  Fader background;
  Fader backgroundAtten;
  Fader remote;
  Fader practice;
  Fader vocalDuck;
  Fader vocalCue;
  Fader vocalFail;
  Fader crowd;
  Fader baseCrowd;
};

/// The names of the faders that each channel of a played track has to itself.
struct LocalFaders {
  static const LocalFaders& Names();

  Symbol focus = "focus";
  Symbol mute = "mute";
  Symbol remote = "remote";
  Symbol drumFill = "drum_fill";
};

/// One channel of the stream.
class MasterAudio::ChannelData {
 public:
  ChannelData(Stream& stream, int channel, float db, float pan, FXCore core);

  /// For another channel, with this one's level and its first pan.
  std::unique_ptr<ChannelData> Copy(int channel) const;

  void AddLevel(float db) { mBaseFader->SetVal(mBaseFader->GetVal() + db); }
  float GetPan() const { return mPan; }
  void SetPan(float pan);
  void SetStereo(bool stereo);
  void SetFX(FXCore core, bool on);
  /// Moves a channel that feeds the players' effects to another bus.
  void MoveFX(FXCore core);

  /// A playable channel can be bent out of step with the rest.
  void SetPlayable(bool playable);
  void SetSlipTrackSpeed(float speed);
  void Reset(bool force);
  void PlayChunk(float startMs, float endMs);
  void ForceOn();
  void Poll();

 private:
  Stream& mStream;
  int mChannel;
  Fader* mBaseFader;
  float mInitialPan;
  float mPan = 0;
  FXCore mCore;
  std::optional<SlipTrack> mSlipTrack;
  float mSlipSpeed = 1;
  bool mSpeedChanged = false;
};

/// One chart track: its channels, and how its player is doing.
class MasterAudio::TrackData {
 public:
  /// A track without audio.
  TrackData() { Reset(); }
  /// `entry` is (instrument channels ...), whose element `channelSet` is this track's.
  TrackData(const SubmixCollection& submixes, DataArray* entry, int channelSet, AudioStyle style,
            bool drumStyle);

  AudioStyle Style() const { return mStyle; }
  bool Playable() const;
  /// False when the channel set names a submix that does not fit it.
  bool HasMapping() const { return mMapping != nullptr; }
  ChannelList OwnChannels() const { return ChannelsIn(mEntry->Node(mChannelSet)); }
  std::span<const int> Channels(int slot) const;
  /// The channels that no recent gem has claimed follow the others: up when all of those succeed,
  /// and down when one fails. Bit n is channel n.
  uint32_t InactiveChannels(float nowMs, bool unmuting) const;
  /// Switches to a submix, by its name and optionally the elements of the entry that it is to use.
  void SetMapping(std::string_view mix);

  // For a second player of the same part
  bool HasMoreChannelsAvailable() const { return mEntry && mChannelSet + 1 < mEntry->Size(); }
  std::unique_ptr<TrackData> CreateSecondaryTrack() const;
  std::unique_ptr<TrackData> CreateCopy(DataArray* channels) const;

  void SetSucceeding(bool succeeding, int slot, float ms);
  bool GetSucceeding(int slot) const;
  void Reset();

  int player = -1;
  int copyTrack = -1;
  int lastHitGem = -1;
  int lastFillGem =
      -1;  ///< The last to come in a drum fill, which may be over by the time it passes.
  float lastMashMs = 0;
  bool captured = false;
  bool nonmutable = false;
  bool buttonMashing = false;
  bool inDrumFill = false;
  FXCore fxCore = kFXCore1;

 private:
  static constexpr int kMaxSlots = 8;

  struct SlotState {
    bool succeeding = true;
    float changeMs = 0;
  };

  std::optional<ChannelList> SelectChannels(std::string_view elements) const;

  const SubmixCollection* mSubmixes = nullptr;
  DataArrayPtr mEntry;
  int mChannelSet = 1;
  AudioStyle mStyle = kAudioUnmute;
  bool mDrumStyle = false;
  std::unique_ptr<SlotChannelMapping> mMapping;
  bool mMultiSlot = false;
  bool mSucceeding = true;  ///< Unless it is multi-slot.
  std::array<SlotState, kMaxSlots> mSlots;
};
