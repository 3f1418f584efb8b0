#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>

#include "engine/synth/FXCore.h"

struct ADSR;

/// Carries one channel of a StandardStream, which owns it, to a voice that plays a ring of blocks
/// without end. Samples wait in a small queue until the voice has left the block they belong in.
/// After the end of the data the ring fills with silence.
///
/// A slip receiver is heard through a second voice, which may be ahead or behind. It keeps half the
/// ring on each side of the cursor.
class StreamReceiver {
 public:
  static constexpr int kBytesPerSample = sizeof(int16_t);
  static constexpr int kBlockSamples = 8192;
  static constexpr int kBlockBytes = kBlockSamples * kBytesPerSample;

  using Factory = std::unique_ptr<StreamReceiver> (*)(int blocks, int sampleRate, bool slip);

  /// `blocks` is even. The back end must have set a factory.
  static std::unique_ptr<StreamReceiver> New(int blocks, int sampleRate, bool slip);
  static void SetFactory(Factory factory) { sFactory = factory; }

  StreamReceiver(const StreamReceiver&) = delete;
  StreamReceiver& operator=(const StreamReceiver&) = delete;
  virtual ~StreamReceiver() = default;

  int BytesWriteable() const;
  void WriteData(std::span<const int16_t> samples);
  void EndData() { mEndOfData = true; }
  void Poll();

  /// The ring has been filled.
  bool Ready() const { return mState != State::kBuffering; }
  /// Nothing but silence is left in the queue and the ring.
  bool Drained() const;
  void Play();
  void Stop();

  /// Up to the start of what the sound card was playing at the last poll.
  int64_t GetBytesPlayed() const;

  virtual void SetVolume(float ratio) = 0;
  virtual void SetPan(float pan) = 0;
  virtual void SetSpeed(float speed) = 0;
  virtual void SetADSR(const ADSR& adsr) = 0;
  virtual void SetFXCore(FXCore core) = 0;
  virtual void SetFX(bool on) = 0;
  virtual bool GetFX() const = 0;
  virtual void SetPitchShift(bool on) = 0;

  /// Starts the slip voice anew, this far ahead.
  virtual void SetSlipOffset(float ms) = 0;
  virtual void SlipStop() = 0;
  virtual void SetSlipSpeed(float speed) = 0;
  virtual float GetSlipOffset() const = 0;

 protected:
  struct PlayCursor {
    int sample = 0;   ///< In the ring: the next to be mixed.
    int unheard = 0;  ///< How many before it have yet to be played.
  };

  StreamReceiver(int blocks, bool slip) : mNumBlocks(blocks), mSlip(slip) {}

  bool IsSlip() const { return mSlip; }
  bool IsPaused() const { return mState == State::kPaused; }

  virtual void PlayImpl() = 0;
  virtual void PauseImpl(bool pause) = 0;
  virtual PlayCursor GetPlayCursor() const = 0;
  virtual void SendImpl(std::span<const int16_t> samples, int block) = 0;

 private:
  enum class State { kBuffering, kReady, kPlaying, kPaused };

  static constexpr int kQueueBlocks = 2;
  static constexpr int kQueueSamples = kQueueBlocks * kBlockSamples;

  int NextBlock() const { return static_cast<int>(mBlocksSent % mNumBlocks); }
  bool NeedsSend() const;
  void SendBlock();

  static Factory sFactory;

  const int mNumBlocks;
  const bool mSlip;
  State mState = State::kBuffering;
  PlayCursor mCursor;

  std::array<int16_t, kQueueSamples> mQueue{};
  int mQueueFront = 0;  ///< Always at the start of a block.
  int mQueued = 0;

  int64_t mBlocksSent = 0;
  bool mEndOfData = false;
  int64_t mBlocksAfterEnd = 0;
};
