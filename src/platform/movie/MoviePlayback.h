#pragma once

#include <cstdint>
#include <memory>

#include "platform/movie/MovieVideo.h"

namespace platform {

class Mixer;
class MovieSound;

/// Plays a movie by the program's clock, from its first Poll on. Whoever opens it owns it.
class MoviePlayback {
 public:
  enum class Progress : uint8_t { kSameFrame, kNewFrame, kDamaged };

  /// Null when the source is no movie that can be played. Without a mixer it is silent.
  static std::unique_ptr<MoviePlayback> Open(MovieSource& source, Mixer* mixer, bool loop,
                                             float decibels = 0);
  ~MoviePlayback();

  /// Decodes up to the frame that is due. A long time without a Poll counts as a pause.
  Progress Poll();
  /// Whether it has reached its last frame and does not loop.
  bool Ended() const { return !mLoop && mVideo->Ended(); }
  const MovieVideo& Video() const { return *mVideo; }

 private:
  MoviePlayback(MovieSource& source, Mixer* mixer, bool loop, float decibels);

  /// Goes to the start of the movie.
  bool OpenDecoders();
  /// Returns whether the sound has to be placed anew.
  bool AdvanceTime();
  double NextFrameSeconds() const;

  MovieSource& mSource;
  Mixer* mMixer = nullptr;
  bool mLoop = false;
  float mDecibels = 0;
  std::unique_ptr<MovieVideo> mVideo;
  std::unique_ptr<MovieSound> mSound;
  double mSeconds = 0;
  int64_t mLastPollNanos = 0;
  bool mDamaged = false;
};

}  // namespace platform
