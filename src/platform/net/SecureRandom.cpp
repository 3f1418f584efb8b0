#include "platform/net/SecureRandom.h"

#include <sys/random.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>

namespace platform {

void FillSecureRandom(std::span<uint8_t> bytes) {
  while (!bytes.empty()) {
    const ssize_t filled = getrandom(bytes.data(), bytes.size(), 0);
    if (filled >= 0) {
      bytes = bytes.subspan(filled);
    } else if (errno != EINTR) {
      std::perror("getrandom");
      std::abort();
    }
  }
}

}  // namespace platform
