#include "platform/machine/Thread.h"

#include <pthread.h>
#include <unistd.h>

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <string>
#include <thread>

#include "platform/machine/Clock.h"

namespace platform {

struct Thread::State {
  std::mutex mutex;
  std::condition_variable changed;
  bool woken = false;
  std::atomic<bool> stopRequested = false;
  std::atomic<bool> finished = false;
  std::thread thread;
};

Thread::Thread(std::string_view name, std::function<void(Thread&)> body)
    : mState(std::make_unique<State>()) {
  constexpr size_t kMaxNameLength = 15;
  mState->thread = std::thread(
      [this, name = std::string(name.substr(0, kMaxNameLength)), body = std::move(body)] {
        pthread_setname_np(pthread_self(), name.c_str());
        body(*this);
        mState->finished = true;
      });
}

Thread::~Thread() {
  RequestStop();
  mState->thread.join();
}

void Thread::RequestStop() {
  mState->stopRequested = true;
  Wake();
}

bool Thread::StopRequested() const { return mState->stopRequested; }

bool Thread::IsFinished() const { return mState->finished; }

bool Thread::Rest(int64_t nanos) {
  std::unique_lock lock(mState->mutex);
  mState->changed.wait_for(lock, std::chrono::nanoseconds(nanos),
                           [this] { return mState->woken || StopRequested(); });
  mState->woken = false;
  return !StopRequested();
}

void Thread::Wake() {
  const std::lock_guard lock(mState->mutex);
  mState->woken = true;
  mState->changed.notify_one();
}

bool IsMainThread() {
  thread_local const bool kIsMain = gettid() == getpid();
  return kIsMain;
}

void SleepUntil(int64_t nanos) {
  const int64_t remaining = nanos - Clock::Nanos();
  if (remaining <= 0) return;
  if (Clock::IsStepped()) {
    Clock::Step(remaining);
  } else {
    std::this_thread::sleep_for(std::chrono::nanoseconds(remaining));
  }
}

}  // namespace platform
