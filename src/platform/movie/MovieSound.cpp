#include "platform/movie/MovieSound.h"

#include <algorithm>
#include <array>

#include "platform/audio/Mixer.h"
#include "platform/audio/PcmRing.h"
#include "platform/audio/Sound.h"
#include "platform/movie/MovieAudio.h"

namespace platform {
namespace {

// Both leave room for the sound card's clock to drift from the program's.
constexpr double kLeadSeconds = MovieSound::kMaxStepSeconds + 0.5;
constexpr double kRingSeconds = kLeadSeconds + 0.5;

constexpr std::array<int16_t, 1024> kSilence{};

VoiceMix MixOf(int track, int numTracks, float decibels) {
  VoiceMix mix{.fader = static_cast<int>(decibels * 10)};
  if (numTracks > 1) mix.pan = track % 2 == 0 ? 0 : VoiceMix::kPanRight;
  return mix;
}

}  // namespace

MovieSound::MovieSound(Mixer& mixer, std::unique_ptr<MovieAudio> audio, float decibels)
    : mMixer(mixer), mAudio(std::move(audio)), mDecibels(decibels) {
  for (int track = 0; track < mAudio->NumTracks(); ++track) {
    if (const std::optional<int> voice = mixer.AcquireVoice()) {
      mVoices.push_back({*voice, track, std::make_shared<PcmRing>(ToSamples(kRingSeconds))});
    }
  }
}

MovieSound::~MovieSound() {
  for (const Voice& voice : mVoices) mMixer.ReleaseVoice(voice.id);
}

void MovieSound::PlayFrom(double seconds) {
  const Mixer::Batch batch(mMixer);
  for (const auto& [id, track, ring] : mVoices) {
    mMixer.Load(id, {.data = ring.get(), .start = ring->Wrap(ToSamples(seconds)), .loop = 0}, ring);
    mMixer.SetRate(id, mAudio->SampleRate());
    mMixer.SetMix(id, MixOf(track, mAudio->NumTracks(), mDecibels));
    mMixer.SetRunning(id, true);
  }
}

void MovieSound::Feed(double seconds) {
  for (const int64_t goal = ToSamples(seconds + kLeadSeconds); mSamplesFed < goal;) {
    const int wanted = std::min<int64_t>(goal - mSamplesFed, kSilence.size());
    const int decoded = mAudio->Decode(wanted);
    for (const auto& [id, track, ring] : mVoices) {
      ring->Write(ring->Wrap(mSamplesFed),
                  decoded > 0 ? mAudio->Track(track) : std::span(kSilence).first(wanted));
    }
    mSamplesFed += decoded > 0 ? decoded : wanted;
  }
}

bool MovieSound::Failed() const { return mAudio->Failed(); }

int64_t MovieSound::ToSamples(double seconds) const {
  return static_cast<int64_t>(seconds * mAudio->SampleRate());
}

}  // namespace platform
