#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "platform/audio/AudioFormat.h"

namespace platform {

class Effect;
class MixerCore;
class SoundCard;
struct MixerCommand;
struct MixerStatus;
struct Sound;

/// Mixes 96 mono voices and three effect buses to stereo. Owned by the audio back end and used on
/// the main thread only; the mixing itself is in MixerCore.
///
/// With a sound card, the card's thread mixes. Without one, Poll mixes whatever the program's clock
/// has made due, so everything keeps its timing in silence, and a test that steps the clock gets
/// the same samples every time.
class Mixer {
 public:
  /// Stands in for the sound card while there is none.
  struct Pump {
    double pace = 1.0;    ///< Above 1, like a card whose crystal runs fast.
    int burstBlocks = 1;  ///< Above 1, like a card with a large buffer.
    std::function<void(const StereoBlock&)> listener;
  };

  struct Cursor {
    /// The next frame of the sound to be mixed. All before it may be overwritten.
    int frame = 0;
    /// How many frames before that lies the start of the block being heard now. The difference
    /// advances evenly, a block at a time, however unevenly the card asks for blocks.
    float unheard = 0.0f;
  };

  /// All changes made while one exists take effect on the same frame. Batches nest.
  class Batch {
   public:
    explicit Batch(Mixer& mixer);
    Batch(const Batch&) = delete;
    Batch& operator=(const Batch&) = delete;
    ~Batch();

   private:
    Mixer& mMixer;
  };

  Mixer();
  ~Mixer();

  /// False when the machine has none. The pump then stays in charge until there is one.
  bool OpenSoundCard();
  void SetPump(Pump pump);
  /// Once a frame: pumps, or looks after the sound card, and lets go of data that the audio thread
  /// has finished with.
  void Poll();

  /// A silent, idle voice, or none when all are taken.
  std::optional<int> AcquireVoice();
  void ReleaseVoice(int voice);

  /// Leaves the voice waiting at the sound's start. The owner keeps the sound's data alive, and is
  /// held until the audio thread is done with it.
  void Load(int voice, const Sound& sound, std::shared_ptr<const void> owner);
  /// Puts a voice that waits on a ring at an exact distance from one that plays a ring of that
  /// size.
  void Follow(int voice, int leader, int offsetFrames);
  void SetRunning(int voice, bool running);
  void SetRate(int voice, double framesPerSecond);
  void SetMix(int voice, const VoiceMix& mix);
  /// Moves the voice's envelope, an amplitude ratio, in a straight line while the voice runs.
  void RampInput(int voice, float from, float to, float ms);

  /// A voice also stops by itself, at the end of a sound that has no loop.
  bool IsRunning(int voice);
  Cursor GetCursor(int voice);
  /// The cursor of one voice less that of another, at one and the same moment.
  int Distance(int voice, int other);

  /// With no effect, what is sent to the bus is not heard.
  void SetEffect(int bus, std::unique_ptr<Effect> effect);
  /// Whether both sides play the whole mix.
  void SetMono(bool on);

 private:
  struct Slot {
    bool acquired = false;
    bool running = false;
    std::shared_ptr<const void> owner;
    /// Until the audio thread has done this many commands, its status is of an earlier sound, and
    /// the voice is at startFrame.
    uint64_t placedAt = 0;
    int startFrame = 0;
  };

  struct Retired {
    uint64_t unusedAt = 0;
    std::shared_ptr<const void> owner;
  };

  void Send(const MixerCommand& command);
  void Flush();
  void Retire(std::shared_ptr<const void> owner);
  void PumpDueBlocks();
  int FrameOf(int voice, const MixerStatus& status) const;

  std::unique_ptr<MixerCore> mCore;
  std::array<Slot, kMaxVoices> mSlots;
  std::array<std::shared_ptr<Effect>, kNumEffectBuses> mEffects;
  std::vector<Retired> mRetired;

  std::vector<MixerCommand> mUnsent;
  uint64_t mCommandsMade = 0;
  int mOpenBatches = 0;

  Pump mPump;
  double mNextBurstNanos = 0.0;
  std::optional<int64_t> mNextSoundCardTry;  ///< On the clock; none while no card is wanted.
  /// Last, so that the audio thread ends before anything that it reads is freed.
  std::unique_ptr<SoundCard> mSoundCard;
};

}  // namespace platform
