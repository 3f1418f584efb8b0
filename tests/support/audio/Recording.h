#pragma once

#include <vector>

namespace platform {
class Mixer;
}

/// All that a mixer without a sound card plays. It must outlive the mixer's last poll.
class Recording {
 public:
  Recording() = default;
  Recording(const Recording&) = delete;

  void StartRecording(platform::Mixer& mixer);

  /// The output since the last Clear, at 48 kHz, from -1 to 1.
  const std::vector<float>& Left() const { return mLeft; }
  const std::vector<float>& Right() const { return mRight; }
  void Clear();

  /// The amplitude of one frequency over the last `ms` of output, both sides together: a tone
  /// measures the same wherever it is panned.
  float ToneLevel(double hz, double ms = 100) const;
  /// The largest sample in the last `ms` of output.
  float Peak(double ms = 100) const;
  /// The root of the mean square since the last Clear, of both sides.
  float Loudness() const;

 private:
  std::vector<float> mLeft;
  std::vector<float> mRight;
};
