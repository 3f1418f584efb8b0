#include "middleware/base/threads/ThreadVariable.h"

#include <atomic>

namespace Dideze {

uint32_t GetCurrentThreadID() {
  static constinit std::atomic<uint32_t> sLastID = 0;
  thread_local const uint32_t kID = ++sLastID;
  return kID;
}

}  // namespace Dideze
