#pragma once

#include "middleware/core/Job.h"
#include "middleware/transport/Message.h"

namespace Dideze {

/// Whether, and within what limits, the messages to one station travel together. Off until the host
/// enables it. Owned by the ReplicationLayer; used under the system lock.
class BundlingPolicy {
 public:
  /// Unreliable messages also go into the reliable bundle.
  static constexpr uint32_t kAlwaysReliable = 1;

  /// Null without a core.
  static BundlingPolicy* GetInstance();

  bool IsEnabled() const { return static_cast<bool>(mFlushJob); }
  void Enable();
  /// Sends what is waiting.
  void Disable();

  bool FlagIsSet(uint32_t flags) const { return (mFlags & flags) == flags; }
  int32_t GetMaximumDelay() const { return mMaximumDelayMs; }
  uint32_t GetMaximumSize() const { return mMaximumSize; }

 private:
  uint32_t mFlags = kAlwaysReliable;
  int32_t mMaximumDelayMs = 75;
  uint32_t mMaximumSize = UINT32_MAX;
  Ref<PeriodicJob> mFlushJob;
};

/// The messages that wait to leave for one station. Owned by that Station.
class MessageBundle {
 public:
  /// `flags` are the send options of an EndPoint.
  void Add(Message& message, uint32_t flags);
  bool MustFlushBefore(const Message& message, uint32_t flags) const;
  bool MustFlushNow() const;
  /// Leaves the bundle empty. An empty one sends nothing.
  qResult Send(EndPoint* endPoint);

 private:
  static uint32_t GetMaximumSize();
  bool IsEmpty() const { return mBundle.GetPayloadSize() == 0; }
  bool TimeIsExpired() const;
  bool SizeWillBeExceeded(const Message& message) const;

  Message mBundle;
  Time mStartTime;
  uint32_t mSendFlags = 0;
};

}  // namespace Dideze
