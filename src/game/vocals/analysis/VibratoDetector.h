#pragma once

#include <array>

/// Notices a sung pitch that swings a little and steadily, at 4 to 10 Hz when it is fed 60 times a
/// second. A vocal player owns it.
class VibratoDetector {
 public:
  /// Takes one frame's note number, or 0 for none. Returns the frames of vibrato that this one
  /// confirms and that were not reported before.
  int Analyze(float pitch);

 private:
  struct TurningPoint {
    int frame = 0;
    float pitch = 0.0f;
  };

  /// The frames that the turning points span, if they are regular; else 0.
  int Detect() const;

  std::array<TurningPoint, 5> mTurns{};  ///< Two whole cycles, oldest first.
  float mSmoothed = 0.0f;
  float mSmoothedBefore = 0.0f;
  int mFrame = 0;
  int mLastDetectionFrame = 0;
};
