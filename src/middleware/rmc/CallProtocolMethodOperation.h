#pragma once

#include "middleware/base/Result.h"
#include "middleware/core/Operation.h"

namespace Dideze {

/// The server's record of the request that it is running. It lives as long as the request's job.
class CallProtocolMethodOperation : public Operation {
 public:
  static constexpr uint32_t kType = 17;

  /// Makes a new attempt of the operation the manager's current one, for a scope.
  class OperationWrapper {
   public:
    [[nodiscard]] OperationWrapper(OperationManager& manager,
                                   CallProtocolMethodOperation& operation)
        : mManager(manager), mOperation(operation) {
      mOperation.InitializeForNewCallAttempt();
      mManager.OperationBegins(&mOperation);
    }
    OperationWrapper(const OperationWrapper&) = delete;
    OperationWrapper& operator=(const OperationWrapper&) = delete;
    ~OperationWrapper() { mManager.OperationEnds(&mOperation); }

   private:
    OperationManager& mManager;
    CallProtocolMethodOperation& mOperation;
  };

  CallProtocolMethodOperation() : Operation(0) {}

  uint32_t GetType() const override { return kType; }
  const char* GetClassNameString() const override { return "CallProtocolMethod"; }

  uint32_t GetAttemptCount() const { return mAttempts; }
  /// Has the request run again later, and this attempt go unanswered.
  void PostponeOperation(uint32_t delayMs) {
    mPostponed = true;
    mPostponeDelayMs = delayMs;
  }
  bool OperationIsPostponed() const { return mPostponed; }
  uint32_t GetPostponeDelay() const { return mPostponeDelayMs; }

  /// The outcome of the response.
  qResult GetResult() const { return mResult; }
  void SetResult(qResult result) { mResult = result; }

 private:
  void InitializeForNewCallAttempt() {
    ++mAttempts;
    mPostponed = false;
    mResult = Result::kSuccess;
  }
  void TraceImpl(_Event, uint32_t) const override {}

  uint32_t mAttempts = 0;
  bool mPostponed = false;
  uint32_t mPostponeDelayMs = 0;
  qResult mResult;
};

}  // namespace Dideze
