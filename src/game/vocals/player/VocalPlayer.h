#pragma once

#include <memory>
#include <optional>

#include "game/play/player/Player.h"
#include "game/vocals/analysis/VibratoDetector.h"
#include "game/vocals/player/MicFx.h"
#include "game/vocals/player/NoteMatcher.h"
#include "game/vocals/player/NoteWeights.h"
#include "game/vocals/player/PhraseMeter.h"
#include "game/vocals/player/Tambourine.h"
#include "game/vocals/player/VocalRules.h"
#include "game/vocals/player/VocalScorer.h"

class BeatMaster;
class MasterAudio;
class MurvoMic;
class VocalNoteList;
class VocalTrack;
class VocalTrackDir;
struct ButtonDownMsg;
struct ButtonUpMsg;
struct VocalPhrase;

/// The band's singer. Each frame of singing fills the phrase meter, and at the end of a phrase the
/// meter becomes a rating and score. Between phrases the singer plays the tambourine, or shouts to
/// deploy. The band owns it.
///
/// Pitches are note numbers, with 0 for none. A null phrase stands for all that follows the last.
class VocalPlayer : public Player {
 public:
  OBJ_CLASS_NAME("VocalPlayer")

  enum DisplayStyle : int {
    kDisplayPitched,
    kDisplayUnpitched,
    kDisplayTambourine,
    kDisplayFreestyle
  };

  /// What the lane shows of the last frame.
  struct Frame {
    float seconds = 0;  ///< On the clock of the picture.
    float pitch = 0;    ///< In the octave of the chart.
    float energy = 0;
    float voicing = 0;
    float score = 0;
    float targetPitch = 0;
    bool referenceVoiced = false;
    DisplayStyle style = kDisplayPitched;

    /// Speech has no pitch to go by.
    bool IsAudible() const { return energy > 0.2f; }
  };

  struct PitchRange {
    float low = 0;
    float high = 0;
  };

  VocalPlayer(DuviUser* user, BeatMaster* conductor, Duvi* band, int trackNum);
  ~VocalPlayer() override;

  DataNode Handle(DataArray* msg, bool warn) override;

  // Loading and transport
  void SetTrack(int trackNum) override;
  void ConfigureBehavior() override;
  void PostLoad() override;
  bool IsReady() const override { return true; }
  void StartIntro() override;
  void Start() override;
  void Poll(float ms, const SongPos& pos) override;
  void PollTrack() override {}
  void Restart() override;
  void Jump(float ms, bool jumpMatcher) override;
  float GetSongMs() const override;
  void SetPaused(bool paused) override;
  void SetMusicSpeed(float speed) override;
  void HookupTrack() override;
  void UnHookTrack() override;
  void LocalSetEnabledState(EnabledState state, int tick, int userNum) override;

  // Input
  void SetAutoplay(bool autoplay) override;
  bool IsAutoplay() const override { return mAutoplay; }
  void EnableController() override;
  void DisableController() override;
  void UpdateVocalStyle() override;
  bool PressingToTalk() const;

  // The display; null while there is none
  VocalTrack* GetVocalTrack() const { return mTrack; }
  VocalTrackDir* Lane() const;

  // The chart
  const VocalNoteList& NoteList() const { return *mNoteList; }
  const VocalPhrase* CurrentPhrase() const { return mPhrase; }
  const VocalPhrase* GetNextPhraseMarker(const VocalPhrase* phrase) const;
  /// For a null phrase, that of the song.
  static float PhraseEndMs(const VocalPhrase* phrase);
  /// False only for the other singer's share of a duel.
  bool Plays(const VocalPhrase& phrase) const;
  bool Plays(const VocalNote& note) const;
  bool InCommonPhrase() const;
  PitchRange SongPitchRange() const { return mSongRange; }
  /// From the current phrase up to the chart's next range break.
  PitchRange PhrasePitchRange() const { return mPhraseRange; }

  // Score
  const Frame& LastFrame() const { return mFrame; }
  float PhrasePoints() const { return mMeter.Points(); }
  float FramePhraseMeterFrac() const { return IsNet() ? mRemote.meter : mMeter.Fraction(); }
  float GetNotesHitFraction() const override;
  void SetTargetGhostScore(float score) override;
  int GetBaseMaxPoints() const override;
  int GetBaseMaxStreakPoints() const override;
  int GetBaseBonusPoints() const override { return mTambourine.BaseBonus(); }
  bool NeedsToCorrectBasePoints() const override { return true; }

  // Shouting, and the coda
  void EnableFills(float) override {}
  void DisableFills() override {}
  bool FillsEnabled(int) const override { return false; }
  bool InFreestyleSection() const override { return mFreestyle; }
  bool Freestyling() const { return InCoda() || (mFreestyle && IsDeployingDuviEnergy()); }
  /// How loud a shout is, from 0 to 1, and how long.
  void SetScreamThresholds(float level, float seconds);
  /// In ms.
  float DeployScreamTime() const { return mShout.lengthMs; }
  bool AutoplaysCoda() const override { return mAutoplay && !IsNet(); }
  bool NeedsToSetCodaEnd() const override { return true; }
  void SetCodaEndMs(float ms) override { mCodaEndMs = ms; }
  float GetCodaEndMs() const { return mCodaEndMs; }

