#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "engine/beatmatch/TrackType.h"
#include "engine/os/input/JoypadData.h"
#include "engine/ui/UIPanel.h"

class Fader;
class Stream;
struct ButtonDownMsg;

/// Measures how late the picture or the sound reaches the player. A loop sounds, or an animation
/// moves, once a cycle; the player plays along, or in hardware mode a guitar's sensor does. Its
/// script sets the properties, starts a test, and stores the result. Times are in milliseconds.
class CalibrationPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("CalibrationPanel")

  /// Added to every hit that a person times by eye, and by ear.
  static constexpr float kAnimPerceptualOffset = 0;
  static constexpr float kLoopPerceptualOffset = -6;

  CalibrationPanel();
  ~CalibrationPanel() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;

  void Enter() override;
  void Exit() override;
  void Poll() override;

  /// Beats fall on its multiples of the cycle.
  float GetAudioTimeMs() const;
  /// The mean of the hits, without the outliers. 0 after a test that was abandoned.
  int GetAverageTestTime() const;
  /// Whether there were enough hits, and close enough together, to trust the result.
  bool GetTestQuality() const;

 private:
  enum TestState : int { kIdle, kStarting, kTesting, kEnding };

  /// The beats before this one are the count-in.
  static constexpr int kFirstCountedBeat = 5;

  /// Smooths the steps of the progress bar. Its poles lie too close to 1 for single precision.
  class ProgressFilter {
   public:
    double Step(double input);

   private:
    std::array<double, 5> mIn{};
    std::array<double, 5> mOut{};
  };

  /// Picks the flashes or the beeps out of a sensor's readings, one a frame.
  class Sensor {
   public:
    bool SeesFlash(float reading);
    bool HearsBeep(float reading);

   private:
    float mPrevious = 0;
    float mAverage = 0;
    float mTrough = 0;
  };

  // The course of a test

  void OnInitializeContent();
  void OnStartTest(int userNum);
  void StartMeasuring();
  void EndTest();
  void StopTest();
  void AbandonTest();
  void RestoreGuitar();

  // Hits

  DataNode OnMsg(const ButtonDownMsg& msg);
  DataNode OnJoypadConnect();
  bool CountsAsHit(const ButtonDownMsg& msg) const;
  void ScanHardwareModeInputs();
  void TriggerCalibration(int pad);
  float Correction() const;
  std::vector<float> KeptValues() const;

  // The beat

  /// Runs from 0 to the cycle's length, with the beat in the middle.
  float PhaseMs() const;
  int NearestBeat() const;
  /// The nearest beat's number, which is 1 as measuring starts.
  int GetTestRep() const { return NearestBeat() - mStartBeat; }
  int PatienceBeats() const;

  void OpenLoop();
  void StartLoop();
  void FadeLoop(float db, float ms);
  void UpdateStream();

  // The scene. Whatever it lacks is skipped.

  void InitializeLabels(ControllerType controller);
  void InitializeVisuals(ControllerType controller);
  void UpdateAnimation();
  void UpdateFlash();
  float BeatFrame() const;
  float HandlePreAndPostTestAnim(float frame);
  void UpdateLabel();
  void UpdateCountdown(int beat);
  void UpdateProgress(bool smooth);
  void SetProgress(float hits);
  void ShowIllustration(bool show);

  void Show(std::string_view name, bool showing);
  void SetFrame(std::string_view name, float frame);
  void Animate(std::string_view name);
  void SetToken(std::string_view label, Symbol token);
  void SetText(std::string_view label, std::string_view text);

  float mCycleMs = 755;
  bool mHardwareMode = false;
  bool mAudioEnable = false;
  bool mVideoEnable = true;
  float mVolumeDb = -6;
  float mAnimCycleFrames = 50;
  int mAnimNumCycles = 1;
  bool mAnimHalfOff = false;
  float mAnimRestingFrame = 0;
  int mNumHits = 32;
  int mBottomOutliers = 3;
  int mTopOutliers = 3;
  int mMaxSlackMs = 100;

  std::unique_ptr<Stream> mLoop;
  std::unique_ptr<Fader> mFader;
  bool mPlayPending = false;

  TestState mTestState = kIdle;
  int mUserNum = JoypadData::kNonUser;
  int mPad = kNoPad;
  bool mIsGuitar = true;
  std::vector<float> mValues;
  std::optional<float> mLastHitMs;
  int mStartBeat = 0;
  int mTimeoutBeat = 0;
  float mEndMs = 0;

  Sensor mSensor;
  float mLastReading = 0;
  bool mSensorModeSet = false;

  float mLastFrame = 0;
  float mCountdownPhaseMs = 0;
  int mFlashPollsLeft = 0;
  ProgressFilter mProgressFilter;
};
