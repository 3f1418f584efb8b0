#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "middleware/base/RootObject.h"

namespace Dideze {

class ObjectThread;

/// Threads that call one function over and over until they are stopped. Started and stopped by
/// their owner, on one thread at a time.
class WorkerThreads : public RootObject {
 public:
  /// `work` does a short spell of work and returns.
  explicit WorkerThreads(std::function<void()> work);
  ~WorkerThreads();

  /// Refused while running.
  bool Start(uint32_t count);
  /// Joins the threads. Refused unless running.
  bool Stop();
  uint32_t GetNbWorkers() const { return mWorkerCount; }

 private:
  void Run();

  const std::function<void()> mWork;
  std::atomic<bool> mRunning = false;
  std::atomic<uint32_t> mWorkerCount = 0;
  std::vector<std::unique_ptr<ObjectThread>> mThreads;
};

}  // namespace Dideze
