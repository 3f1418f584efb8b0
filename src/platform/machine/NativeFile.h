#pragma once

#include <cstdint>
#include <cstdio>
#include <string_view>

namespace platform {

/// An open file of the operating system, buffered, for one thread at a time. Closed when its owner
/// destroys it.
class NativeFile {
 public:
  enum Mode : int {
    kRead,
    /// Creates the file, or empties it.
    kWrite,
  };

  /// Only a regular file opens for reading, so a folder or a pipe can neither confuse nor block.
  NativeFile(std::string_view path, Mode mode);
  NativeFile(const NativeFile&) = delete;
  NativeFile& operator=(const NativeFile&) = delete;
  ~NativeFile();

  bool IsOpen() const { return mFile != nullptr; }
  /// What the operating system holds, without bytes still in the buffer.
  int64_t Size() const;

  /// The bytes read: fewer than asked only at the end of the file, and -1 on an error.
  int64_t Read(void* data, int64_t bytes);
  /// A full disk may show only at the next `Flush` or `Sync`.
  bool Write(const void* data, int64_t bytes);
  bool SeekTo(int64_t position);
  bool Flush();
  /// Waits until what was written is on the medium.
  bool Sync();

 private:
  std::FILE* mFile = nullptr;
};

}  // namespace platform