  // The tambourine
  const Tambourine& GetTambourine() const { return mTambourine; }
  bool InTambourinePhrase() const override { return mTambourine.InSection(); }
  void RecordSolo(int percent) { EditStats().UpdateBestSolo(percent); }

  // Other consoles
  /// Mirrors the singer of another console, or pretends to.
  bool IsRemote() const { return IsNet() || mSpoofed; }

 protected:
  bool ShouldDrainEnergy() const override;
  bool AwaitsTurn() const override;

 private:
  static constexpr int kNoCommonPhrase = -1;
  static constexpr int kUnrated = -1;

  /// What the singer does in a frame.
  struct Voice {
    float pitch = 0;
    float energy = 0;
    float voicing = 1;
  };

  struct Shout {
    float level = 0.8f;
    float lengthMs = 500;
    std::optional<float> startMs;
  };

  struct RemoteState {
    bool singing = false;
    float detune = 0;
    float meter = 0;
  };

  // VocalPlayer.cpp
  MasterAudio& Audio() const;
  int PadNum() const;
  /// May be null.
  Mic* GetMic() const;
  /// Forgets the singing so far, and goes on from that phrase.
  void Rewind(const VocalPhrase* phrase, float ms);
  void ReturnAtNextPhrase();
  void OnGameOver();
  bool CanChat() const;
  void SendCanChat();

  // VocalPlayerFrame.cpp
  float GetCompensatedTime(float ms);
  void UpdateMic(float ms);
  void PollFrame(float ms);
  Voice HearMic(float ms);
  /// For a singer who is not heard here: the chart stands in.
  Voice ImagineVoice(float ms, float heardPitch) const;
  void UpdateFreestyle(float ms);
  void ScoreSinging(float ms, const Voice& voice);
  void GrowCap(NoteMatcher::Notes inPlay);
  void AddScore(float ms, const VocalNote& note, float score);
  void UpdateSmoothScore();
  bool BetweenSpokenNotes(float ms) const;
  void DetectScream(float ms);
  void CancelScream() { mShout.startMs.reset(); }
  void HitCoda();
  void LocalHitCoda();
  void PollEndgameEnergy(float ms);
  void LocalEndgameEnergy(int level);

  // VocalPlayerPhrases.cpp
  const VocalPhrase* FirstPhraseFrom(float ms) const;
  int PhraseCount() const;
  bool InEmptyPhrase() const;
  float CalcPhraseScoreMax(const VocalPhrase& phrase) const;
  void BeginPhrase(const VocalPhrase* phrase);
  void HandlePhraseEnd();
  int RatePhrase();
  void UpdateCrowdMeter(int rating);
  /// Returns whether the phrase was a common one, and completed.
  bool SettleCommonPhrase(int rating);
  void LocalScorePhrase(int rating, bool unison);
  void UpdateMinMaxPitch(const VocalPhrase* start);
  void UpdateSongPitchRange();

  // VocalPlayerScript.cpp
  DataNode HandleRemote(DataArray* msg);
  void OnButtonDown(const ButtonDownMsg& msg);
  void OnButtonUp(const ButtonUpMsg& msg);
  void SendVocalState(float ms);
  void RemoteVocalState(float detune, bool singing, float meter);
  float RemoteVocalVolume() const;

  BeatMaster* mConductor;
  const VocalNoteList* mNoteList;
  Symbol mSong;
  VocalRules mRules;
  float mTuningOffset;  ///< Semitones to add to a sung pitch.
  bool mSmoothUpdate;   ///< The score rises while a phrase is sung, and not at its end.
  ObjPtr<VocalTrack> mTrack{this};

  std::unique_ptr<MurvoMic> mMic;  ///< Null for the singer of another console.
  MicFx mMicFx;
  bool mJukebox = false;
  bool mAutoplay = false;
  bool mTutorialArrow = false;  ///< Shows the arrow between notes.
  bool mButtonsEnabled = false;
  bool mCanChat = false;

  NoteWeights mWeights;
  NoteMatcher mMatcher;
  VocalScorer mScorer;
  VibratoDetector mVibrato;
  PhraseMeter mMeter;
  Frame mFrame;
  float mCompensatedMs = 0;
  float mLastFrameMs = 0;
  int mCapNote = 0;  ///< The first whose weight has yet to raise the meter's cap.

  const VocalPhrase* mPhrase = nullptr;
  int mCommonPhrase = kNoCommonPhrase;
  float mScoringStartMs = 0;  ///< Phrases that start earlier are not rated.
  int mRatingSum = 0;
  float mGhostScoreStep = 0;
  PitchRange mSongRange;
  PitchRange mPhraseRange;

  bool mFreestyle = false;
  bool mHeard = false;  ///< As those who listen know it.
  Shout mShout;
  float mCodaEndMs = 0;
  bool mCodaClosed = false;
  float mEndgameReportMs = 0;

  Tambourine mTambourine;

  bool mSpoofed = false;
  RemoteState mRemote;
  float mNextSendMs = 0;
};
