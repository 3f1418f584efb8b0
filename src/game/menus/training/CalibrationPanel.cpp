#include "game/menus/training/CalibrationPanel.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "engine/math/Scalar.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/input/Joypad.h"
#include "engine/os/input/JoypadMsgs.h"
#include "engine/os/input/LumiqMode.h"
#include "engine/rnd/Rnd.h"
#include "engine/synth/Fader.h"
#include "engine/synth/Synth.h"
#include "engine/synth/stream/Stream.h"
#include "engine/system/Debug.h"
#include "engine/system/data/DataContext.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/users/DuviUser.h"
#include "game/menus/shell/InputMgr.h"

namespace {

constexpr float kStopFadeMs = 200;
constexpr float kEndFadeMs = 1000;
constexpr float kEndingCycles = 1.1f;
constexpr float kLoopBufferSeconds = 2;
constexpr float kDebounceMs = 210;

ControllerType ControllerOf(const DuviUser* user) {
  return user ? user->ConnectedControllerType() : kControllerNone;
}

}  // namespace

CalibrationPanel::CalibrationPanel() = default;

CalibrationPanel::~CalibrationPanel() { RestoreGuitar(); }

DataNode CalibrationPanel::Handle(DataArray* msg, bool warn) {
  using Self = CalibrationPanel;
  static const MessageTable<Self> kMessages{
      {"initialize_content", &Self::OnInitializeContent},
      {"start_test", &Self::OnStartTest},
      {"is_processing_input", [](Self& self) { return self.mTestState != kIdle; }},
      {"get_test_quality", &Self::GetTestQuality},
      {"get_test_result", &Self::GetAverageTestTime},
      {ButtonDownMsg::kType, &Self::OnMsg},
      {JoypadConnectionMsg::kType, &Self::OnJoypadConnect},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

bool CalibrationPanel::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  using Self = CalibrationPanel;
  static const PropertyTable<Self> kProperties{
      {"cycle_time_ms", &Self::mCycleMs},
      {"hardware_mode", &Self::mHardwareMode},
      {"audio_enable", &Self::mAudioEnable},
      {"audio_vol_db", &Self::mVolumeDb},
      {"anim_cycle_frames", &Self::mAnimCycleFrames},
      {"anim_num_cycles", &Self::mAnimNumCycles},
      {"video_enable", &Self::mVideoEnable},
      {"anim_half_off", &Self::mAnimHalfOff},
      {"anim_resting_frame", &Self::mAnimRestingFrame},
      {"num_hits", &Self::mNumHits},
      {"bottom_outliers", &Self::mBottomOutliers},
      {"top_outliers", &Self::mTopOutliers},
      {"max_slack", &Self::mMaxSlackMs},
  };
  return kProperties.Sync<UIPanel>(*this, value, path, index, op);
}

void CalibrationPanel::Enter() {
  TheRnd->SetGSTiming(true);
  UIPanel::Enter();
}

void CalibrationPanel::Exit() {
  if (mTestState != kIdle) AbandonTest();
  mLoop.reset();
  mFader.reset();
  TheRnd->SetGSTiming(false);
  RestoreGuitar();
  UIPanel::Exit();
}

void CalibrationPanel::Poll() {
  if (mTestState == kEnding && GetAudioTimeMs() - mEndMs > kEndingCycles * mCycleMs) StopTest();
  UpdateAnimation();
  UpdateLabel();
  UpdateStream();
  if (mTestState == kTesting && GetTestRep() >= mTimeoutBeat) AbandonTest();
  if (mTestState == kTesting && mHardwareMode) ScanHardwareModeInputs();
  UIPanel::Poll();
}

// The course of a test

void CalibrationPanel::OnInitializeContent() {
  const ControllerType controller = ControllerOf(TheInputMgr->GetUser());
  mIsGuitar = controller == kControllerGuitar;
  mTestState = kIdle;
  mProgressFilter = {};
  SetProgress(0);
  InitializeLabels(controller);
  OpenLoop();
  InitializeVisuals(controller);
}

void CalibrationPanel::OnStartTest(int userNum) {
  if (const int hits = DataVariable("cal_num_hits").Int()) mNumHits = hits;
  if (const int outliers = DataVariable("cal_num_outliers").Int()) {
    mBottomOutliers = mTopOutliers = outliers;
  }

  RestoreGuitar();
  mUserNum = userNum;
  mPad = JoypadGetUsersPadNum(userNum);
  mSensor = {};
  if (mHardwareMode) {
    JoypadSetLumiqMode(mPad, mVideoEnable ? kLumiqLightSensor : kLumiqAudioSensor);
    mSensorModeSet = true;
  }

  StartLoop();
  mLastHitMs.reset();
  mValues.clear();
  mTestState = kStarting;
  mTimeoutBeat = PatienceBeats();
  mLastFrame = 0;
  mCountdownPhaseMs = mCycleMs / 2;
  if (mVideoEnable) Animate("visuals_anim.grp");
  if (mAudioEnable) Animate("audio_anim.grp");
}

void CalibrationPanel::StartMeasuring() {
  if (mAudioEnable) FadeLoop(0, mCycleMs / 2);
  mTestState = kTesting;
  mStartBeat = NearestBeat() - 1;
}

void CalibrationPanel::EndTest() {
  mTestState = kEnding;
  FadeLoop(kSilentDb, kEndFadeMs);
  mEndMs = GetAudioTimeMs();
}

void CalibrationPanel::StopTest() {
  mTestState = kIdle;
  mPlayPending = false;
  FadeLoop(kSilentDb, kStopFadeMs);
}

// However many hits it had, it must not pass for a good test.
void CalibrationPanel::AbandonTest() {
  mValues.clear();
  StopTest();
}

void CalibrationPanel::RestoreGuitar() {
  if (std::exchange(mSensorModeSet, false)) JoypadSetLumiqMode(mPad, kLumiqNormal);
}

// Hits

DataNode CalibrationPanel::OnMsg(const ButtonDownMsg& msg) {
  if (mTestState == kIdle) return DataNode::Unhandled();
  if (msg.Action() == kActionCancel) {
    AbandonTest();
  } else if (CountsAsHit(msg)) {
    TriggerCalibration(JoypadGetUsersPadNum(msg.UserNum()));
  }
  return 0;
}

DataNode CalibrationPanel::OnJoypadConnect() {
  mPad = JoypadGetUsersPadNum(mUserNum);
  return DataNode::Unhandled();
}

bool CalibrationPanel::CountsAsHit(const ButtonDownMsg& msg) const {
  if (mHardwareMode || mTestState != kTesting || GetTestRep() < kFirstCountedBeat) return false;
  if (mIsGuitar && msg.Button() == kPadGreen) return false;
  return msg.Button() == kPadUp || msg.Button() == kPadDown || msg.Action() == kActionConfirm;
}

void CalibrationPanel::ScanHardwareModeInputs() {
  constexpr float kTracedChange = 1.0f / 64;
  const JoypadData* pad = JoypadGetPadData(mPad);
  if (!pad) return;
  const float reading = -pad->GetAxis(kAxisLX);
  const float change = reading - std::exchange(mLastReading, reading);
  if (std::abs(change) > kTracedChange && DataVariable("trace_sensors").Bool()) {
    Log("Sensor at %.1f ms: %.3f\n", GetAudioTimeMs(), reading);
  }
  if (mVideoEnable ? mSensor.SeesFlash(reading) : mSensor.HearsBeep(reading)) {
    TriggerCalibration(mPad);
  }
}

// A flash is a dip below the room's light, deep enough beside those that came before.
bool CalibrationPanel::Sensor::SeesFlash(float reading) {
  constexpr float kAverageRate = 0.05f;
  constexpr float kTroughDecay = 0.985f;
  constexpr float kTroughRate = 0.1f;
  constexpr float kThreshold = 0.35f;
  const float dip = reading - mAverage;
  mAverage += kAverageRate * dip;
  mTrough = dip >= mTrough ? mTrough * kTroughDecay : mTrough + kTroughRate * dip;
  return std::exchange(mPrevious, dip) >= 0 && dip < kThreshold * mTrough;
}

bool CalibrationPanel::Sensor::HearsBeep(float reading) {
  constexpr float kBandLow = 0.49f;
  constexpr float kBandHigh = 0.71f;
  const auto inBand = [](float level) { return level > kBandLow && level < kBandHigh; };
  return !inBand(std::exchange(mPrevious, reading)) && inBand(reading);
}

void CalibrationPanel::TriggerCalibration(int pad) {
  const float now = GetAudioTimeMs();
  if (mLastHitMs && now >= *mLastHitMs && now - *mLastHitMs < kDebounceMs) return;
  mLastHitMs = now;

  const float error = PhaseMs() - mCycleMs / 2;
  const float neutral = mVideoEnable ? TheProfileMgr->GetExcessVideoLagNeutral(pad)
                                     : TheProfileMgr->GetExcessAudioLagNeutral(pad);
  mValues.push_back(error + Correction() - neutral);
  mTimeoutBeat = GetTestRep() + PatienceBeats();
  if (std::ssize(mValues) >= mNumHits) EndTest();
}

float CalibrationPanel::Correction() const {
  constexpr float kFrameMs = 16.666667f;
  constexpr float kLightSensorMs = 20;
  constexpr float kAudioSensorMs = 24;
  constexpr float kDrumStrokeMs = 42;
  constexpr float kDrumByEyeMs = -16;
  constexpr float kDrumByEarMs = 14;

  if (mHardwareMode) return -kFrameMs - (mVideoEnable ? kLightSensorMs : kAudioSensorMs);
  const float perceptual = mVideoEnable ? kAnimPerceptualOffset : kLoopPerceptualOffset;
  if (ControllerOf(TheDuviUserMgr->GetDuviUser(mUserNum)) != kControllerDrum) return perceptual;
  return perceptual + (mVideoEnable ? kDrumByEyeMs : kDrumByEarMs) - kDrumStrokeMs;
}

std::vector<float> CalibrationPanel::KeptValues() const {
  const int bottom = std::max(mBottomOutliers, 0);
  const int top = std::max(mTopOutliers, 0);
  if (std::ssize(mValues) - top <= bottom) return {};
  std::vector<float> sorted = mValues;
  std::ranges::sort(sorted);
  return {sorted.begin() + bottom, sorted.end() - top};
}

int CalibrationPanel::GetAverageTestTime() const {
  const std::vector<float> kept = KeptValues();
  if (kept.empty()) return 0;
  const float mean = std::accumulate(kept.begin(), kept.end(), 0.0f) / kept.size();
  return static_cast<int>(std::floor(mean + 0.5f));
}

bool CalibrationPanel::GetTestQuality() const {
  if (std::ssize(mValues) < mNumHits - mTopOutliers - mBottomOutliers) return false;
  const std::vector<float> kept = KeptValues();
  return !kept.empty() && kept.back() - kept.front() < mMaxSlackMs;
}

// The beat

float CalibrationPanel::GetAudioTimeMs() const {
  if (!mLoop) return 0;
  const bool both = mVideoEnable && mAudioEnable;
  return mLoop->GetTime() + (both ? TheProfileMgr->GetSongToTaskMgrMsRaw() : 0);
}

float CalibrationPanel::PhaseMs() const {
  return std::fmod(GetAudioTimeMs() + mCycleMs / 2, mCycleMs);
}

int CalibrationPanel::NearestBeat() const {
  return static_cast<int>((GetAudioTimeMs() + mCycleMs / 2) / mCycleMs);
}

int CalibrationPanel::PatienceBeats() const {
  constexpr int kForPlayer = 10;
  constexpr int kForSensor = 40;
  return mHardwareMode ? kForSensor : kForPlayer;
}

// The loop is the clock of every test; in a video test it stays silent.
void CalibrationPanel::OpenLoop() {
  mLoop.reset();
  mFader = std::make_unique<Fader>();
  mFader->SetVal(kSilentDb);
  mLoop = TheSynth->NewStream(mHardwareMode ? "sfx/streams/sync_beep" : "sfx/streams/sync_clap",
                              mCycleMs / 2, kLoopBufferSeconds);
  if (!mLoop) return;
  mLoop->SetJump(mCycleMs, 0);
  mLoop->SetVolume(mVolumeDb);
  mLoop->Faders().Add(mFader.get());
}

void CalibrationPanel::StartLoop() {
  if (!mLoop) return;
  mLoop->SetVolume(mVolumeDb);
  if (mLoop->IsPlaying() || mLoop->IsPaused()) {
    mLoop->Stop();
    mLoop->Resync(mCycleMs / 2);
  }
  mPlayPending = !mLoop->IsReady();
  if (!mPlayPending) mLoop->Play();
}

void CalibrationPanel::FadeLoop(float db, float ms) {
  if (mFader) mFader->DoFade(db, ms);
}

void CalibrationPanel::UpdateStream() {
  if (!mLoop) return;
  if (mTestState == kIdle) {
    if (mLoop->IsPlaying()) mLoop->Stop();
  } else if (mPlayPending && mLoop->IsReady()) {
    mPlayPending = false;
    mLoop->Play();
  }
}
