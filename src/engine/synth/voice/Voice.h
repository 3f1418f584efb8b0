#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>

#include "engine/synth/FXCore.h"
#include "engine/synth/voice/EnvelopeWii.h"
#include "engine/synth/voice/SampleData.h"
#include "platform/audio/Mixer.h"

class RingPitchShifter;
struct ADSR;

namespace platform {
class PcmRing;
}

/// Plays a sample's data or a ring on one of the mixer's voices, and turns the engine's levels,
/// pans and speeds into the mixer's. Owned by a sample instance, a stream receiver or a microphone.
///
/// A voice made when the mixer has none to spare, or one that outlives the mixer, is inert: it
/// takes every call, is silent and does not play. Main thread only.
class Voice {
 public:
  enum class Buffering {
    kBorrow,  ///< Plays the ring in place.
    kCopy,    ///< Plays a copy, which SyncBuffer keeps up to date and a pitch shift may rewrite.
  };

  /// Everything done to voices while one exists is heard from the same frame.
  class Batch {
   public:
    Batch();

   private:
    std::optional<platform::Mixer::Batch> mBatch;
  };

  /// Voices use this mixer from now on. Those that exist become inert.
  static void SetMixer(platform::Mixer* mixer);
  /// Once a frame: notices voices that have ended, and keeps pitch shifts ahead of their voices.
  static void SynthPollAll();
  /// Nests, and a resume leaves alone the voices that the matching pause did not stop.
  static void PauseAll(bool pause);

  /// The block stays alive for as long as it plays.
  Voice(SampleData::Block data, int bytes);
  Voice(std::shared_ptr<platform::PcmRing> ring, Buffering buffering);
  Voice(const Voice&) = delete;
  Voice& operator=(const Voice&) = delete;
  ~Voice();

  // These take effect at Init. Adaptive PCM has its positions in its own header instead.
  void SetFormat(SampleData::Format format) { mFormat = format; }
  void SetStartSamp(int frame) { mStartFrame = frame; }
  void SetStartByte(int byte) { mStartFrame = byte / kBytesPerFrame; }
  void SetLoopSamp(int frame) { mLoopFrame = frame; }

  /// Makes the voice wait at its start position.
  void Init();
  /// Like Init, at an exact distance from a voice that plays the same ring.
  void InitRelativeTo(const Voice& leader, int offsetFrames);
  void Start();
  void Play();
  void Pause(bool pause);
  /// Cuts the sound at once, for good.
  void Stop();

  /// True while paused, too.
  bool IsPlaying() const;
  bool IsPaused() const { return mState == State::kPaused; }

  /// An amplitude ratio from 0 to 1.
  void SetVolume(float ratio);
  /// Pans circle the listener: 0 is in front, 1 to 3 right, -1 to -3 left, and 4 behind.
  void SetPan(float pan);
  void SetSpeed(float speed);
  void SetSampleRate(int rate);
  void SetFX(bool on);
  void SetFXCore(FXCore core);
  void SetADSR(const ADSR& adsr);
  /// Makes a ring sound at another pitch, whatever the voice's speed does to it. 1 is none.
  void SetPitchShift(float ratio);

  /// Brings a stretch of a copied ring up to date.
  void SyncBuffer(int frame, int frames);

  platform::Mixer::Cursor GetCursor() const;
  /// The cursor as a byte offset in 16-bit data.
  int GetAddr() const { return GetCursor().frame * kBytesPerFrame; }
  /// This voice's cursor less the other's.
  int FramesAheadOf(const Voice& other) const;

 private:
  enum class State { kReady, kPlaying, kPaused, kStopping, kDone };

  static constexpr int kBytesPerFrame = sizeof(int16_t);
  static constexpr int kNoLoop = -1;

  void Acquire();
  void Release();
  void Poll();
  void PauseNested(bool pause);
  bool ShiftPitch();
  platform::Sound MakeSound() const;
  void UpdateRate();
  void UpdateEnv();
  void UpdateMix();

  std::optional<int> mHandle;  ///< None while inert.
  State mState = State::kReady;
  int mSkippedPauses = 0;  ///< Calls of PauseAll that found nothing to pause.

  SampleData::Block mData;
  int mDataBytes = 0;
  SampleData::Format mFormat = SampleData::kBigEndianPcm;
  std::shared_ptr<platform::PcmRing> mSourceRing;
  std::shared_ptr<platform::PcmRing> mRing;  ///< The one that plays.
  int mStartFrame = 0;
  int mLoopFrame = kNoLoop;

  int mSampleRate = 48000;
  float mSpeed = 1.0f;
  platform::VoiceMix mMix{.fader = 0, .pan = 0};
  FXCore mFXCore = kFXCoreNone;
  bool mFX = false;
  EnvelopeWii mEnvelope;
  std::unique_ptr<RingPitchShifter> mPitchShifter;
};
