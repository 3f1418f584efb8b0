#pragma once

#include <cstdint>
#include <memory>
#include <vector>

namespace platform {

class Mixer;
class MovieAudio;
class PcmRing;

/// Plays a movie's tracks through the mixer, which must outlive it. A single track sounds in the
/// middle; more sound left and right in turn. A playback owns it and tells it the time.
class MovieSound {
 public:
  /// The longest time between two calls of Feed that it plays through.
  static constexpr double kMaxStepSeconds = 1;

  MovieSound(Mixer& mixer, std::unique_ptr<MovieAudio> audio, float decibels);
  MovieSound(const MovieSound&) = delete;
  MovieSound& operator=(const MovieSound&) = delete;
  ~MovieSound();

  /// Starts the voices, or moves them, at a time of the movie that Feed has provided for.
  void PlayFrom(double seconds);
  /// Decodes ahead of a time of the movie. After the tracks' end comes silence.
  void Feed(double seconds);
  bool Failed() const;

 private:
  struct Voice {
    int id = 0;
    int track = 0;
    std::shared_ptr<PcmRing> ring;
  };

  int64_t ToSamples(double seconds) const;

  Mixer& mMixer;
  std::unique_ptr<MovieAudio> mAudio;
  float mDecibels = 0;
  std::vector<Voice> mVoices;
  int64_t mSamplesFed = 0;
};

}  // namespace platform
