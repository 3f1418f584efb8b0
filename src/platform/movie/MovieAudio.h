#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace platform {

class MovieSource;

/// Decodes the sound of a movie without its pictures. Every channel of every Vorbis stream is one
/// mono track, and all advance together. Whoever opens it owns it.
class MovieAudio {
 public:
  static constexpr int kMaxTracks = 16;

  /// Null when the source is no Ogg file or its sound cannot be played. A silent movie opens, with
  /// no tracks.
  static std::unique_ptr<MovieAudio> Open(MovieSource& source);
  ~MovieAudio();

  int NumTracks() const { return static_cast<int>(mTracks.size()); }
  int SampleRate() const { return mSampleRate; }

  /// Decodes up to `maxSamples` of each track and returns how many: 0 at the end or once Failed.
  int Decode(int maxSamples);
  /// What the last Decode gave.
  std::span<const int16_t> Track(int index) const { return mTracks[index]; }
  /// The sample that the next Decode starts with.
  int64_t Position() const { return mPosition; }
  /// Exact, but it decodes all that lies on the way: from the start, to go back.
  void Seek(int64_t sample);
  bool Failed() const { return mFailed; }

 private:
  class Vorbis;

  explicit MovieAudio(MovieSource& source);
  bool Start();

  MovieSource& mSource;
  std::vector<std::unique_ptr<Vorbis>> mStreams;
  std::vector<std::vector<int16_t>> mTracks;
  int mSampleRate = 0;
  int64_t mPosition = 0;
  bool mFailed = false;
};

}  // namespace platform
