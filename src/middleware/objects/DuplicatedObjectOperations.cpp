#include "middleware/base/SystemError.h"
#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/Scheduler.h"
#include "middleware/objects/DOCore.h"
#include "middleware/objects/DuplicatedObject.h"
#include "middleware/objects/ObjectMessages.h"
#include "middleware/objects/StationBase.h"
#include "middleware/objects/calls/FetchContext.h"
#include "middleware/objects/services/DOProtocolServer.h"

namespace Dideze {
namespace {

/// Callbacks of a priority beyond this run outside the object's own hooks, and the others inside.
constexpr int32_t kObjectHookPriority = OperationCallback::kMaxPriority / 2;
constexpr uint32_t kOrphanFetchTimeoutMs = 30'000;

bool IsLeaving(DOHandle handle) {
  const RefTemplate<StationBase> station(handle);
  return station && station->GetState() == StationBase::Leaving;
}

}  // namespace

OperationManager* DuplicatedObject::GetOperationManager() {
  DOCore* core = DOCore::GetInstance();
  return core ? &core->GetOperationManager() : nullptr;
}

Operation* DuplicatedObject::GetCurrentOperation() {
  const OperationManager* manager = GetOperationManager();
  return manager ? manager->GetCurrentOperation() : nullptr;
}

CallMethodOperation* DuplicatedObject::GetCurrentCall() {
  return CallMethodOperation::DynamicCast(GetCurrentOperation());
}

DOHandle DuplicatedObject::GetCaller() { return DOClass::GetCaller(); }

bool DuplicatedObject::ExecuteOperation(DOOperation& operation) {
  ScopedCS lock(Scheduler::SystemLock());
  const DOCore* core = DOCore::GetInstance();
  if (!core) return false;
  TestInvariants();
  if (!AdmitOperation(operation)) {
    if (operation.GetType() == OperationType::AddToStore) {
      CallRegister::GetInstanceRef().SignalRelevantFetchContextes(mHandle,
                                                                  DOCallContext::ErrorAccessDenied);
    }
    return false;
  }

  const DOHandle station = operation.GetImplicitStationConnection();
  if (!station.IsValid()) return RunOperation(operation);
  PeerLayer* peers = core->GetPeerLayer();
  const PeerLayer::Connection connection =
      peers ? peers->ConnectStation(station) : PeerLayer::kRefused;
  if (connection == PeerLayer::kConnected) return RunOperation(operation);
  if (connection == PeerLayer::kRefused) return false;
  peers->QueueOperation(station, operation.Clone());
  return true;
}

bool DuplicatedObject::AdmitOperation(DOOperation& operation) {
  if (!SafetyExecutive::GetInstance()->CheckOperationValidity(operation)) {
    SystemError::SignalError(SystemError::kAccessDenied);
    operation.Trace(TraceLog::kOperations);
    return false;
  }
  const auto* change = ChangeMasterStationOperation::DynamicCast(&operation);
  return !(change && IgnoresChange(*change)) && ValidOperation(&operation);
}

bool DuplicatedObject::ValidOperation(DOOperation* operation) {
  if (!DOCore::GetInstance()->HasStartedTermination()) return true;
  const auto* change = ChangeMasterStationOperation::DynamicCast(operation);
  const bool takesObjectOn = operation->GetType() == OperationType::FaultRecovery ||
                             operation->GetType() == OperationType::AddToStore ||
                             (change && change->IsAPromotion());
  if (takesObjectOn) SystemError::SignalError(SystemError::kInvalidOperation);
  return !takesObjectOn;
}

bool DuplicatedObject::RunOperation(DOOperation& operation) {
  OperationManager& manager = *GetOperationManager();
  manager.PushOperation(&operation);
  manager.InvokeCallbacks(-OperationCallback::kMaxPriority, -kObjectHookPriority - 1, &operation);
  CallOperationOnDatasets(operation, Operation::Begin);
  OperationBegin(&operation);
  operation.Trace(Operation::Begin);
  manager.InvokeCallbacks(-kObjectHookPriority + 1, -1, &operation);

  const bool result = ExecuteOperationImpl(operation);

  manager.InvokeCallbacks(1, kObjectHookPriority - 1, &operation);
  CallOperationOnDatasets(operation, Operation::End);
  OperationEnd(&operation);
  operation.Trace(Operation::End);
  manager.InvokeCallbacks(kObjectHookPriority + 1, OperationCallback::kMaxPriority, &operation);
  manager.PopOperation();
  TestInvariants();
  return result;
}

void DuplicatedObject::CallOperationOnDatasets(DOOperation& operation, Operation::_Event event) {
  if (operation.CallsBackOnDataSet())
    GetDOClass()->CallOperationOnDatasets(*this, operation, event);
}

bool DuplicatedObject::ExecuteOperationImpl(DOOperation& operation) {
  if (operation.GetType() == OperationType::Match) return true;
  DispatchEvent(operation);
  if (std::exchange(mMustReconnect, false)) ConnectOrphanDuplica();
  const auto* recovery = FaultRecoveryOperation::DynamicCast(&operation);
  return !recovery || FaultRecoveryImpl(*recovery);
}

void DuplicatedObject::ExecAddToStore(const AddToStoreOperation& operation) {
  if (Message* discovery = operation.GetDiscoveryMessage()) {
    GetDOClass()->SpecificExtractDSFromDiscoveryMessage(*this, *discovery);
  }
  if (!operation.IsAsMaster()) Refresh();
  if (HasMainReference()) {
    Join(&DOSelections::GetAll);
    InitDO();
  } else {
    AcquireMainReference();
  }
  if (mHandle == GetMasterStation()) AcquireReferenceToMaster();
  if (!operation.IsAsMaster()) {
    CallRegister::GetInstanceRef().SignalRelevantFetchContextes(mHandle, DOCallContext::Success);
  }
}

void DuplicatedObject::ExecRemoveFromStore(const RemoveFromStoreOperation& operation) {
  if (operation.Propagates()) {
    const PeerLayer* peers = DOCore::GetInstance()->GetPeerLayer();
    if (peers && !peers->SessionIsTerminating()) {
      SendToAllDuplicas(*ObjectMessages::CreateDeleteMessage(mHandle), EndPoint::kReliable);
    }
    mDuplicationSet.Clear();
  }
  ReleaseMainReference();
}

void DuplicatedObject::ExecUpdateDataSet(const UpdateDataSetOperation& operation) {
  const uint8_t index = operation.GetDataSetIndex();
  if (operation.IsWholeObject()) {
    GetDOClass()->SpecificExtractDSFromDiscoveryMessage(*this, operation.GetMessage());
  } else if (!GetDOClass()->SpecificExtractADataset(*this, operation.GetMessage(), index)) {
    _QLOG(EventLog::Fatal, "Received an update message for an invalid DataSet (%d)", index);
  }
}

void DuplicatedObject::ExecChangeDupSet(const ChangeDupSetOperation& operation) {
  const DOHandle target = operation.GetTargetStation();
  if (!operation.IsAnAddition()) {
    RemoveFromDuplicationSet(target);
    if (operation.GetContext() != DupSetChange::StationLeaving) {
      static_cast<RootDO*>(this)->RemoveFromCachedDuplicationSet_OnDuplicas(target);
    }
    return;
  }
  // An addition that has waited for its connection may find the object deleted, or moved away.
  const RefTemplate<StationBase> station(target);
  if (!station || !HasMainReference() || !IsADuplicationMaster()) return;
  CreateDuplicaOn(*station, operation.GetMigrationCallID());
  AddToDuplicationSet(target);
}

void DuplicatedObject::CreateDuplicaOn(StationBase& station, uint16_t migrationCallID) {
  Message datasets;
  GetDOClass()->SpecificAddDSToDiscoveryMessage(*this, station, datasets);
  const auto request = ObjectMessages::CreateDOProtocolMessage();
  if (migrationCallID == 0) {
    DOProtocolClient::CreateDuplica_PrepareRequest(*request, mHandle, GetMasterStation(),
                                                   GetMasterVersion(), *datasets.GetBuffer());
  } else {
    qList<DOHandle> locations;
    FillDuplicaStationsList(&locations);
    DOProtocolClient::CreateAndPromoteDuplica_PrepareRequest(*request, migrationCallID, mHandle,
                                                             GetMasterStation(), GetMasterVersion(),
                                                             *datasets.GetBuffer(), locations);
  }
  station.Send(*request, EndPoint::kReliable);
}

bool DuplicatedObject::ConnectOrphanDuplica() {
  if (IsLeaving(GetMasterStation()) || IsLeaving(StationBase::GetLocalStation())) return false;
  const auto fetch = MakeRef<FetchContext>(GetMasterStation());
  fetch->SetDeadline(Time::ConvertTimeoutToDeadline(kOrphanFetchTimeoutMs));
  if (!IsAWellKnownDO()) fetch->DeleteOrphanOnFailure();
  return fetch->FetchDuplica(mHandle);
}

}  // namespace Dideze
