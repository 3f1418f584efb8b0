#pragma once

#include <array>
#include <memory>
#include <optional>

#include "engine/obj/Object.h"
#include "game/play/scoring/CrowdRating.h"

class Fader;
class SampleInst;
class SynthSample;

/// The sound of the audience: a loop for each level of excitement, a reaction when that changes,
/// and claps at the peak. Its type is the venue's. The game panel owns it and sends it all that
/// happens; scripts know it as "crowd_audio".
class CrowdAudio : public Vtn::Object {
 public:
  OBJ_CLASS_NAME("CrowdAudio")
  CrowdAudio();
  ~CrowdAudio() override;

  void Poll();
  void SetPaused(bool paused);
  /// Of both loops. Call it when the player's crowd volume option changes.
  void UpdateVolume();

  /// The venue's scene, where the reactions are.
  ObjectDir* DataDir() override;
  DataNode Handle(DataArray* msg, bool warn) override;

 private:
  /// (level volume stem)
  DataArray* LevelRow(int level) const;
  void LoadLoops();
  void SetEnabled(bool enabled);
  void SetMasterVolume(float db);
  void SetExcitement(int level);
  void ScheduleLoop();
  void PlayLoop();
  void MaybeClap(float ms);
  void TurnOff();
  void OnIntro();
  void OnMusicStart();
  void OnWin();
  void OnLose();
  void OnOutro();

  bool mEnabled = false;
  bool mWaitingForMusic = true;
  bool mGameOver = false;
  bool mWantOutroDuck = false;
  int mExcitement = kExcitementPoor;

  // In dB.
  float mMasterVolume = 0;
  float mConfigVolume = 0;
  std::unique_ptr<Fader> mFader;

  std::array<std::unique_ptr<SynthSample>, kNumExcitements> mLoops;
  std::unique_ptr<SampleInst> mLoopInst;
  std::unique_ptr<SampleInst> mOldInst;  ///< Plays on beneath the new loop.
  std::optional<float> mLoopStart;       ///< Song seconds at which the level's loop begins.

  bool mClapping = true;
  int mLastClapBeat = 0;
  float mClapEarlyMs = 0;
};
