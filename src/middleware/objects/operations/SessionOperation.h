#pragma once

#include <atomic>

#include "middleware/objects/operations/DOOperation.h"

namespace Dideze {

/// A station's joining or leaving. It changes no object; it only announces itself to the host.
class SessionOperation : public Operation {
 public:
  using Callback = std::atomic<void (*)(SessionOperation*)>;
  static inline Callback s_pfOperationBegin = nullptr;
  static inline Callback s_pfOperationEnd = nullptr;

  explicit SessionOperation(StationBase* station);

  StationBase* GetStation() const;
  void Begin();
  void End();

 private:
  void TraceImpl(_Event event, uint32_t flags) const override;

  DORef mStation;
};

class JoinSessionOperation
    : public OperationOfType<JoinSessionOperation, OperationType::JoinSession, SessionOperation> {
 public:
  static constexpr const char* kName = "JoinSession";
  static constexpr qResult kJoinDenied{0x8006000C};

  enum Approval { kUndecided, kPostponed, kApproved, kDenied };

  using OperationOfType::OperationOfType;

  void Approve() { mApproval = kApproved; }
  void Deny(qResult reason = kJoinDenied) {
    mApproval = kDenied;
    mResult = reason;
  }
  /// Has the host asked again after the delay.
  void Postpone(int32_t delayMs) {
    mApproval = kPostponed;
    mPostponeDelayMs = delayMs;
  }
  int32_t GetPostponeDelay() const { return mPostponeDelayMs; }
  void ClearApproval() { mApproval = kUndecided; }
  Approval GetApproval() const { return mApproval; }
  /// What a station that is refused is told.
  qResult GetResult() const { return mResult; }

 private:
  Approval mApproval = kUndecided;
  int32_t mPostponeDelayMs = 0;
  qResult mResult = kJoinDenied;
};

class LeaveSessionOperation
    : public OperationOfType<LeaveSessionOperation, OperationType::LeaveSession, SessionOperation> {
 public:
  static constexpr const char* kName = "LeaveSession";

  using OperationOfType::OperationOfType;
};

}  // namespace Dideze
