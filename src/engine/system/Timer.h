#pragma once

#include <cstdint>

/// Milliseconds since the program started.
int64_t SystemMs();

/// A stopwatch on the platform's clock, which remembers its last and worst measurements.
/// Starts and stops nest: only the outermost pair acts.
class Timer {
 public:
  void Start();
  void Stop();
  bool Running() const { return mRunCount > 0; }

  /// The time measured so far, the running span included.
  float Ms() const;

  /// Ends a measurement: it becomes the last one, and the reading is zero. A running timer runs on.
  void Reset();
  /// Resets, and starts the timer if it is stopped.
  void Restart();

  float LastMs() const { return mLastMs; }
  /// The longest of the recent measurements.
  float WorstMs() const { return mWorstMs; }
  void SetLastMs(float ms);

 private:
  /// How many measurements a peak outlasts: ten seconds of frames.
  static constexpr int kWorstLifetime = 600;

  float MsAt(int64_t nowNanos) const;

  int64_t mStartNanos = 0;
  int64_t mTotalNanos = 0;
  int mRunCount = 0;
  float mLastMs = 0;
  float mWorstMs = 0;
  int mWorstAge = 0;
};

/// A stopwatch whose reading can be set and whose speed can change: the clock of a stream that
/// seeks or is slowed down.
class VarTimer {
 public:
  /// Does nothing to a running timer, so one Stop always stops it.
  void Start();
  void Stop();
  bool Running() const { return mRunning; }

  float Ms() const;
  void Reset(float ms);

  float Speed() const { return mSpeed; }
  void SetSpeed(float speed);

 private:
  double MsAt(int64_t nowNanos) const;
  void FoldRunIntoBase();

  double mBaseMs = 0;
  int64_t mBaseNanos = 0;
  float mSpeed = 1;
  bool mRunning = false;
};
