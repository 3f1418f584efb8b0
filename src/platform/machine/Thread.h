#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string_view>

namespace platform {

/// A named thread. Destroying it asks it to stop and waits until it has.
class Thread {
 public:
  /// Runs `body` at once; it should return soon after `StopRequested` turns true.
  Thread(std::string_view name, std::function<void(Thread&)> body);
  ~Thread();

  void RequestStop();
  bool StopRequested() const;
  /// True once the body has returned.
  bool IsFinished() const;

  /// For the body: rests for a span of the machine's own time, or until woken or asked to stop.
  /// False when asked to stop.
  bool Rest(int64_t nanos);
  /// Ends the current rest, or else the next one.
  void Wake();

 private:
  struct State;
  std::unique_ptr<State> mState;
};

/// True on the thread that the program started with.
bool IsMainThread();

/// Returns once `Clock::Nanos()` has reached the time. A stepped clock is moved there instead.
void SleepUntil(int64_t nanos);

}  // namespace platform
