#include "engine/rnd/ProcCounter.h"

#include <utility>

int ProcCounter::ProcCommands() {
  if (mLocked && mCount == 0) return kProcNone;
  const int lastCount = mTriFrame ? 2 : 1;
  switch (std::exchange(mCount, mCount < lastCount ? mCount + 1 : 0)) {
    case kWholeFrame:
      return kProcAll;
    case 0:
      return kProcFirstSlice;
    case 1:
      return mTriFrame ? kProcSecondSlice : kProcSecondSlice | kProcPost;
    default:
      return kProcPost;
  }
}

void ProcCounter::SetProcAndLock(bool lock) {
  mLocked = lock;
  Restart();
}

void ProcCounter::Hold() {
  mLocked = true;
  mCount = 0;
}
