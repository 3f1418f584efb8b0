// The stream's life: from the file to the receivers, and the clock.

#include "engine/synth/stream/StandardStream.h"

#include <algorithm>
#include <cmath>

#include "engine/math/Scalar.h"
#include "engine/os/file/File.h"
#include "engine/synth/Synth.h"
#include "engine/synth/stream/StreamReader.h"
#include "engine/synth/stream/StreamReceiver.h"
#include "engine/synth/voice/Voice.h"
#include "engine/system/Debug.h"
#include "engine/system/SystemConfig.h"

namespace {

constexpr int kMaxChunkSamples = 2048;
constexpr int kMaxSampleRate = 384000;
/// The share of a small error of the clock that one correction takes out.
constexpr float kEasing = 0.1f;

using Chunk = std::array<int16_t, kMaxChunkSamples>;

/// Always even, and always more than the length needs.
int RingBlocks(float bufferSeconds, int sampleRate) {
  const int bytes = TruncateToInt(StreamReceiver::kBytesPerSample * bufferSeconds * sampleRate);
  return 2 * (std::max(bytes, 0) / (2 * StreamReceiver::kBlockBytes) + 1);
}

std::span<const int16_t> ToPcm(std::span<const int16_t> samples, Chunk&) { return samples; }

std::span<const int16_t> ToPcm(std::span<const float> samples, Chunk& chunk) {
  constexpr float kPeak = 32767.0f;
#pragma omp simd
  for (size_t i = 0; i < samples.size(); ++i) {
    const float scaled = samples[i] * kPeak;
    const float notTooLow = scaled > -kPeak ? scaled : -kPeak;
    chunk[i] = static_cast<int16_t>(notTooLow < kPeak ? notTooLow : kPeak);
  }
  return std::span(chunk).first(samples.size());
}

}  // namespace

StandardStream::StandardStream(std::unique_ptr<File> file, float startMs, float bufferSeconds,
                               Symbol kind)
    : mFile(std::move(file)),
      mKind(kind),
      mBufferSeconds(bufferSeconds != 0.0f
                         ? bufferSeconds
                         : SystemConfig("synth")->FindOr("stream_buf_size", 0.0f)),
      mThrottle(SystemConfig("synth", "oggvorbis")->Find<float>("throttle")) {
  Init(startMs);
  StartPolling();
}

StandardStream::~StandardStream() {
  const Voice::Batch batch;
  mReceivers.clear();
}

void StandardStream::Init(float startMs) {
  mState = State::kInitial;
  mFailed = false;
  mSampleRate = 0;
  mPosition = 0;
  mEntryMs = mTimeBaseMs = mTimeMs = startMs;
  mClock.Stop();
  mClock.Reset(startMs);
  ClearJump();
  NewReader();
}

void StandardStream::NewReader() {
  mReader = TheSynth->NewStreamDecoder(*mFile, *this, mKind);
  if (!mReader) SetFailed(MakeString("there is no decoder for \"%s\"", mKind));
}

void StandardStream::Resync(float ms) {
  const Voice::Batch batch;
  mReader.reset();
  mReceivers.clear();
  mFile->Seek(0);
  Init(ms);
}

void StandardStream::SetFailed(std::string_view why) {
  Warn("Can't play audio stream: %s", why);
  mFailed = true;
}

bool StandardStream::Fail() const { return mFailed || mReader->Fail(); }

bool StandardStream::IsReady() const {
  return mState == State::kReady || IsPlaying() || IsPaused();
}

void StandardStream::EnableReads(bool on) {
  if (mReader) mReader->EnableReads(on);
}

void StandardStream::Play() {
  const Voice::Batch batch;
  UpdateVolumes();
  for (const auto& receiver : mReceivers) receiver->Play();
  mState = State::kPlaying;
  mClock.Start();
}

void StandardStream::Stop() {
  if (!IsPlaying()) return;
  const Voice::Batch batch;
  for (const auto& receiver : mReceivers) receiver->Stop();
  mState = State::kPaused;
  mClock.Stop();
}

int StandardStream::MsToSamp(float ms) const { return TruncateToInt(mSampleRate * (ms / 1000.0f)); }

void StandardStream::InitInfo(int channels, int sampleRate) {
  const int total = channels + mNumVirtualChannels;
  if (channels < 1 || total > kMaxChannels || sampleRate < 1 || sampleRate > kMaxSampleRate) {
    return SetFailed(MakeString("it has %i channels at %i Hz", total, sampleRate));
  }
  if (mReceivers.empty()) {
    mSampleRate = sampleRate;
    CreateReceivers(total);
    mState = State::kBuffering;
  } else if (total != GetNumChannels()) {
    return SetFailed("the file that it jumps to has another number of channels");
  }

  for (int channel = 0; channel < total; ++channel) ApplyParams(channel);
  Faders().SetDirty();
  mPosition = MsToSamp(mEntryMs);
  if (mPosition != 0) mReader->Seek(mPosition);
}

void StandardStream::CreateReceivers(int count) {
  const int blocks = RingBlocks(mBufferSeconds, mSampleRate);
  for (int channel = 0; channel < count; ++channel) {
    mReceivers.push_back(StreamReceiver::New(blocks, mSampleRate, Params(channel).slipEnabled));
  }
}

int StandardStream::ConsumeData(const float* const* channels, int count, int startSample) {
  return Deal(channels, count, startSample);
}

