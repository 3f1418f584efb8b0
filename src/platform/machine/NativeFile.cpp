#include "platform/machine/NativeFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <string>

namespace platform {
namespace {

std::FILE* OpenRegularFile(const std::string& path) {
  const int descriptor = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
  if (descriptor < 0) return nullptr;
  struct stat status;
  const bool isRegular = fstat(descriptor, &status) == 0 && S_ISREG(status.st_mode);
  std::FILE* file = isRegular ? fdopen(descriptor, "rb") : nullptr;
  if (!file) close(descriptor);
  return file;
}

}  // namespace

NativeFile::NativeFile(std::string_view path, Mode mode) {
  const std::string name(path);
  mFile = mode == kRead ? OpenRegularFile(name) : std::fopen(name.c_str(), "wbe");
}

NativeFile::~NativeFile() {
  if (mFile) std::fclose(mFile);
}

int64_t NativeFile::Size() const {
  struct stat status;
  return mFile && fstat(fileno(mFile), &status) == 0 ? status.st_size : 0;
}

int64_t NativeFile::Read(void* data, int64_t bytes) {
  if (!mFile) return -1;
  const size_t count = bytes > 0 ? fread_unlocked(data, 1, bytes, mFile) : 0;
  return ferror_unlocked(mFile) ? -1 : static_cast<int64_t>(count);
}

bool NativeFile::Write(const void* data, int64_t bytes) {
  return mFile && (bytes <= 0 || fwrite_unlocked(data, bytes, 1, mFile) == 1);
}

bool NativeFile::SeekTo(int64_t position) {
  return mFile && fseeko(mFile, position, SEEK_SET) == 0;
}

bool NativeFile::Flush() { return mFile && std::fflush(mFile) == 0; }

bool NativeFile::Sync() { return Flush() && fdatasync(fileno(mFile)) == 0; }

}  // namespace platform
