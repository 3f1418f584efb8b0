#pragma once

#include <mutex>

namespace mkdisc {

/// Macros and variables are global, so the jobs take turns at reading and running scripts.
[[nodiscard]] inline std::unique_lock<std::recursive_mutex> LockScripts() {
  static std::recursive_mutex sMutex;
  return std::unique_lock(sMutex);
}

}  // namespace mkdisc
