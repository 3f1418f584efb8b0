#pragma once

#include <memory>
#include <vector>

#include "engine/beatmatch/BeatMatchUtil.h"
#include "engine/beatmatch/matcher/BeatMatchControllerSink.h"
#include "engine/beatmatch/matcher/BeatMatchSink.h"
#include "engine/beatmatch/matcher/DrumPlayer.h"
#include "engine/beatmatch/matcher/TrackWatcherParent.h"
#include "engine/math/SongPos.h"

class BeatMaster;
class MasterAudio;
class MercurySwitchFilter;
class SongData;
class TrackWatcherImpl;

/// Matches one player's input against the chart, and tells its sink and then the mixer how it went.
/// The player owns it, and makes it before the song loads.
class BeatMatcher : public TrackWatcherParent, public BeatMatchControllerSink {
 public:
  static constexpr int kNoCoda = -1;

  /// `player` is the user number and `slot` the place in the band. `config` is "beatmatcher".
  BeatMatcher(int player, int slot, Symbol controllerType, SongData* songData, DataArray* songAudio,
              DataArray* config, BeatMaster* master);
  ~BeatMatcher() override;

  /// Before the song loads.
  void RegisterSink(BeatMatchSink& sink) { mSink = &sink; }
  // The song data calls these two.
  void AddTrack(int track, Symbol name, Symbol instrument, bool drumStyle);
  void PostLoad();

  /// Whether the audio is ready, or has failed.
  bool IsReady();
  void Start();
  void Poll(float ms);
  /// Does nothing when that is the time already.
  void Jump(float ms);
  /// Makes every gem unplayed and watches from `ms` on, without moving the clock.
  void ResetGemStates(float ms);

  int GetCurrentTrack() const { return mCurTrack; }
  const SongPos& GetSongPos() const { return mSongPos; }
  /// Added to the player's clock when a swing is judged.
  void SetSyncOffset(float ms);
  float GetSyncOffset() const { return mSyncOffset; }
  void Enable(bool on);

  BeatMatchController* GetController() const { return mController; }
  void SetControllerType(Symbol type);
  void EnableController(bool on);
  bool UsingAlternateButtons() const;

  void SetAutoplay(bool on);
  bool IsAutoplay() const { return mAutoplay; }
  void AutoplayCoda(bool on);
  void SetAutoplayError(int ms);

  /// From now, or from a tick. A fill that is under way by then does not count.
  void SetFillsEnabled(bool on);
  void SetFillsEnabled(int tick);
  void SetNoFills(bool noFills) { mNoFills = noFills; }
  bool NoFills() const { return mNoFills; }
  /// Makes the whole song a fill.
  void ForceFill(bool on) { mForceFill = on; }
  void EnterCoda() { SetFillsEnabled(true); }
  /// Until this is called, the whole song is coda.
  void SetCodaStartTick(int tick) { mCodaStartTick = tick; }

  /// Lets only callers who pass `external` bend the pitch, which the whammy bar then does not.
  void DrivePitchBendExternally(bool on) { mDrivePitchBendExternally = on; }
  void EnableWhammy(bool on) { mWhammyEnabled = on; }
  bool FillAudio() const { return mFillAudio; }
  void SetFillAudio(bool on) { mFillAudio = on; }
  void OverrideDrumSamples(DataArray* samples) { mDrumPlayer.OverrideDrumSamples(samples); }
  void ResetDrumSamples() { mDrumPlayer.ResetDrumSamples(); }

  /// Whether playing a few bars well captures the next; see PhraseCatcher.
  bool UsesPhrases() const;
  int GetBarFinderRoundTicks() const;

  bool Swing(int slot, bool strum, bool down, bool shifted) override;
  void ReleaseSwing() override { mSwings.releaseMs = mNow; }
  void NonStrumSwing(int slot, bool down) override;
  void MercurySwitch(float value) override;
  void ForceMercurySwitch(bool on) override;
  void ChangeTrack(int direction) override;
  void SetTrack(int track) override;
  void FretButtonDown(int slot) override;
  void FretButtonUp(int slot) override;
  void SetController(BeatMatchController* controller) override { mController = controller; }

  float GetNow() const override { return mNow; }
  int GetTick() const override { return mTick; }
  bool InFillNow() const override { return InFill(mTick, true); }
  bool InFill(int tick, bool includeEnd) const override;
  bool FillsEnabled(int tick) const override;
  bool InSolo(int tick) const override;
  bool InCoda(int tick) const override;
  bool InCodaFreestyle(int tick, bool includeEnd) const override;
  float GetWhammyBar() const override;
  int GetVelocityBucket(int slot) const override;
  int GetVirtualSlot(int slot) const override;
  void SetPitchBend(int track, float semitones, bool external) override;
  void ResetPitchBend(int track) override;
  void SetButtonMashingMode(bool on) override;
  void PlayDrum(int slot, bool fill, float db) override;

 private:
  struct Track;

  /// What tells a bouncing switch from a second swing.
  struct SwingHistory {
    static constexpr float kLongAgo = -10000;

    float acceptedMs = kLongAgo;
    float releaseMs = kLongAgo;
    bool strummedDown = false;
    int velocityBucket = 0;
  };

  /// Null until the chart has loaded.
  TrackWatcherImpl* CurrentWatcher() const;
  /// Tells the current watcher of frets that went down while it was not listening.
  void HandOverFrets();
  bool IsTrackOfType(int track, BeatmatchTrackType type) const;
  void SetNow(float ms);
  void CheckMercurySwitch(float ms);
  void UpdateMercurySwitch(bool on);
  bool IsPadBounce(int velocityBucket) const;
  bool IsStrumBounce(bool down) const;

  int mPlayer;
  int mSlot;
  Symbol mControllerType;
  SongData* mSongData;
  DataArrayPtr mConfig;
  MasterAudio* mAudio;
  BeatMatchSink* mSink = nullptr;
  BeatMatchController* mController = nullptr;
  DrumPlayer mDrumPlayer;
  std::vector<Track> mTracks;
  int mCurTrack = 0;
  bool mWaitingForAudio = true;

  float mNow = 0;
  int mTick = 0;
  SongPos mSongPos;
  float mSyncOffset = 0;
  SwingHistory mSwings;

  std::unique_ptr<MercurySwitchFilter> mTiltFilter;
  float mLastTilt = 0;
  bool mTiltOn = false;
  bool mTiltForced = false;

  int mFillsFromTick = 0;
  int mCodaStartTick = 0;
  bool mForceFill = false;
  bool mNoFills = false;
  bool mFillAudio = true;
  bool mAutoplay = false;
  bool mWhammyEnabled = true;
  bool mDrivePitchBendExternally = false;
};
