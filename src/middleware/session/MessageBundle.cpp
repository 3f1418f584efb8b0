#include "middleware/session/MessageBundle.h"

#include "middleware/core/Scheduler.h"
#include "middleware/replication/ReplicationLayer.h"
#include "middleware/session/Station.h"
#include "middleware/transport/RootTransport.h"

namespace Dideze {

BundlingPolicy* BundlingPolicy::GetInstance() {
  return ReplicationLayer::Find(&ReplicationLayer::bundlingPolicy);
}

void BundlingPolicy::Enable() {
  ScopedCS lock(Scheduler::SystemLock());
  if (mFlushJob) return;
  mFlushJob =
      MakeRef<MethodCallJob<PeriodicJob>>("Station::FlushAllBundles", Station::FlushAllBundles);
  mFlushJob->SetPeriod(mMaximumDelayMs);
  Scheduler::GetInstance()->Queue(mFlushJob);
}

void BundlingPolicy::Disable() {
  ScopedCS lock(Scheduler::SystemLock());
  if (!mFlushJob) return;
  Stream::GetSettings(StreamType::Replication)->bundling.Disable();
  Scheduler::GetInstance()->Cancel(std::exchange(mFlushJob, {}).Get());
  Station::FlushAllBundles();
}

void MessageBundle::Add(Message& message, uint32_t flags) {
  if (IsEmpty()) {
    mStartTime = Time::GetTime();
    mBundle << MessageType::MESSAGE_BUNDLE;
  }
  mSendFlags |= flags;
  mBundle.AppendMessage(message);
}

bool MessageBundle::MustFlushBefore(const Message& message, uint32_t flags) const {
  constexpr uint32_t kWouldOvertake = EndPoint::kFlushNow | EndPoint::kReliable;
  return !IsEmpty() && ((flags & kWouldOvertake) == kWouldOvertake || SizeWillBeExceeded(message));
}

bool MessageBundle::MustFlushNow() const {
  return !IsEmpty() && (TimeIsExpired() || mBundle.GetLength() > GetMaximumSize());
}

bool MessageBundle::TimeIsExpired() const {
  return Time::GetTime() - mStartTime > BundlingPolicy::GetInstance()->GetMaximumDelay();
}

uint32_t MessageBundle::GetMaximumSize() {
  return std::min(RootTransport::kMTU, BundlingPolicy::GetInstance()->GetMaximumSize());
}

bool MessageBundle::SizeWillBeExceeded(const Message& message) const {
  return mBundle.GetLength() + message.GetLength() > GetMaximumSize();
}

qResult MessageBundle::Send(EndPoint* endPoint) {
  if (IsEmpty()) return Result::kSuccess;
  Message terminator;
  mBundle.AppendMessage(terminator);
  const qResult result = ObjDupProtocol::Send(endPoint, mBundle, std::exchange(mSendFlags, 0));
  mBundle.Clear();
  return result;
}

}  // namespace Dideze
