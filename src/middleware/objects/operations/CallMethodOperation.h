#pragma once

#include "middleware/objects/operations/DOOperation.h"

namespace Dideze {

/// A method call that has arrived for an object. Whoever received it calls PerformLocalCall, again
/// after each postponement, and then sends or cancels the response.
class CallMethodOperation : public OperationOfType<CallMethodOperation, OperationType::CallMethod> {
 public:
  static constexpr const char* kName = "CallMethod";

  /// `call` stands at the arguments, and outlives the operation.
  CallMethodOperation(uint16_t callID, DOHandle origin, uint32_t flags, DOHandle target,
                      uint16_t methodID, Message& call);

  /// Each attempt reads the arguments from their start.
  void PerformLocalCall();
  /// Sends nothing for a one-way call.
  void SendResponse();
  void CancelResponse() { mResponse.reset(); }

  uint16_t GetCallID() const { return mCallID; }
  uint16_t GetMethodID() const { return mMethodID; }
  uint32_t GetFlags() const { return mFlags; }
  Message& GetCallMessage() const { return mCall; }
  int32_t GetAttemptCount() const { return mAttemptCount; }

  /// For a method that cannot answer yet. It runs again after the delay.
  void PostponeOperation(int32_t delayMs);
  bool OperationIsPostponed() const { return mPostponed; }
  int32_t GetPostponeDelay() const { return mPostponeDelayMs; }

  qResult GetResult() const { return mResult; }
  /// For a method that refuses the call. No results are sent.
  void Fail(qResult outcome);
  /// The response, ready for the results. Null when the call has failed or is postponed.
  Message* PrepareSuccessMessage();

 private:
  void DispatchCall();
  qResult CheckRole(const DuplicatedObject& target) const;

  int32_t mAttemptCount = 0;
  bool mPostponed = false;
  int32_t mPostponeDelayMs = 0;
  uint16_t mCallID;
  uint16_t mMethodID;
  Message& mCall;
  uint32_t mArgumentsPosition;
  uint32_t mFlags;
  std::unique_ptr<Message> mResponse;
  qResult mResult;
};

}  // namespace Dideze
