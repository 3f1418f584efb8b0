#include "engine/system/Timer.h"

#include "platform/machine/Clock.h"

using platform::Clock;

namespace {

double NanosToMs(int64_t nanos) { return static_cast<double>(nanos) / Clock::kNanosPerMilli; }

}  // namespace

int64_t SystemMs() { return Clock::Nanos() / Clock::kNanosPerMilli; }

void Timer::Start() {
  if (mRunCount++ == 0) mStartNanos = Clock::Nanos();
}

void Timer::Stop() {
  if (Running() && --mRunCount == 0) mTotalNanos += Clock::Nanos() - mStartNanos;
}

float Timer::Ms() const { return MsAt(Clock::Nanos()); }

float Timer::MsAt(int64_t nowNanos) const {
  return static_cast<float>(NanosToMs(mTotalNanos + (Running() ? nowNanos - mStartNanos : 0)));
}

void Timer::Reset() {
  const int64_t now = Clock::Nanos();
  SetLastMs(MsAt(now));
  mTotalNanos = 0;
  mStartNanos = now;
}

void Timer::Restart() {
  Reset();
  if (!Running()) mRunCount = 1;
}

void Timer::SetLastMs(float ms) {
  mLastMs = ms;
  if (ms >= mWorstMs || ++mWorstAge >= kWorstLifetime) {
    mWorstMs = ms;
    mWorstAge = 0;
  }
}

void VarTimer::Start() {
  FoldRunIntoBase();
  mRunning = true;
}

void VarTimer::Stop() {
  FoldRunIntoBase();
  mRunning = false;
}

float VarTimer::Ms() const { return static_cast<float>(MsAt(Clock::Nanos())); }

void VarTimer::Reset(float ms) {
  mBaseMs = ms;
  mBaseNanos = Clock::Nanos();
}

void VarTimer::SetSpeed(float speed) {
  FoldRunIntoBase();
  mSpeed = speed;
}

double VarTimer::MsAt(int64_t nowNanos) const {
  return mRunning ? mBaseMs + mSpeed * NanosToMs(nowNanos - mBaseNanos) : mBaseMs;
}

void VarTimer::FoldRunIntoBase() {
  const int64_t now = Clock::Nanos();
  mBaseMs = MsAt(now);
  mBaseNanos = now;
}
