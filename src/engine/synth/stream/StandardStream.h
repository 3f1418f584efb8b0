#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "engine/synth/SynthPollable.h"
#include "engine/synth/stream/Stream.h"
#include "engine/synth/voice/ADSR.h"
#include "engine/system/Timer.h"

class File;
class StreamReader;
class StreamReceiver;

/// The stream that plays a file. A reader decodes it, and the stream deals the samples to one
/// receiver for each channel, always the same number to each, so that the channels stay aligned.
///
/// Its clock is the song clock. That runs on the machine's time, so it is smooth, and is steered by
/// how much the sound card has played, so it cannot drift from what is heard.
class StandardStream : public Stream, public SynthPollable {
 public:
  /// A buffer length of 0 is the configured one.
  StandardStream(std::unique_ptr<File> file, float startMs, float bufferSeconds, Symbol kind);
  ~StandardStream() override;

  bool Fail() const override;
  bool IsReady() const override;
  bool IsFinished() const override { return mState == State::kFinished; }
  bool IsPlaying() const override { return mState == State::kPlaying; }
  bool IsPaused() const override { return mState == State::kPaused; }
  int GetNumChannels() const override { return static_cast<int>(mReceivers.size()); }
  int GetNumChanParams() const override;

  void Play() override;
  void Stop() override;
  void Resync(float ms) override;
  void EnableReads(bool on) override;
  float GetTime() const override { return mTimeMs; }
  /// The time by the sound card alone, which moves in steps.
  float GetRawTime() const;
  /// A plainer steering than the poll's, for a card whose steps are not known: draws the time
  /// towards the raw time, or sets it when it is far off.
  void UpdateTimeByFiltering();
  void SetSpeed(float speed) override;
  float GetSpeed() const override { return mClock.Speed(); }
  void SetJump(float fromMs, float toMs, std::string_view file = {}) override;
  void ClearJump() override { mJump = {}; }

  using Stream::SetVolume;
  FaderGroup& ChannelFaders(int channel) override { return Params(channel).faders; }
  void SetVolume(int channel, float db) override;
  float GetVolume(int channel) const override { return Params(channel).faders.GetVal(); }
  void SetPan(int channel, float pan) override;
  float GetPan(int channel) const override { return Params(channel).pan; }
  void SetADSR(int channel, const ADSR& adsr) override;
  void SetPitchShift(int channel, bool on) override;
  void SetFX(int channel, bool on) override;
  bool GetFX(int channel) const override;
  void SetFXCore(int channel, FXCore core) override { Params(channel).fxCore = core; }
  FXCore GetFXCore(int channel) const override { return Params(channel).fxCore; }

  void EnableSlipStreaming(int channel) override { Params(channel).slipEnabled = true; }
  void SetSlipOffset(int channel, float ms) override;
  void SlipStop(int channel) override;
  float GetSlipOffset(int channel) const override;
  void SetSlipSpeed(int channel, float speed) override;

  void AddVirtualChannels(int count) override;
  void RemapChannel(int source, int destination) override;

  // For the reader

  /// The format is known. This may seek the reader.
  void InitInfo(int channels, int sampleRate);
  /// Offers `count` samples of each of the file's channels, and answers how many were taken. Floats
  /// run from -1 to 1. `startSample` is where in the file they begin, or -1 if that is unknown.
  int ConsumeData(const float* const* channels, int count, int startSample);
  int ConsumeData(const int16_t* const* channels, int count, int startSample);

 private:
  enum class State { kInitial, kBuffering, kReady, kPlaying, kPaused, kFinished };

  /// The settings of one channel, which outlast its receiver.
  struct ChannelParams {
    ChannelParams();

    FaderGroup faders;
    Fader* parent;  ///< Carries the sum of the stream's own faders.
    float pan = 0.0f;
    float slipSpeed = 1.0f;
    bool slipEnabled = false;
    bool pitchShift = false;
    FXCore fxCore = kFXCoreNone;
    ADSR adsr;
  };

  struct ChannelCopy {
    int source = 0;
    int destination = 0;
  };

  struct Jump {
    float fromMs = 0.0f;  ///< 0 for no jump; negative for the end of the data.
    float toMs = 0.0f;
    String file;
  };

  void Init(float startMs);
  void NewReader();
  void SetFailed(std::string_view why);
  void CreateReceivers(int count);
  int MsToSamp(float ms) const;
  int NumFileChannels() const { return GetNumChannels() - mNumVirtualChannels; }

  ChannelParams& Params(int channel);
  const ChannelParams& Params(int channel) const;
  /// Null for a channel that the stream does not have.
  StreamReceiver* Receiver(int channel) const;
  void ApplyParams(int channel);
  void UpdateSpeed(int channel);
  void UpdateVolumes();

  void SynthPoll() override;
  float DecodeBudgetMs();
  void StuffChannels();
  bool JumpIsDue() const;
  void DoJump();
  void UpdateTime();

  template <class Sample>
  int Deal(const Sample* const* channels, int count, int startSample);
  int SamplesWanted() const;

  std::unique_ptr<File> mFile;
  const Symbol mKind;
  std::unique_ptr<StreamReader> mReader;
  std::vector<std::unique_ptr<StreamReceiver>> mReceivers;
  State mState = State::kInitial;
  bool mFailed = false;
  int mSampleRate = 0;
  float mBufferSeconds;
  float mThrottle;  ///< The share of each frame that decoding may take.
  Timer mPollTimer;

  /// All stay, whatever the file has, because callers keep their faders. The last stands for every
  /// channel number out of range.
  std::array<ChannelParams, kMaxChannels + 1> mParams;
  int mNumVirtualChannels = 0;
  std::vector<ChannelCopy> mChannelCopies;

  float mEntryMs = 0.0f;  ///< Where to enter the file once its format is known.
  int mPosition = 0;      ///< In the file: the next sample for the receivers.
  Jump mJump;

  float mTimeBaseMs = 0.0f;  ///< The time of the first sample played.
  float mTimeMs = 0.0f;
  VarTimer mClock;
};
