// What a calibration test shows: its texts, the moving reference, and its progress.

#include <algorithm>
#include <cmath>

#include "engine/rnd/scene/RndAnimatable.h"
#include "engine/rnd/scene/RndDrawable.h"
#include "engine/ui/widgets/UILabel.h"
#include "game/menus/training/CalibrationPanel.h"

namespace {

/// How the scene presents a kind of controller.
struct ControllerLook {
  const char* button;
  const char* videoInstructions;
  const char* audioInstructions;
  const char* mesh;
};

ControllerLook LookOf(ControllerType controller) {
  switch (controller) {
    case kControllerGuitar:
      return {"G", "cal_video_desc_guitar", "cal_audio_desc_guitar", "strum.mesh"};
    case kControllerDrum:
      return {"1", "cal_video_desc_drum", "cal_audio_desc_drum", "drum_hit.mesh"};
    default:
      return {"A", "cal_video_desc_pad", "cal_audio_desc_pad", "button_press_wii.mesh"};
  }
}

constexpr std::string_view kInputMeshes[] = {
    "strum.mesh",
    "drum_hit.mesh",
    "button_press_ps3.mesh",
    "button_press_ps3_swapped.mesh",
    "button_press_xbox.mesh",
    "button_press_wii.mesh",
};

/// Whether a looping animation met `point` on its way from one frame to the next.
bool Reaches(float from, float to, float point) {
  return from <= to ? from <= point && point <= to : from <= point || point <= to;
}

}  // namespace

void CalibrationPanel::InitializeLabels(ControllerType controller) {
  const ControllerLook look = LookOf(controller);
  SetText("green1.lbl", look.button);
  SetText("green02.lbl", look.button);
  SetToken("cal_video_instructions.lbl",
           mHardwareMode ? "cal_video_desc_lumiq" : look.videoInstructions);
  SetToken("cal_audio_instructions.lbl",
           mHardwareMode ? "cal_audio_desc_lumiq" : look.audioInstructions);
  SetToken("audio_title.lbl", mHardwareMode ? "cal_hw_audio_title" : "cal_audio_title");
  SetToken("video_title.lbl", mHardwareMode ? "cal_hw_video_title" : "cal_video_title");
  ShowIllustration(mHardwareMode);
}

void CalibrationPanel::InitializeVisuals(ControllerType controller) {
  Show("cal_visuals.grp", mVideoEnable);
  Show("cal_audio.grp", mAudioEnable);
  Show("prog_bar.grp", false);
  Show("cal_hardware.grp", false);
  Show("cal_metronome.grp", !mHardwareMode);
  Show("visuals_anim.grp", !mHardwareMode && mVideoEnable);
  Show("audio_anim.grp", !mHardwareMode && mAudioEnable);
  mFlashPollsLeft = 0;
  if (mHardwareMode) return;

  if (mVideoEnable) {
    SetFrame("visuals_anim.grp", 0);
    for (const std::string_view mesh : kInputMeshes) Show(mesh, mesh == LookOf(controller).mesh);
  }
  if (mAudioEnable) SetFrame("audio_anim.grp", 0);
  SetFrame("cal_visuals.grp", mAnimRestingFrame);
}

void CalibrationPanel::UpdateAnimation() {
  if (mTestState == kIdle) {
    if (mHardwareMode) Show("cal_hardware.grp", false);
  } else if (mHardwareMode) {
    if (mTestState == kStarting) StartMeasuring();
    UpdateFlash();
  } else {
    SetFrame("cal_visuals.grp", HandlePreAndPostTestAnim(BeatFrame()));
  }
}

void CalibrationPanel::UpdateFlash() {
  constexpr int kFlashPolls = 9;
  const bool beforeBeat = PhaseMs() < mCycleMs / 2;
  Show("cal_hardware.grp", !beforeBeat && mFlashPollsLeft > 0);
  mFlashPollsLeft = beforeBeat ? kFlashPolls : std::max(mFlashPollsLeft - 1, 0);
}

float CalibrationPanel::BeatFrame() const {
  constexpr float kShaping = 0.275f;
  const float along = PhaseMs() / mCycleMs;
  float cycles = along + kShaping * (along * along - along);
  if (mAnimNumCycles == 2 && GetTestRep() % 2 == 0) cycles += 1;
  if (mAnimHalfOff) cycles += 0.5f;
  return std::fmod(cycles * mAnimCycleFrames, mAnimNumCycles * mAnimCycleFrames);
}

