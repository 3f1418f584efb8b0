#pragma once

#include <vector>

#include "engine/system/Symbol.h"
#include "engine/system/Timer.h"

class DataArray;

/// What one part of the program takes of each frame, and what it may take.
struct BudgetTimer : Timer {
  Symbol name;
  float budgetMs = 0;  ///< Zero for none.
  bool drawn = false;  ///< Whether the renderer shows a bar for it.
};

/// Charges the rest of a scope to a budget timer: `AutoTimer timer("world");`. The timers are those
/// that the configuration lists; any other name measures nothing. Main thread only.
class AutoTimer {
 public:
  explicit AutoTimer(Timer* timer);
  explicit AutoTimer(Symbol name) : AutoTimer(GetTimer(name)) {}
  ~AutoTimer();
  AutoTimer(const AutoTimer&) = delete;
  AutoTimer& operator=(const AutoTimer&) = delete;

  /// Reads `(timers (NAME (budget MS) (drawn BOOL))...)`, which may be null.
  static void Init(const DataArray* config);
  static void Terminate();
  /// Ends every timer's measurement; once a frame.
  static void ResetTimers();

  /// Null when there is no such timer. Valid until Terminate.
  static BudgetTimer* GetTimer(Symbol name);
  static const std::vector<BudgetTimer>& Timers() { return sTimers; }

 private:
  static std::vector<BudgetTimer> sTimers;

  Timer* mTimer = nullptr;
};

/// Measures something long, such as loading a song; the option "profile" logs how long it took.
class Profiler {
 public:
  explicit Profiler(Symbol name) : mName(name) {}

  void Start() { mTimer.Restart(); }
  /// Does nothing unless started.
  void Stop();

 private:
  Symbol mName;
  Timer mTimer;
};
