#include "platform/machine/NativeFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <string>

namespace platform {
namespace {

constexpr mode_t kNewFilePermissions = 0666;

int OpenForReading(const std::string& path) {
  const int descriptor = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
  if (descriptor < 0) return -1;
  struct stat status;
  if (fstat(descriptor, &status) == 0 && S_ISREG(status.st_mode)) return descriptor;
  close(descriptor);
  return -1;
}

int OpenForWriting(const std::string& path) {
  return open(path.c_str(), O_WRONLY | O_CLOEXEC | O_CREAT | O_TRUNC, kNewFilePermissions);
}

}  // namespace

NativeFile::NativeFile(std::string_view path, Mode mode)
    : mDescriptor(mode == kRead ? OpenForReading(std::string(path))
                                : OpenForWriting(std::string(path))) {}

NativeFile::~NativeFile() {
  if (IsOpen()) close(mDescriptor);
}

int64_t NativeFile::Size() const {
  struct stat status;
  return fstat(mDescriptor, &status) == 0 ? status.st_size : 0;
}

int64_t NativeFile::Read(void* data, int64_t bytes) {
  int64_t done = 0;
  while (done < bytes) {
    const ssize_t count = read(mDescriptor, static_cast<char*>(data) + done, bytes - done);
    if (count == 0) break;
    if (count < 0 && errno != EINTR) return -1;
    if (count > 0) done += count;
  }
  return done;
}

bool NativeFile::Write(const void* data, int64_t bytes) {
  int64_t done = 0;
  while (done < bytes) {
    const ssize_t count = write(mDescriptor, static_cast<const char*>(data) + done, bytes - done);
    if (count < 0 && errno != EINTR) return false;
    if (count > 0) done += count;
  }
  return IsOpen();
}

bool NativeFile::SeekTo(int64_t position) { return lseek(mDescriptor, position, SEEK_SET) >= 0; }

bool NativeFile::Sync() { return fdatasync(mDescriptor) == 0; }

}  // namespace platform
