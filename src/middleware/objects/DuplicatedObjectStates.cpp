#include "middleware/base/diagnostics/Log.h"
#include "middleware/objects/DuplicatedObject.h"
#include "middleware/objects/StationBase.h"

namespace Dideze {
namespace {

using State = StateMachine::State;

/// The signal of an event tells its class.
template <class T>
const T& As(const StateMachine::QEvent& event) {
  return static_cast<const T&>(event);
}

bool IsLocal(const StateMachine::QEvent& event) {
  return As<DOOperation>(event).GetOrigin() == StationBase::GetLocalStation();
}

/// A call writes its response into its operation, which the machine hands round as a constant.
State DispatchCall(const DOClass& description) {
  description.DispatchRMCCall(
      *CallMethodOperation::DynamicCast(DuplicatedObject::GetCurrentOperation()));
  return StateMachine::kHandled;
}

}  // namespace

void DuplicatedObject::Join(Selection& (DOSelections::*selection)()) {
  Selection& members = (DOSelections::GetInstance()->*selection)();
  if (GetDOID() != DOID{0} && !members.Contains(mHandle)) members.Add(this);
}

void DuplicatedObject::Leave(Selection& (DOSelections::*selection)()) {
  Selection& members = (DOSelections::GetInstance()->*selection)();
  if (members.Find(mHandle) == this) members.Remove(mHandle);
}

State DuplicatedObject::SetInitialState(const QEvent&) {
  return StateMachine::SetInitialState(&DuplicatedObject::ValidState);
}

State DuplicatedObject::InvalidState(const QEvent&) { return &DuplicatedObject::TopState; }

State DuplicatedObject::ValidState(const QEvent& event) {
  if (event.GetSignal() == kInitSignal) {
    return StateMachine::SetInitialState(&DuplicatedObject::InitialState);
  }
  if (event.GetSignal() < kFirstUserSignal) return &DuplicatedObject::TopState;
  Trace(TraceLog::kAlways);
  return StaticStateTransition(&DuplicatedObject::InvalidState);
}

State DuplicatedObject::InitialState(const QEvent& event) {
  switch (event.GetSignal()) {
    case OperationType::CreateMaster: {
      const auto& creation = As<CreateMasterOperation>(event);
      if (creation.GetDOID() == DOID{0}) {
        return StaticStateTransition(&DuplicatedObject::UnidentifiedMasterState);
      }
      mHandle.SetDOID(creation.GetDOID());
      mMaster = creation.GetMaster();
      return StaticStateTransition(&DuplicatedObject::UnpublishedMasterState);
    }
    case OperationType::AddToStore:
      if (As<AddToStoreOperation>(event).IsAsMaster()) break;
      ExecAddToStore(As<AddToStoreOperation>(event));
      return StaticStateTransition(IsLocal(event) ? &DuplicatedObject::OrphanDuplicaState
                                                  : &DuplicatedObject::InStoreDuplicaState);
  }
  return &DuplicatedObject::ValidState;
}

State DuplicatedObject::DuplicationMasterState(const QEvent& event) {
  switch (event.GetSignal()) {
    case kEntrySignal:
      if (!HasEnteredStore()) Join(&DOSelections::GetAll);
      Join(&DOSelections::GetMasters);
      return kHandled;
    case kExitSignal:
      Leave(&DOSelections::GetMasters);
      return kHandled;
    case OperationType::CallMethod:
      return DispatchCall(*GetDOClass());
    case OperationType::ChangeDupSet:
      ExecChangeDupSet(As<ChangeDupSetOperation>(event));
      return kHandled;
  }
  return &DuplicatedObject::ValidState;
}

State DuplicatedObject::UnpublishedMasterState(const QEvent& event) {
  if (event.GetSignal() == OperationType::AddToStore &&
      As<AddToStoreOperation>(event).IsAsMaster()) {
    ExecAddToStore(As<AddToStoreOperation>(event));
    return StaticStateTransition(&DuplicatedObject::InStoreMasterState);
  }
  return &DuplicatedObject::DuplicationMasterState;
}

State DuplicatedObject::UnidentifiedMasterState(const QEvent& event) {
  if (event.GetSignal() == kExitSignal) {
    Join(&DOSelections::GetAll);
    Join(&DOSelections::GetMasters);
    return kHandled;
  }
  return &DuplicatedObject::UnpublishedMasterState;
}

State DuplicatedObject::InStoreMasterState(const QEvent& event) {
  switch (event.GetSignal()) {
    case kEntrySignal:
      mFlags |= kEnteredStore;
      return kHandled;
    case OperationType::RemoveFromStore:
      ExecRemoveFromStore(As<RemoveFromStoreOperation>(event));
      return StaticStateTransition(&DuplicatedObject::DeletedMasterState);
    case OperationType::ChangeMasterStation:
      ExecChangeMasterStation(As<ChangeMasterStationOperation>(event));
      if (IsADuplicationMaster()) return kHandled;
      return StaticStateTransition(&DuplicatedObject::ConnectedDuplicaState);
  }
  return &DuplicatedObject::DuplicationMasterState;
}

// A deleted master returns to the store in the way that a new one enters it.
State DuplicatedObject::DeletedMasterState(const QEvent& event) {
  return UnpublishedMasterState(event);
}

State DuplicatedObject::DuplicaState(const QEvent& event) {
  switch (event.GetSignal()) {
    case kEntrySignal:
      Join(&DOSelections::GetDuplicas);
      return kHandled;
    case kExitSignal:
      Leave(&DOSelections::GetDuplicas);
      return kHandled;
    case OperationType::FaultRecovery:
      return kHandled;
    case OperationType::CallMethod:
      return DispatchCall(*GetDOClass());
    case OperationType::UpdateDataSet:
      ExecUpdateDataSet(As<UpdateDataSetOperation>(event));
      return kHandled;
    case OperationType::ChangeDupSet:
      ExecChangeDupSet(As<ChangeDupSetOperation>(event));
      return kHandled;
  }
  return &DuplicatedObject::ValidState;
}

State DuplicatedObject::InStoreDuplicaState(const QEvent& event) {
  switch (event.GetSignal()) {
    case kEntrySignal:
      mFlags |= kEnteredStore;
      return kHandled;
    case OperationType::RemoveFromStore:
      ExecRemoveFromStore(As<RemoveFromStoreOperation>(event));
      return StaticStateTransition(&DuplicatedObject::DeletedDuplicaState);
    case OperationType::ChangeMasterStation: {
      const auto& change = As<ChangeMasterStationOperation>(event);
      ExecChangeMasterStation(change);
      if (change.IsAPromotion())
        return StaticStateTransition(&DuplicatedObject::InStoreMasterState);
      if (change.GetContext() == MasterChange::Migration) return kHandled;
      return StaticStateTransition(&DuplicatedObject::OrphanDuplicaState);
    }
  }
  return &DuplicatedObject::DuplicaState;
}

State DuplicatedObject::OrphanDuplicaState(const QEvent& event) {
  switch (event.GetSignal()) {
    case kEntrySignal:
      mFlags |= kOrphan;
      mMustReconnect = true;
      return kHandled;
    case kExitSignal:
      mFlags &= ~kOrphan;
      return kHandled;
    case OperationType::AddToStore:
      if (As<AddToStoreOperation>(event).IsAsMaster()) break;
      ExecAddToStore(As<AddToStoreOperation>(event));
      return StaticStateTransition(&DuplicatedObject::ConnectedDuplicaState);
    case OperationType::CallMethod:
    case OperationType::UpdateDataSet:
    case OperationType::ChangeMasterStation:
    case OperationType::ChangeDupSet:
      if (IsLocal(event)) break;
      event.DispatchAgain();
      return StaticStateTransition(&DuplicatedObject::ConnectedDuplicaState);
  }
  return &DuplicatedObject::InStoreDuplicaState;
}

State DuplicatedObject::ConnectedDuplicaState(const QEvent&) {
  return &DuplicatedObject::InStoreDuplicaState;
}

State DuplicatedObject::DeletedDuplicaState(const QEvent& event) {
  if (event.GetSignal() == OperationType::AddToStore) {
    ExecAddToStore(As<AddToStoreOperation>(event));
    return StaticStateTransition(&DuplicatedObject::OrphanDuplicaState);
  }
  return &DuplicatedObject::DuplicaState;
}

}  // namespace Dideze
