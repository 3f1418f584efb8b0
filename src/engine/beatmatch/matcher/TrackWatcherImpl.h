#pragma once

#include <optional>
#include <vector>

#include "engine/beatmatch/chart/GameGemInfo.h"
#include "engine/beatmatch/chart/GameGemList.h"
#include "engine/beatmatch/matcher/BeatMatchSink.h"
#include "engine/beatmatch/matcher/TrackWatcherParent.h"

class FillInfo;
class PhraseCatcher;

inline constexpr int kNoGem = -1;

/// What a watcher is made from.
struct TrackWatcherSetup {
  int track = 0;
  bool drumStyle = false;
  int player = 0;  ///< The user number.
  int slot = 0;    ///< The place in the band.
  SongData* songData = nullptr;
  TrackWatcherParent* parent = nullptr;
  const DataArray* config = nullptr;  ///< "beatmatcher" "watcher"
};

/// All that a watcher hands on to its replacement when the controller changes.
struct TrackWatcherState {
  std::vector<BeatMatchSink*> sinks;
  PhraseCatcher* catcher = nullptr;
  bool isCurrentTrack = false;
  bool enabled = true;
  float enabledMs = 0;  ///< Of the chart, since when.
  float syncOffset = 0;

  int lastHitGem = kNoGem;
  bool lastWasHit = false;
  int lastPassed = kNoGem;  ///< All gems up to this one are over with.
  int lastSeen = kNoGem;
  int captureEnd = kNoGem;  ///< Gems before this one have been captured.

  int sustainedGem = kNoGem;
  float sustainStart = 0;
  bool bendArmed = false;           ///< The bar has been near rest since the sustain began.
  std::optional<float> whammyRest;  ///< Its highest reading in that time.

  bool cheating = false;
  bool autoplayCoda = true;
  int autoplayErrorRange = 0;  ///< In milliseconds, as is the error.
  int autoplayError = 0;
  int nextAutoplayGem = 0;
};

/// The rules of judging that all instruments share: the timing window, passed gems, sustains and
/// bends, fills and the coda, autoplay. Subclasses decide what a swing means. Times are on the
/// player's clock, which is behind the chart's by the sync offset.
class TrackWatcherImpl {
 public:
  explicit TrackWatcherImpl(const TrackWatcherSetup& setup);
  virtual ~TrackWatcherImpl() = default;

  const TrackWatcherState& SaveState() const { return mState; }
  void LoadState(const TrackWatcherState& state) { mState = state; }

  void AddSink(BeatMatchSink* sink) { mState.sinks.push_back(sink); }
  void SetCatcher(PhraseCatcher* catcher) { mState.catcher = catcher; }
  void SetIsCurrentTrack(bool current) { mState.isCurrentTrack = current; }
  /// Gems whose time has gone by then are not missed.
  void Enable(bool on);
  void SetSyncOffset(float ms) { mState.syncOffset = ms; }
  void SetCheating(bool on) { mState.cheating = on; }
  void SetAutoplayCoda(bool on) { mState.autoplayCoda = on; }
  void SetAutoplayError(int ms) { mState.autoplayErrorRange = ms; }

  void Poll(float ms);
  void Jump(float ms);
  /// Counts the phrase's gems as played.
  void AutoCapture(const PhraseInfo& phrase, bool automatic);
  void SetAutoCaptureExtent(int endGem);

  /// False when the swing is dropped without a report, as a `bounce` is that would be a miss.
  bool Swing(int slot, bool strum, bool bounce) {
    return !mGems.Empty() && JudgeSwing(slot, strum, bounce);
  }
  virtual void NonStrumSwing(int /*slot*/, bool /*down*/) {}
  virtual void FretButtonDown(int /*slot*/) {}
  virtual void FretButtonUp(int /*slot*/) {}
  virtual void SetFretsHeld(int /*mask*/) {}

 protected:
  /// Only called on a track that has gems.
  virtual bool JudgeSwing(int slot, bool strum, bool bounce) = 0;
  /// How long after its time the gem is passed.
  virtual float Slop(int /*gem*/) const { return mSlop - mState.syncOffset; }
  virtual bool GemCanBePassed(int /*gem*/) const { return true; }
  /// The next gem that could be mistaken for this one. A `limited` search does not look far.
  virtual int NextGemAfter(int gem, bool limited) const;

