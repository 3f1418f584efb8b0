#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <variant>

#include "platform/audio/LockFree.h"
#include "platform/audio/MixerVoice.h"

namespace platform {

class Effect;

/// One change that the main thread asks of the audio thread.
struct MixerCommand {
  struct Reset {};
  struct Follow {
    int leader;
    int offsetFrames;
  };
  struct Run {
    bool running;
  };
  struct Rate {
    double framesPerSecond;
  };
  struct InputRamp {
    float from;
    float to;
    int frames;
  };
  struct Mono {
    bool on;
  };

  int target = 0;  ///< A bus for an effect, a voice for all else that has one.
  std::variant<Reset, Sound, Follow, Run, Rate, VoiceMix, InputRamp, Effect*, Mono> change;
};

/// The state of the whole mixer between two blocks.
struct MixerStatus {
  uint64_t commandsDone = 0;
  int64_t framesMixed = 0;
  /// When the first frame would have been played, had the output always kept its present pace.
  /// Sound cards ask for blocks unevenly; this moves smoothly.
  double originNanos = 0.0;
  std::array<VoiceStatus, kMaxVoices> voices{};
};

/// The audio thread's half of the Mixer, which owns it. Commands come in through a queue and the
/// status goes out through a triple buffer, so mixing never waits and never allocates.
class MixerCore {
 public:
  /// Main thread. Answers how many commands there was room for.
  size_t Submit(std::span<const MixerCommand> commands) { return mCommands.Push(commands); }
  /// Main thread. Valid until the next call.
  const MixerStatus& Status() { return mStatus.Latest(); }

  /// Audio thread. Mixes the block that the output asked for at the given time.
  const StereoBlock& Render(int64_t nanos);

 private:
  static constexpr size_t kQueueLength = 4096;

  void Apply(const MixerCommand& command);
  void RunEffects();
  static void MergeSides(StereoBlock& output);
  void Limit(StereoBlock& output);
  void TrackPace(int64_t nanos);
  void PublishStatus(uint64_t commandsDone);

  SpscQueue<MixerCommand, kQueueLength> mCommands;
  TripleBuffer<MixerStatus> mStatus;

  std::array<MixerVoice, kMaxVoices> mVoices;
  std::array<Effect*, kNumEffectBuses> mEffects{};
  MixTargets mTargets;
  bool mMono = false;
  float mLimiterGain = 1.0f;
  int64_t mFramesMixed = 0;
  double mOriginNanos = 0.0;
};

}  // namespace platform
