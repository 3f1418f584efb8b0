#include "platform/movie/MoviePlayback.h"

#include <algorithm>
#include <cmath>

#include "platform/machine/Clock.h"
#include "platform/movie/MovieAudio.h"
#include "platform/movie/MovieSound.h"

namespace platform {

std::unique_ptr<MoviePlayback> MoviePlayback::Open(MovieSource& source, Mixer* mixer, bool loop,
                                                   float decibels) {
  std::unique_ptr<MoviePlayback> playback(new MoviePlayback(source, mixer, loop, decibels));
  return playback->OpenDecoders() ? std::move(playback) : nullptr;
}

MoviePlayback::MoviePlayback(MovieSource& source, Mixer* mixer, bool loop, float decibels)
    : mSource(source), mMixer(mixer), mLoop(loop), mDecibels(decibels) {}

MoviePlayback::~MoviePlayback() = default;

bool MoviePlayback::OpenDecoders() {
  std::unique_ptr<MovieVideo> video = MovieVideo::Open(mSource);
  if (!video) return false;
  mVideo = std::move(video);
  if (!mMixer) return true;

  mSound.reset();
  std::unique_ptr<MovieAudio> audio = MovieAudio::Open(mSource);
  if (audio) mSound = std::make_unique<MovieSound>(*mMixer, std::move(audio), mDecibels);
  return mSound != nullptr;
}

MoviePlayback::Progress MoviePlayback::Poll() {
  bool placeSound = AdvanceTime();
  if (mLoop && mVideo->Ended() && mSeconds >= NextFrameSeconds()) {
    mSeconds = std::fmod(mSeconds, NextFrameSeconds());
    mDamaged |= !OpenDecoders();
    placeSound = true;
  }

  const int framesBefore = mVideo->FramesDecoded();
  while (!mDamaged && !mVideo->Ended() && mSeconds >= NextFrameSeconds()) {
    mDamaged = !mVideo->DecodeFrame();
  }
  if (mSound && !mDamaged) {
    mSound->Feed(mSeconds);
    if (placeSound) mSound->PlayFrom(mSeconds);
    mDamaged = mSound->Failed();
  }

  if (mDamaged) {
    mSound.reset();
    return Progress::kDamaged;
  }
  return mVideo->FramesDecoded() > framesBefore ? Progress::kNewFrame : Progress::kSameFrame;
}

bool MoviePlayback::AdvanceTime() {
  const int64_t now = Clock::Nanos();
  const double step = static_cast<double>(now - mLastPollNanos) / Clock::kNanosPerSecond;
  mLastPollNanos = now;
  if (mVideo->FramesDecoded() == 0) return true;
  mSeconds += std::min(step, MovieSound::kMaxStepSeconds);
  return step > MovieSound::kMaxStepSeconds;
}

double MoviePlayback::NextFrameSeconds() const {
  return mVideo->FramesDecoded() / mVideo->GetFormat().framesPerSecond;
}

}  // namespace platform