  virtual void FillSwing(int /*tick*/, int /*slot*/, int /*gem*/, bool /*fillComplete*/) {}
  virtual void CodaSwing(int tick, int slot);
  virtual void RegisterFill(int /*endTick*/) {}
  /// A swing in what is left of a fill that has been finished.
  virtual void SwingAfterFill(int /*slot*/) {}
  virtual void ResetFill() {}

  virtual void PollHook(float /*ms*/) {}
  virtual void JumpHook(float /*ms*/) {}
  virtual void AutoCaptureHook() {}
  virtual void HitGemHook(float /*ms*/, int /*gem*/, bool /*hopo*/) {}

  const TrackWatcherState& State() const { return mState; }
  int Track() const { return mSetup.track; }
  TrackWatcherParent& Parent() const { return *mSetup.parent; }
  const SongData& Song() const { return *mSetup.songData; }
  const FillInfo& Fills() const;
  const GameGemList& Gems() const { return mGems; }
  const GameGem& Gem(int gem) const { return mGems.GetGem(gem); }

  float BaseSlop() const { return mSlop; }
  float ChartTime(float ms) const { return ms + mState.syncOffset; }
  int TickAt(float ms) const;
  bool InSlopWindow(float gemTime, float ms) const;
  bool Playable(int gem) const { return Gem(gem).PlayableBy(mSetup.slot); }
  bool IsPlayed(int gem) const { return mGemStates.IsPlayed(gem); }
  bool IsOpen(int gem) const { return Playable(gem) && !IsPlayed(gem); }
  bool IsCaptured(int gem) const { return gem < mState.captureEnd; }
  /// The closest gem, or the one after it if that one is not open.
  int ClosestUnplayedGem(float ms) const;

  // A swing that matched, or did not. In a fill or the coda neither is what it seems.
  void OnHit(float ms, int slot, int gem, bool hopo, bool tapped);
  void OnMiss(float ms, int slot, int gem);
  /// Reports the miss unless it is a `bounce`, and returns whether it did.
  bool MissUnlessBounce(float ms, int slot, int gem, bool bounce);
  void HitGem(float ms, int gem, bool hopo, bool tapped);

  /// Null outside a sustain.
  const GameGem* SustainedGem() const;
  /// Lets go of the sustain, if there is one.
  void KillSustain();

  template <class... Params, class... Args>
  void Send(void (BeatMatchSink::*report)(Params...), const Args&... args) const {
    for (BeatMatchSink* sink : mState.sinks) (sink->*report)(args...);
  }

 private:
  void CheckForAutoplay(float ms, int tick);
  void CheckForPasses(float ms);
  bool IsPastDue(int gem, float ms) const;
  void OnPass(float ms, int gem);
  void CheckForGemsSeen(float ms);
  void CheckForPitchBend(float ms);
  void CheckForCodaLanes(int tick);
  /// The last tick of the fill whose end is within the window of `ms`.
  std::optional<int> FillCompletion(float ms, int tick) const;
  void FinishFill(int endTick);
  void EndSustainedNote();
  void DrawAutoplayError();
  void SetGemsPlayed(int first, int end, bool played);
  void SendMiss(float ms, int slot, int gem);
  void SendIgnore(float ms, int gem) const;
  void SendWhammy(float bend) const;
  template <class... Args>
  void Record(float ms, std::string_view command, const Args&... args) const;

  TrackWatcherSetup mSetup;
  const GameGemList& mGems;
  GameGemInfoList& mGemStates;
  TrackWatcherState mState;
  int mFinishedFillEnd = -1;  ///< Up to this tick nothing counts.
  bool mInCodaLanes = false;
  float mLastCodaSwingTime = 0;

  float mSlop = 100;  ///< Half the width of the timing window, in milliseconds.
  float mAutoplayAccuracy = 1;
  int mPitchBendRange = 1;  ///< In semitones.
  int mMsToFullPitchBend = 1000;
  bool mCanSwitchTracks = false;
};
