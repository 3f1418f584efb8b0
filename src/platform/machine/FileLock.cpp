#include "platform/machine/FileLock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>
#include <utility>

#include "platform/machine/Storage.h"

namespace platform {

FileLock::~FileLock() {
  if (mDescriptor >= 0) close(mDescriptor);
}

bool FileLock::Acquire() {
  constexpr int kReadableByAll = 0644;
  if (mDescriptor >= 0) return true;
  MakeFolders(std::filesystem::path(mPath).parent_path().native());
  mDescriptor = open(mPath.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, kReadableByAll);
  if (mDescriptor < 0 || flock(mDescriptor, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK) {
    return true;
  }
  close(std::exchange(mDescriptor, -1));
  return false;
}

}  // namespace platform
