#include "engine/char/clips/CharClipDriver.h"

#include <algorithm>
#include <cmath>

namespace {

int WithDefaults(int playFlags, int defaults) {
  for (const int kind : {kPlayStartMask, kPlayLoopMask, kPlayTimeMask}) {
    if (!(playFlags & kind)) playFlags |= defaults & kind;
  }
  return playFlags;
}

/// The remainder in [0, period).
float Wrap(float value, float period) { return value - period * std::floor(value / period); }

}  // namespace

CharClipDriver::CharClipDriver(CharClip& clip, int playFlags, std::optional<float> startFrame)
    : mClip(nullptr, &clip),
      mPlayFlags(WithDefaults(playFlags, clip.PlayFlags())),
      mFrame(startFrame.value_or(clip.StartFrame())) {
  mInStep = !startFrame && clip.BeatAlign() > 0 && Loops() &&
            (mPlayFlags & kPlayTimeMask) != kPlayRealTime &&
            (mPlayFlags & kPlayStartMask) != kPlayRestart;
}

void CharClipDriver::SetFrame(float frame) {
  mFrame = frame;
  mInStep = false;
}

void CharClipDriver::Start(float beat, bool blend) {
  mStarted = true;
  if (!blend || !(mClip->BlendWidth() > 0)) mWeight = 1;
  if (mInStep) mFrame += Wrap(beat, static_cast<float>(mClip->BeatAlign()));
  KeepInClip();
}

bool CharClipDriver::IsDue(const CharClipDriver& before, const Clock& clock) const {
  switch (mPlayFlags & kPlayStartMask) {
    case kPlayNextBeat:
      return std::floor(clock.beat) != std::floor(clock.beat - clock.deltaBeat);
    case kPlayLast:
      return before.Loops() ? before.mFramesPlayed >= before.mClip->Length()
                            : before.mFrame >= before.mClip->EndFrame() - mClip->BlendWidth();
    default:
      return true;
  }
}

void CharClipDriver::Advance(const Clock& clock) {
  const float frames = (mPlayFlags & kPlayTimeMask) == kPlayRealTime
                           ? clock.deltaSeconds * mClip->FramesPerSecond()
                           : clock.deltaBeat;
  mFrame += frames;
  if (mInStep) KeepStep(clock.beat);
  KeepInClip();

  mFramesPlayed += std::abs(frames);
  const float width = mClip->BlendWidth();
  if (mWeight < 1) mWeight = mFramesPlayed < width ? mFramesPlayed / width : 1;
}

// The song's clock also jumps, without any time passing.
void CharClipDriver::KeepStep(float beat) {
  const auto period = static_cast<float>(mClip->BeatAlign());
  if (period > 0) mFrame += std::remainder(beat - (mFrame - mClip->StartFrame()), period);
}

void CharClipDriver::KeepInClip() {
  const float start = mClip->StartFrame();
  mFrame = Loops() && mClip->Length() > 0 ? start + Wrap(mFrame - start, mClip->Length())
                                          : std::clamp(mFrame, start, mClip->EndFrame());
}
