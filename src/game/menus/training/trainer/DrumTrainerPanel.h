#pragma once

#include <optional>
#include <vector>

#include "engine/ui/UIPanel.h"
#include "game/menus/training/trainer/BeatLibrary.h"
#include "game/menus/training/trainer/TabStrip.h"

class GemPlayer;
class GemTrack;
class GemTrackDir;

/// Runs one drum pattern down the track without end, at any tempo. The song is a library: its
/// second gem track holds the patterns, and the first is a pool of gems that the panel rewrites, a
/// few repetitions ahead of the drummer. Its type scores each "beat_pattern_complete", and makes
/// the sounds. A `beat` is the index of a pattern, and one outside the library does nothing.
class DrumTrainerPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("DrumTrainerPanel")

  DrumTrainerPanel();
  ~DrumTrainerPanel() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  void Enter() override;
  void Exit() override;
  void Poll() override;
  void Draw() override;

 private:
  /// Null for an index outside the library.
  const BeatData* FindBeat(int beat) const;
  /// All that follows it in this class needs a track, and most of it a current beat.
  bool HasTrack() const;
  GemTrackDir& TrackScene() const;
  const BeatData& CurrentBeat() const { return mBeats[mCurrentBeat]; }
  bool IsLooping() const { return HasTrack() && FindBeat(mCurrentBeat); }
  void FindDrummer();
  /// The drummer may play freely until a beat before the first repetition.
  void UpdateFreestyle();

  // Time
  void SetBPM(int bpm);
  void UpdateTrackSpeed(int beat, int bpm);
  int GetHorizonBeatTick() const;
  int BottomTick() const;
  int FirstFreeBarTick() const;
  int LoopJumpTick() const;
  void PollWrapping(int tick);
  void JumpToStart();

  // The loop
  void StartBeat(int bpm, int beat);
  void SetHasBeats(bool hasBeats);
  void LoopBeat();
  void CopyBeat();
  void RebuildGems();
  void EncounterGem(int gem);
  bool IsRunDealtWith() const;
  void PlayRestOfFill();
  void UpdateScore();

  // What goes with it
  void PollMetronome(int tick);
  void PollBeatMask();
  void AddBeatMask(int tick);
  void PollCrash(int tick);
  void ClearGems();
  void PopulateTabData(int beat, bool fill);

  std::vector<BeatData> mBeats;
  std::optional<TabStrip> mTabs;  ///< While the panel is up.
  ObjPtr<GemPlayer> mPlayer{this};
  ObjPtr<GemTrack> mTrack{this};

  bool mHasBeats = false;
  int mCurrentBeat = -1;
  int mBPM = -1;
  int mPatternStartTick = -1;  ///< Of the first repetition.
  int mCopyTick = -1;          ///< Of the one that the drummer is in.
  int mRunEndTick = -1;        ///< And its end.
  int mLastGemOfRun = -1;

  /// What is added to a pattern's own track speed at the slowest tempo, and at the fastest.
  float mTrackSpeed0 = 0;
  float mTrackSpeed1 = 20;
  bool mMetronome = false;
  int mLastMetronomeBeat = -1;
  bool mRenderBeatMask = false;
  std::optional<int> mPendingMaskTick;
  int mLastMaskTick = -1;  ///< Where the last mask ends.
};
