#include "game/vocals/analysis/VibratoDetector.h"

#include <algorithm>
#include <cmath>

namespace {

// From one turning point to the next.
constexpr int kMinSwingFrames = 3;
constexpr int kMaxSwingFrames = 8;
constexpr float kMaxUnevenFrames = 2.0f;
constexpr float kMinSwingSemitones = 0.1f;
constexpr float kMaxSwingSemitones = 1.2f;

}  // namespace

int VibratoDetector::Analyze(float pitch) {
  const int frame = mFrame++;
  if (pitch == 0.0f) return 0;

  const float before = std::exchange(mSmoothedBefore, mSmoothed);
  const float middle = std::exchange(mSmoothed, 0.3f * pitch + 0.7f * mSmoothed);
  if (middle <= std::max(before, mSmoothed) && middle >= std::min(before, mSmoothed)) return 0;

  std::shift_left(mTurns.begin(), mTurns.end(), 1);
  mTurns.back() = {frame, middle};
  const int span = Detect();
  return span == 0 ? 0 : std::min(span, frame - std::exchange(mLastDetectionFrame, frame));
}

int VibratoDetector::Detect() const {
  const int span = mTurns.back().frame - mTurns.front().frame;
  const float meanFrames = static_cast<float>(span) / (mTurns.size() - 1);
  for (size_t i = 1; i < mTurns.size(); ++i) {
    const int frames = mTurns[i].frame - mTurns[i - 1].frame;
    const float semitones = std::abs(mTurns[i].pitch - mTurns[i - 1].pitch);
    if (frames < kMinSwingFrames || frames > kMaxSwingFrames ||
        std::abs(frames - meanFrames) > kMaxUnevenFrames || semitones < kMinSwingSemitones ||
        semitones > kMaxSwingSemitones) {
      return 0;
    }
  }
  return span;
}
