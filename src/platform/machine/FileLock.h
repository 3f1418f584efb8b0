#pragma once

#include <string>
#include <string_view>

namespace platform {

/// A mark that one program at a time can hold. The system takes it back when that program ends,
/// however it ends.
class FileLock {
 public:
  /// The path of the file that stands for the mark. Nothing is held yet.
  explicit FileLock(std::string_view path) : mPath(path) {}
  FileLock(const FileLock&) = delete;
  FileLock& operator=(const FileLock&) = delete;
  ~FileLock();

  /// False while another program holds it. True also where files cannot be locked.
  bool Acquire();

 private:
  std::string mPath;
  int mDescriptor = -1;
};

}  // namespace platform