int StandardStream::ConsumeData(const int16_t* const* channels, int count, int startSample) {
  return Deal(channels, count, startSample);
}

template <class Sample>
int StandardStream::Deal(const Sample* const* channels, int count, int startSample) {
  if (mFailed) return 0;
  if (startSample >= 0) mPosition = startSample;
  const int taken = std::min(count, SamplesWanted());
  if (taken <= 0) return 0;

  static constexpr std::array<Sample, kMaxChunkSamples> kSilence{};
  std::array<const Sample*, kMaxChannels> sources;
  sources.fill(kSilence.data());
  std::copy_n(channels, NumFileChannels(), sources.begin());
  for (const auto [source, destination] : mChannelCopies) {
    if (Receiver(source) && Receiver(destination)) sources[destination] = sources[source];
  }

  Chunk chunk;
  for (int channel = 0; channel < GetNumChannels(); ++channel) {
    mReceivers[channel]->WriteData(ToPcm(std::span(sources[channel], taken), chunk));
  }
  mPosition += taken;
  return taken;
}

int StandardStream::SamplesWanted() const {
  // Stopping exactly at the jump point is what makes a loop seamless.
  const int jumpSample = mJump.fromMs > 0.0f ? MsToSamp(mJump.fromMs) : INT32_MAX;
  const int limit = mPosition <= jumpSample ? jumpSample : INT32_MAX;
  int samples = static_cast<int>(std::min<int64_t>(int64_t{limit} - mPosition, kMaxChunkSamples));
  for (const auto& receiver : mReceivers) {
    samples = std::min(samples, receiver->BytesWriteable() / StreamReceiver::kBytesPerSample);
  }
  return samples;
}

void StandardStream::SynthPoll() {
  if (!Fail()) mReader->Poll(DecodeBudgetMs());
  if (mReceivers.empty()) return;
  StuffChannels();
  if (JumpIsDue()) DoJump();
  UpdateVolumes();
  UpdateTime();
}

float StandardStream::DecodeBudgetMs() {
  constexpr int kChannelsPerThrottle = 7;
  constexpr float kLeastMs = 1.0f;
  constexpr float kLeastBufferingMs = 8.0f;

  mPollTimer.Restart();
  const float share = GetNumChannels() < kChannelsPerThrottle
                          ? mThrottle
                          : mThrottle / kChannelsPerThrottle * NumFileChannels();
  return std::max(mPollTimer.LastMs() * share,
                  mState == State::kBuffering ? kLeastBufferingMs : kLeastMs);
}

void StandardStream::StuffChannels() {
  // After a failure the rings must fill with silence too, or they would repeat for ever.
  const bool ended = Fail() || (mReader->Done() && mJump.fromMs == 0.0f);
  bool ready = true;
  for (const auto& receiver : mReceivers) {
    receiver->Poll();
    if (ended) receiver->EndData();
    ready = ready && receiver->Ready();
  }

  if (mState == State::kBuffering && ready) {
    mState = State::kReady;
  } else if ((IsPlaying() || IsPaused()) && mReceivers.front()->Drained()) {
    mState = State::kFinished;
  }
}

void StandardStream::SetJump(float fromMs, float toMs, std::string_view file) {
  mJump = {fromMs, toMs, file.empty() ? String() : MakeString("%s.%s", file, mKind)};
}

bool StandardStream::JumpIsDue() const {
  if (Fail() || mJump.fromMs == 0.0f) return false;
  return mReader->Done() || (mJump.fromMs > 0.0f && mPosition >= MsToSamp(mJump.fromMs));
}

void StandardStream::DoJump() {
  if (mJump.file.empty()) {
    mPosition = MsToSamp(mJump.toMs);
    mReader->Seek(mPosition);
    return;
  }

  const Jump jump = std::exchange(mJump, {});
  std::unique_ptr<File> file = NewFile(jump.file);
  if (!file) return SetFailed(MakeString("%s is missing", jump.file));
  mReader.reset();
  mFile = std::move(file);
  mEntryMs = jump.toMs;
  mPosition = 0;
  NewReader();
}

float StandardStream::GetRawTime() const {
  if (mReceivers.empty()) return mTimeBaseMs;
  const int64_t samples = mReceivers.front()->GetBytesPlayed() / StreamReceiver::kBytesPerSample;
  return static_cast<float>(mTimeBaseMs + 1000.0 * static_cast<double>(samples) / mSampleRate);
}

// The sound card is somewhere in the step that starts at the raw time, so a clock that lies in that
// step is right. One that is a little outside is eased back, and one that is far off is set.
void StandardStream::UpdateTime() {
  constexpr float kStepMs = 1000.0f * platform::kBlockFrames / platform::kOutputRate;

  const float clockMs = mClock.Ms();
  const float stepStartMs = GetRawTime();
  const float error = std::clamp(clockMs, stepStartMs, stepStartMs + kStepMs) - clockMs;
  if (error != 0.0f) mClock.Reset(clockMs + (std::abs(error) < kStepMs ? kEasing * error : error));
  mTimeMs = mClock.Ms();
}

void StandardStream::UpdateTimeByFiltering() {
  constexpr float kMostEasedMs = 50.0f;

  const float clockMs = mClock.Ms();
  const float error = GetRawTime() - clockMs;
  mClock.Reset(clockMs + (std::abs(error) <= kMostEasedMs ? kEasing * error : error));
  mTimeMs = mClock.Ms();
}
