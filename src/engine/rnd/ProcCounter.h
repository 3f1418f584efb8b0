#pragma once

/// The share of the world's work that falls on a frame, as bits.
enum ProcCommand : int {
  kProcNone = 0,
  kProcFirstSlice = 1,   ///< Draw the first part of the world.
  kProcPost = 2,         ///< Post-process the world and show it.
  kProcSecondSlice = 4,  ///< Draw the rest of the world.
  kProcAll = 7,
};

/// Spreads each picture of the world over a cycle of two or three frames. The renderer owns one.
class ProcCounter {
 public:
  /// The ProcCommand bits of the next frame.
  int ProcCommands();

  /// Restarts the cycle. While locked, one whole frame is followed by frames that do nothing.
  void SetProcAndLock(bool lock);
  bool ProcAndLock() const { return mLocked; }
  /// Locks without another whole frame, so that the last picture stays.
  void Hold();
  /// The next frame does everything, and the cycle begins after it.
  void Restart() { mCount = kWholeFrame; }
  void SetTriFrame(bool triFrame) { mTriFrame = triFrame; }

 private:
  static constexpr int kWholeFrame = -1;

  int mCount = 0;
  bool mLocked = false;
  bool mTriFrame = false;
};
