#include "platform/machine/Entropy.h"

#include <sys/random.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>

namespace platform {

void FillWithEntropy(std::span<uint8_t> bytes) {
  while (!bytes.empty()) {
    const ssize_t count = getrandom(bytes.data(), bytes.size(), 0);
    if (count >= 0) {
      bytes = bytes.subspan(count);
    } else if (errno != EINTR) {
      // Going on would hand out secrets that can be guessed.
      std::perror("The system's random source failed");
      std::abort();
    }
  }
}

}  // namespace platform
