#pragma once

#include <list>
#include <memory>
#include <vector>

#include "engine/beatmatch/conductor/BeatMasterSink.h"
#include "engine/beatmatch/matcher/BeatMatchSink.h"
#include "engine/obj/Object.h"
#include "engine/synth/FXCore.h"

class BeatMaster;
class Fader;
class PlayerTrackConfigList;
class SongData;
class Stream;
class SubmixCollection;

enum AudioStyle : int {
  kAudioUnmute,  ///< The track plays on, and results mute and restore it.
  kAudioSlip,    ///< Each hit plays the audio from its gem to the next.
};

enum DontPlayReason : int { kDontPlayMiss, kDontPlayPass };

/// The mixer of a song's multitrack audio, "audio" to scripts: it decides which faders act on each
/// channel, and silences the parts that players miss. The BeatMaster owns it. Levels are in dB. A
/// slot of -1 is the whole track, and a track that has no audio takes any call without effect.
class MasterAudio : public BeatMasterSink, public BeatMatchSink, public Vtn::Object {
 public:
  static constexpr int kAllSlots = -1;

  MasterAudio(const DataArray* config, int numPlayers, BeatMaster* master, SongData* songData);
  ~MasterAudio() override;

  // Set-up

  /// Without faders the song plays as it was mixed. Both of these come before Load.
  void AddFaders(bool add) { mAddFaders = add; }
  void SetHeadToHead(bool headToHead);
  /// Without `configs`, every track counts as played.
  void Load(DataArray* songAudio, const PlayerTrackConfigList* configs);
  using Vtn::Object::Load;

  // The stream. Without one, these answer false or 0.

  Stream* GetStream() const { return mStream.get(); }
  bool IsReady();
  bool IsPlaying() const;
  bool IsFinished() const;
  /// Also true when the song's file is missing or its description does not fit.
  bool Fail() const;
  float GetTime() const;
  void Play();
  void SetPaused(bool paused);
  /// Stops, and buffers from the new time. Play again once ready.
  void Jump(float ms);
  void Poll();

  // Levels and effects

  void SetMasterVolume(float db);
  void SetMuteMaster(bool mute);
  void ToggleMuteMaster() { SetMuteMaster(!mMasterMuted); }
  void SetForegroundVolume(float db);
  void SetBackgroundVolume(float db);
  void SetVocalDuckFader(float db);
  void SetVocalCueFader(float db);
  void SetVocalFailFader(float db);
  void SetCrowdFader(float db);
  void SetBaseCrowdFader(float db);
  /// Adds the background's levels by number of captured tracks: 0 dB, and then the array's
  /// elements after its key.
  void SetLevels(const DataArray* levels);
  void SetStereo(bool stereo);
  /// Whether the song's speed wavers, by a thousandth, once a second.
  void SetMuckWithPitch(bool on) { mMuckWithPitch = on; }

  // Tracks

  void FillChannelList(std::list<int>& channels, int track) const;
  void SetRemoteTrack(int track);
  void SetFX(int track, FXCore core, bool on);
  /// The bus for the effects that its player chooses, which a rival on the same part does not
  /// share.
  FXCore GetFXCore(int track) const;
  /// Bends the track, if it is this player's.
  void SetSpeed(int track, int player, float speed);
  /// Puts a bent track back in step.
  void ResetSlipTrack(int track, bool force);
  void MuteTrack(int track);
  void MuteTrack(int track, int slot, DontPlayReason reason, float fadeMs);
  void UnmuteTrack(int track, int slot);
  void MuteAllTracks(DontPlayReason reason = kDontPlayPass, float fadeMs = 0);
  void UnmuteAllTracks();
  void SetNonmutable(int track);
  void FadeOutDrums(int track);
  void RestoreDrums(int track);
  /// In this mode the track sounds for as long as its player keeps swinging.
  void SetButtonMashingMode(int track, bool on);
  bool IsSucceeding(int track, int slot) const;

  void ActivePlayersChanged(float ms, int playerMask) override;
  void HandleSubmix(int track, std::string_view mix) override;

  void SeeGem(int track, float ms, int gem) override;
  void Hit(int track, float ms, int gem, bool hopo, bool tapped) override;
  void Miss(int track, int slot, float ms, int gem) override;
  void Pass(int track, float ms, int gem, bool currentTrack) override;
  void Ignore(int track, float ms, int gem, int player) override;
  void PlayGem(int track, float ms, int gem) override;
  void ReleaseGem(int track, float ms, int gem, float remainingMs) override;
  void FillSwing(int track, int fillHits, int slot, int tick, bool onGem,
                 bool fillComplete) override;
  void ChangeTrack(int player, int oldTrack, int newTrack) override;
  void Capturing(int track, bool on) override;

  DataNode Handle(DataArray* msg, bool warn) override;

 private:
  class ChannelData;
  class TrackData;
  struct Faders;
  struct Description;
  struct Role;

  /// In dB, to be added: the configuration's attenuations are negated.
  struct Settings {
    float multiplayerScale = 1;
    float multiplayer = 0;
    float multiplayerCommon = 0;
    float background = 0;
    float unplayed = 0;
    float cue = 0;
    float remote = 0;
    float mute = 0;
    float pass = 0;
    AudioStyle defaultStyle = kAudioUnmute;
  };

  static Settings ReadSettings(const DataArray* config, int numPlayers);
  void SetupChannels(const Description& song);
  void SetupTrack(const Description& song, int index, const PlayerTrackConfigList* configs);
  Role RoleOf(Symbol instrument, const PlayerTrackConfigList* configs) const;
  void SetupTrackChannel(int channel, const Role& role);
  void SetupUnplayedChannel(int channel);
  void CopyTrack(int source, int slot);
  DataArrayPtr DuplicateChannels(const TrackData& source);
  void AttachFaders(int channel, std::initializer_list<Fader*> faders);

  int NumTracks() const { return static_cast<int>(mTracks.size()); }
  /// Null for a number that is no track.
  TrackData* FindTrack(int track) const;
  template <class F>
  void ForEachChannel(int track, F visit);
  int GemSlot(int track, int gem) const;
  void SetTrackFader(int track, int slot, Symbol fader, float db, float fadeMs);
  void FailSlot(int track, int slot, float ms, DontPlayReason reason);
  void UpdateFocusVolumes();
  void PollPitchJiggle();

  SongData* mSongData;
  int mNumPlayers;
  Settings mSettings;
  std::unique_ptr<Faders> mFaders;
  std::unique_ptr<SubmixCollection> mSubmixes;
  std::unique_ptr<Stream> mStream;
  std::vector<std::unique_ptr<ChannelData>> mChannels;
  std::vector<std::unique_ptr<TrackData>> mTracks;
  std::vector<float> mLevels;
  int mFocusTrack = -1;
  float mMasterVolume = 0;
  bool mMasterMuted = false;
  bool mAddFaders = true;
  bool mHeadToHead = false;
  bool mReady = false;
  bool mFailed = false;
  bool mMuckWithPitch = true;
  bool mJiggleUp = false;
  int mJigglePolls = 0;
};