// The animation sets off from its resting frame and stops on it, so that it never jumps.
float CalibrationPanel::HandlePreAndPostTestAnim(float frame) {
  const float previous = std::exchange(mLastFrame, frame);
  if (mTestState == kStarting) {
    const bool due =
        mAnimRestingFrame == 0 ? frame < previous : Reaches(previous, frame, mAnimRestingFrame);
    if (!due) return mAnimRestingFrame;
    StartMeasuring();
  } else if (mTestState == kEnding) {
    for (int cycle = 0; cycle < mAnimNumCycles; ++cycle) {
      const float rest = mAnimRestingFrame + cycle * mAnimCycleFrames;
      if (Reaches(previous, frame, rest)) return mLastFrame = rest;
    }
  }
  return frame;
}

void CalibrationPanel::UpdateLabel() {
  const bool testing = mTestState == kTesting;
  const bool dark = testing && mHardwareMode;
  Show("cal_hardware_darkness.grp", dark);
  Show("cal_video_labels.grp", !dark);
  if (mHardwareMode) ShowIllustration(!testing);

  if (!testing || mHardwareMode) {
    SetText("cal_countdown.lbl", "");
    SetText("cal_reps.lbl", "");
    Show("prog_bar.grp", testing);
    if (testing) UpdateProgress(false);
    return;
  }

  const int beat = static_cast<int>(GetAudioTimeMs() / mCycleMs) - mStartBeat;
  Show("prog_bar.grp", beat >= kFirstCountedBeat);
  if (beat < kFirstCountedBeat) return UpdateCountdown(beat);
  SetText("cal_reps.lbl", std::to_string(mNumHits - std::ssize(mValues)));
  Show("cal_reps.lbl", false);
  SetText("cal_countdown.lbl", "");
  UpdateProgress(true);
}

void CalibrationPanel::UpdateCountdown(int beat) {
  const float phase = std::fmod(GetAudioTimeMs(), mCycleMs);
  if (phase >= std::exchange(mCountdownPhaseMs, phase)) return;
  if (const int left = kFirstCountedBeat - 1 - beat; left == 0) {
    SetToken("cal_countdown.lbl", "lag_go");
  } else {
    SetText("cal_countdown.lbl", std::to_string(left));
  }
  SetText("cal_reps.lbl", "");
}

void CalibrationPanel::UpdateProgress(bool smooth) {
  const double hits = mValues.size();
  SetProgress(static_cast<float>(smooth ? mProgressFilter.Step(hits) : hits));
}

void CalibrationPanel::SetProgress(float hits) {
  constexpr float kFullFrame = 24;
  const float frame = kFullFrame * hits / std::max(mNumHits, 1);
  SetFrame("prog_bar_tab.tnm", frame);
  SetFrame("bone_prog_bar.tnm", frame);
}

// A low-pass filter of the fourth order.
double CalibrationPanel::ProgressFilter::Step(double input) {
  constexpr double kGain = 457453.4129;
  std::shift_left(mIn.begin(), mIn.end(), 1);
  std::shift_left(mOut.begin(), mOut.end(), 1);
  mIn[4] = input / kGain;
  mOut[4] = (mIn[0] + mIn[4]) + 4 * (mIn[1] + mIn[3]) + 6 * mIn[2] - 0.7805914145 * mOut[0] +
            3.3180408913 * mOut[1] - 5.2929307473 * mOut[2] + 3.7554462943 * mOut[3];
  return mOut[4];
}

void CalibrationPanel::ShowIllustration(bool show) {
  Show("cal_hardware_video_illustration.grp", show && mVideoEnable);
  Show("cal_hardware_audio_illustration.grp", show && !mVideoEnable);
}

void CalibrationPanel::Show(std::string_view name, bool showing) {
  if (auto* drawable = FindInScene<RndDrawable>(name, false)) drawable->SetShowing(showing);
}

void CalibrationPanel::SetFrame(std::string_view name, float frame) {
  if (auto* anim = FindInScene<RndAnimatable>(name, false)) anim->SetFrame(frame, 1);
}

void CalibrationPanel::Animate(std::string_view name) {
  if (auto* anim = FindInScene<RndAnimatable>(name, false)) anim->Animate(0, false, 0);
}

void CalibrationPanel::SetToken(std::string_view label, Symbol token) {
  if (auto* found = FindInScene<UILabel>(label, false)) found->SetTextToken(token);
}

void CalibrationPanel::SetText(std::string_view label, std::string_view text) {
  auto* found = FindInScene<UILabel>(label, false);
  if (found && found->Text() != text) found->SetLocalized(text);
}
