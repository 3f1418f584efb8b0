#pragma once

#include <memory>

#include "engine/os/file/FileMovieSource.h"
#include "engine/synth/stream/StreamReader.h"

class StandardStream;

namespace platform {
class MovieAudio;
}

/// Reads the sound of a movie file, a channel for each of its tracks, and decodes no pictures. It
/// decodes one block in each poll, whatever the time budget.
class BinkReader : public StreamReader {
 public:
  BinkReader(File& file, StandardStream& stream);
  ~BinkReader() override;

  void Poll(float budgetMs) override;
  void Seek(int sample) override;
  bool Done() const override { return mDone; }

 private:
  /// Answers whether the stream has now taken the whole block.
  bool OfferBlock();
  void DecodeBlock();

  StandardStream& mStream;
  FileMovieSource mSource;
  std::unique_ptr<platform::MovieAudio> mAudio;
  bool mFormatReported = false;
  int mPending = 0;  ///< The samples at the end of the block that the stream has not taken.
  bool mDone = false;
};
