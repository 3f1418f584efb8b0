#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/os/load/Loader.h"

class File;

/// Reads a whole file into memory. A file that cannot be read loads as no data.
class FileLoader : public Loader {
 public:
  /// Registers under `path` and reads `fileName`.
  FileLoader(const FilePath& path, std::string_view fileName, LoaderPos pos);
  FileLoader(const FilePath& path, LoaderPos pos) : FileLoader(path, path, pos) {}
  ~FileLoader() override;

  bool IsLoaded() const override { return mState != kWaiting && mState != kReading; }
  bool Failed() const { return mState == kFailed; }
  /// Hands the bytes over, once; none until the load has finished.
  std::vector<uint8_t> GetBuffer();

 protected:
  void PollLoading() override;

 private:
  enum State : int { kWaiting, kReading, kDone, kFailed };

  State Open();
  State ReadSlice();

  String mFileName;
  State mState = kWaiting;
  std::unique_ptr<File> mFile;
  std::vector<uint8_t> mBuffer;
};
