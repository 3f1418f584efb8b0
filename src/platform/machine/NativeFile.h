#pragma once

#include <cstdint>
#include <string_view>

namespace platform {

/// An open file of the operating system, unbuffered. Closed when its owner destroys it.
class NativeFile {
 public:
  enum Mode {
    kRead,
    /// Creates the file, or empties it.
    kWrite,
  };

  /// Only a regular file opens for reading, so a folder or a pipe can neither confuse nor block.
  NativeFile(std::string_view path, Mode mode);
  NativeFile(const NativeFile&) = delete;
  NativeFile& operator=(const NativeFile&) = delete;
  ~NativeFile();

  bool IsOpen() const { return mDescriptor >= 0; }
  int64_t Size() const;

  /// The bytes read: fewer than asked only at the end of the file, and -1 on an error.
  int64_t Read(void* data, int64_t bytes);
  /// True when all was written.
  bool Write(const void* data, int64_t bytes);
  bool SeekTo(int64_t position);
  /// Waits until what was written is on the medium.
  bool Sync();

 private:
  int mDescriptor = -1;
};

}  // namespace platform
