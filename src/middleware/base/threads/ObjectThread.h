#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <thread>

#include "middleware/base/RootObject.h"
#include "middleware/base/String.h"
#include "middleware/base/Time.h"

namespace Dideze {

/// A named thread that runs one function. It is never cancelled: its owner asks the function to
/// return, and the destructor waits for that.
class ObjectThread : public RootObject {
 public:
  ObjectThread(String name, std::function<void()> work)
      : mName(std::move(name)), mWork(std::move(work)) {}
  ~ObjectThread() { Wait(kInfiniteTimeout); }

  /// Returns once the thread runs. Refused until an earlier launch has been waited for.
  bool Launch();
  /// Waits for the work to return and joins the thread. False when the time runs out first.
  bool Wait(uint32_t timeoutMs);

  const String& GetName() const { return mName; }
  /// The calling thread's object, or null on a thread of the host's.
  static ObjectThread* GetInstance();

 private:
  void Run();

  const String mName;
  const std::function<void()> mWork;
  std::atomic<bool> mReady = false;
  std::atomic<bool> mFinished = false;
  std::thread mThread;
};

/// Null on a thread of the host's.
const char* GetThreadName();

}  // namespace Dideze
