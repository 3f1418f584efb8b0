#include "middleware/core/WorkerThreads.h"

#include "middleware/base/threads/ObjectThread.h"

namespace Dideze {

WorkerThreads::WorkerThreads(std::function<void()> work) : mWork(std::move(work)) {}

WorkerThreads::~WorkerThreads() { Stop(); }

bool WorkerThreads::Start(uint32_t count) {
  if (mRunning.exchange(true)) return false;
  mWorkerCount = count;
  for (uint32_t id = 1; id <= count; ++id) {
    mThreads.push_back(std::make_unique<ObjectThread>(String::Formatted("WorkerThread ID %d", id),
                                                      [this] { Run(); }));
    mThreads.back()->Launch();
  }
  return true;
}

bool WorkerThreads::Stop() {
  if (!mRunning.exchange(false)) return false;
  mThreads.clear();
  mWorkerCount = 0;
  return true;
}

void WorkerThreads::Run() {
  while (mRunning) mWork();
}

}  // namespace Dideze
