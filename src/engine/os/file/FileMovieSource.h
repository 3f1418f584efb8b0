#pragma once

#include "engine/os/file/File.h"
#include "platform/movie/MovieSource.h"

/// Lets the movie decoders read a file, which stays its owner's and must outlive this.
class FileMovieSource : public platform::MovieSource {
 public:
  explicit FileMovieSource(File& file) : mFile(file) {}

  int ReadAt(int offset, std::span<uint8_t> bytes) override {
    if (mFile.Seek(offset) != offset) return 0;
    return mFile.Read(bytes.data(), static_cast<int>(bytes.size()));
  }

 private:
  File& mFile;
};
