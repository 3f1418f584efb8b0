#pragma once

#include <atomic>
#include <memory>

#include "middleware/core/Core.h"
#include "middleware/core/Operation.h"
#include "middleware/core/SystemComponent.h"
#include "middleware/objects/PeerLayer.h"
#include "middleware/objects/calls/CallRegister.h"
#include "middleware/objects/operations/SafetyExecutive.h"
#include "middleware/objects/store/Selection.h"

namespace Dideze {

class DOProtocolServer;

/// The root of object duplication: it owns the store, the calls in flight and the peer layer, and
/// holds the state that everything consults before it starts work. The product facade creates and
/// destroys it, under the system lock.
class DOCore : public RootObject {
 public:
  /// The peer layer is made last and destroyed first, so it can always reach the core.
  explicit DOCore(const std::function<std::unique_ptr<PeerLayer>()>& makePeerLayer);
  ~DOCore();

  static DOCore* GetInstance() {
    return PseudoSingleton::FindInstance<DOCore>(InstanceSlot::kDOCore);
  }
  static uint32_t GetDOCoreCount() { return s_uiDOCoreCount; }

  void SetToReadyState() { mState.Initialize(); }
  void SetToTerminatingState() { mState.SetState(SystemComponent::Terminating, true); }
  void SetToTerminatedState() { mState.SetState(SystemComponent::Terminated, true); }
  void SetToCorruptedState();
  bool IsTerminated() const { return mState.GetState() == SystemComponent::Terminated; }
  bool IsCorrupted() const { return mState.GetState() == SystemComponent::Faulty; }
  bool HasStartedTermination() const {
    return mState.IsTerminating() || IsTerminated() || IsCorrupted();
  }

  void QueuePeriodicJobs() { mCallRegister.Start(); }
  void CancelPeriodicJobs() { mCallRegister.CancelPeriodicJobs(); }
  void TraceSystemState(uint32_t flags);

  /// Null while the layer is being made or destroyed.
  PeerLayer* GetPeerLayer() const { return mPeerLayer.get(); }
  SafetyExecutive& GetSafetyExecutive() { return mSafetyExecutive; }
  DOSelections& GetSelections() { return mSelections; }
  CallRegister& GetCallRegister() { return mCallRegister; }
  OperationManager& GetOperationManager() { return mOperationManager; }
  DOProtocolServer& GetDOProtocolServer() { return *mProtocolServer; }
  /// Jobs use these while they work, so that a termination can wait for them. Join processing is
  /// initialised once the station participates; fault processing is ready from the start.
  ComponentState& GetJoinProcessing() { return mJoinProcessing; }
  ComponentState& GetFaultProcessing() { return mFaultProcessing; }

 private:
  static inline std::atomic<uint32_t> s_uiDOCoreCount = 0;

  Core::Use mCore;
  SafetyExecutive mSafetyExecutive;
  DOSelections mSelections;
  OperationManager mOperationManager;
  CallRegister mCallRegister;
  std::unique_ptr<DOProtocolServer> mProtocolServer;
  ComponentState mJoinProcessing{"Join processing"};
  ComponentState mState{"DOCore state"};
  ComponentState mFaultProcessing{"Fault processing"};
  std::unique_ptr<PeerLayer> mPeerLayer;
  PseudoSingleton mSingleton{InstanceSlot::kDOCore, this};
};

/// The declaration set of the core classes: RootDO, Station, Session, IDGenerator and
/// PromotionReferee, in the order of their ids.
struct DOCoreDDLDeclarations {
  using InitDOClass = void (*)(uint32_t id);

  /// The two classes that the session layer implements.
  static void Register(InitDOClass station, InitDOClass session);
};

}  // namespace Dideze
