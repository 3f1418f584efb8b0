#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "platform/machine/Storage.h"

/// An open file, on the disc or in memory. Whoever opens it owns it; destroying it closes it.
class File {
 public:
  enum SeekMode : int { kSeekBegin, kSeekCurrent, kSeekEnd };

  virtual ~File() = default;

  /// Both return the bytes moved.
  virtual int Read(void* data, int bytes) = 0;
  virtual int Write(const void* data, int bytes) = 0;
  /// Returns the new position.
  virtual int Seek(int offset, SeekMode mode = kSeekBegin) = 0;
  virtual int Tell() const = 0;
  virtual void Flush() {}
  /// True from the first error of the medium on.
  virtual bool Fail() const { return false; }
  virtual int Size() const = 0;
  /// 0 for a file that is not compressed.
  virtual int UncompressedSize() const { return 0; }
  bool Eof() const { return Tell() >= Size(); }

  /// Starts a read, and says whether it could. The system reads ahead, so ours finish at once.
  virtual bool ReadAsync(void* data, int bytes);
  /// True when the last `ReadAsync` has finished, with the bytes that it moved.
  virtual bool ReadDone(int& bytes);

 protected:
  /// Where a seek leads; never before the start.
  int SeekTarget(int offset, SeekMode mode) const;

 private:
  int mLastReadBytes = 0;
};

enum FileMode : int {
  kFileRead = 0x2,
  /// Creates the file, or empties it.
  kFileWrite = 0xa04,
};

/// Opens a file, for reading from a file cache if one holds it. Null when it cannot be opened.
/// Safe on any thread, as are those below.
std::unique_ptr<File> NewFile(std::string_view path, FileMode mode = kFileRead);
/// All the bytes of a file, or nothing when it cannot be read.
std::optional<std::vector<uint8_t>> FileReadAll(std::string_view path);
/// Nothing when there is no such file or folder.
std::optional<platform::FileStatus> FileGetStat(std::string_view path);
/// Whether the medium has failed a read of an open file since the last call.
bool FileTakeReadError();
