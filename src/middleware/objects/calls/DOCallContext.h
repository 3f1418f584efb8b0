#pragma once

#include <memory>

#include "middleware/core/CallContext.h"
#include "middleware/objects/store/DORef.h"

namespace Dideze {

/// A call on a duplicated object, routed by its flags. The caller owns it; while the call is in
/// flight the call register holds it too, so one made with MakeRef need not be kept.
class DOCallContext : public CallContext {
 public:
  enum Type { kMethodCall, kFetch, kMigration };

  // The flags, which travel with a method call.
  static constexpr uint32_t NotCancellable = 0x0001;
  /// Succeeds once it is sent, and is not answered. Only such a call may have several targets.
  static constexpr uint32_t OneWay = 0x0004;
  static constexpr uint32_t Unreliable = 0x0008;
  static constexpr uint32_t Unbundled = 0x0010;
  static constexpr uint32_t Synchronous = 0x0020;
  static constexpr uint32_t RequireMaster = 0x0040;
  /// The callee must be the master, with no migration in progress.
  static constexpr uint32_t RequireAuthority = 0x0080;
  static constexpr uint32_t RetryOnRoleChange = 0x0100;
  static constexpr uint32_t ToAllDuplicas = 0x0200;
  static constexpr uint32_t ToMaster = 0x0400;
  static constexpr uint32_t ToTargetStation = 0x0800;
  /// All but the local one.
  static constexpr uint32_t ToAllStations = 0x1000;
  static constexpr uint32_t ToLocalStation = 0x2000;
  static constexpr uint32_t SendOption2 = 0x4000;
  static constexpr uint32_t kRoutingFlags =
      ToAllDuplicas | ToMaster | ToTargetStation | ToAllStations | ToLocalStation;

  // The outcomes.
  static constexpr qResult Success{0x00060001};
  static constexpr qResult CallPostponed{0x00060002};
  static constexpr qResult UnknownOutcome{0x80010001};
  static constexpr qResult ErrorAccessDenied{0x80010006};
  static constexpr qResult ErrorInvalidParameters{0x8001000A};
  static constexpr qResult ErrorStationNotReached{0x80060001};
  static constexpr qResult ErrorTargetStationDisconnect{0x80060002};
  static constexpr qResult ErrorLocalStationLeaving{0x80060003};
  static constexpr qResult ErrorObjectNotFound{0x80060004};
  static constexpr qResult ErrorInvalidRole{0x80060005};
  static constexpr qResult ErrorCallTimeout{0x80060006};
  static constexpr qResult ErrorRMCDispatchFailed{0x80060007};
  static constexpr qResult ErrorMigrationInProgress{0x80060008};
  static constexpr qResult ErrorNoAuthority{0x80060009};
  static constexpr qResult kErrorNoTarget{0x8006000A};

  static const char* GetOutcomeString(qResult outcome);

  virtual Type GetType() const = 0;
  /// The id on the wire; 0 while the call is not registered.
  uint16_t GetCallID() const { return mCallID; }
  DOHandle GetSourceStation() const { return mSourceStation; }
  DOHandle GetTargetObject() const { return mTargetObject.GetHandle(); }
  /// Of a call that awaits an answer, the station that is to give it.
  DOHandle GetTargetStation() const { return mTargetStation.GetHandle(); }
  /// Also sets or clears ToTargetStation.
  void SetTargetStation(DOHandle station);
  /// 0, 1, or 2 for several.
  uint32_t GetTargetCount() const;
  bool FlagsAreValid() const override;

  /// Completes a fetch or a migration with what `station` has reported.
  void SignalOutcome(DOHandle station, qResult outcome);
  /// The target station is lost.
  void ProcessFault() { InternalCancel(CallFailure, ErrorTargetStationDisconnect); }
  /// A call that is NotCancellable is waited for instead, and the result is false.
  bool Cancel(_State state = CallCancelled) { return InternalCancel(state, UnknownOutcome); }
  bool InternalCancel(_State state, qResult outcome);
  virtual void Trace(uint32_t flags) const;

 protected:
  DOCallContext(DOHandle targetStation, bool synchronous);

  /// Marks the call as in progress. Refused while another is, and without a core.
  bool Start(DOHandle targetObject);
  /// The first step of each concrete destructor: abandons the call and waits for other holders.
  void PrepareForDestruction();
  virtual void ProcessOutcome(DOHandle /*station*/, qResult /*outcome*/) {}
  void ProcessCallCompletion() override;

  DORef& GetTargetObjectRef() { return mTargetObject; }
  const DORef& GetTargetObjectRef() const { return mTargetObject; }
  /// Records who is to answer, without changing the flags.
  void ExpectAnswerFrom(DOHandle station) { mTargetStation = station; }

 private:
  friend class CallRegister;

  uint16_t mCallID = 0;
  DOHandle mSourceStation;
  DORef mTargetStation;
  DORef mTargetObject;
};

/// A call that sends a message of its own.
class ActiveDOCallContext : public DOCallContext {
 public:
  /// Null when no call is being prepared.
  Message* GetCallMessage() const { return mCallMessage.get(); }
  /// False when the call has failed already. Then waits, if the call is Synchronous.
  bool PerformCallAndWait();

 protected:
  using DOCallContext::DOCallContext;

  void SetCallMessage(std::unique_ptr<Message> message) { mCallMessage = std::move(message); }
  bool PerformCall();
  /// Whether the call that was started has succeeded; true at once unless it is Synchronous.
  bool WaitIfSynchronous() const;
  virtual qResult SendCallMessage(Message& message);

 private:
  uint32_t GetSendOptions() const;
  bool SendToSingleTargets(Message& message);
  bool SendCallMessageToStation(Message& message, DOHandle station);

  std::unique_ptr<Message> mCallMessage;
};

}  // namespace Dideze
