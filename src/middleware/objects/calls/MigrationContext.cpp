#include "middleware/objects/calls/MigrationContext.h"

#include "middleware/base/SystemError.h"
#include "middleware/core/Scheduler.h"
#include "middleware/objects/DOCore.h"
#include "middleware/objects/DOError.h"
#include "middleware/objects/ObjectMessages.h"
#include "middleware/objects/StationBase.h"
#include "middleware/objects/calls/CallRegister.h"
#include "middleware/transport/EndPoint.h"

namespace Dideze {
namespace {

qResult Refuse(uint32_t error, qResult outcome) {
  SystemError::SignalError(error);
  return outcome;
}

}  // namespace

bool MigrationContext::MigrateObject(DOHandle object, DOHandle newMaster) {
  const Ref<MigrationContext> self = this;
  return MigrateObjectImpl(object, newMaster) && WaitIfSynchronous();
}

bool MigrationContext::MigrateObjectImpl(DOHandle object, DOHandle newMaster) {
  ScopedCS lock(Scheduler::SystemLock());
  if (!Start(object)) return false;
  qResult allowed = CheckMigration(newMaster);
  if (allowed && !CallRegister::GetInstanceRef().Register(this))
    allowed = Result::kRegistrationError;
  if (!allowed) {
    SignalFailure(allowed);
    return false;
  }
  mNewVersion = GetTargetObjectRef()->GetMasterVersion() + 1;
  SetTargetStation(newMaster);
  SetCallMessage(ObjectMessages::CreateMigrationMessage(*this));
  return PerformCall();
}

qResult MigrationContext::CheckMigration(DOHandle newMaster) const {
  const DORef& object = GetTargetObjectRef();
  if (!object) return Refuse(DOError::kObjectNotFound, ErrorObjectNotFound);
  if (newMaster == GetSourceStation())
    return Refuse(DOError::kCannotEmigrate, ErrorStationNotReached);
  if (object->IsADuplica()) return Refuse(DOError::kInvalidOnDuplica, ErrorStationNotReached);
  if (object->MigrationInProgress())
    return Refuse(SystemError::kInvalidOperation, ErrorMigrationInProgress);
  return Success;
}

qResult MigrationContext::SendCallMessage(Message& message) {
  const RefTemplate<StationBase> station(GetTargetStation());
  if (!station || !station->HasMainReference()) return ErrorStationNotReached;
  DuplicatedObject& object = *GetTargetObjectRef();
  if (!object.IsDuplicatedOn(GetTargetStation())) {
    ChangeDupSetOperation addition({}, &object, GetTargetStation(), true);
    addition.AttachMigrationContext(GetCallID());
    if (!object.ExecuteOperation(addition)) return ErrorStationNotReached;
  }
  object.SendToAllDuplicas(message, EndPoint::kReliable);
  return Result::kSuccess;
}

void MigrationContext::ProcessOutcome(DOHandle station, qResult outcome) {
  DuplicatedObject& object = *GetTargetObjectRef();
  if (outcome != Success || object.GetMasterStation() == GetTargetStation()) return;
  object.ChangeMasterStation(station, GetSourceStation(), {GetTargetStation(), mNewVersion},
                             nullptr, MasterChange::Migration);
}

// The duplicas have been told of the lost station as their master, and elect its successor. They
// would refuse any second attempt, so a station that is leaving just lets go.
void MigrationContext::ProcessCallCompletion() {
  const DORef& object = GetTargetObjectRef();
  if (GetOutcome() == ErrorTargetStationDisconnect && object && object->HasMainReference() &&
      DOCore::GetInstance()->HasStartedTermination()) {
    object->RemoveFromStore({}, false, false);
  }
  ActiveDOCallContext::ProcessCallCompletion();
}

void MigrationContext::Trace(uint32_t flags) const {
  if (GetTargetObjectRef()) GetTargetObjectRef()->Trace(flags);
  DOCallContext::Trace(flags);
}

}  // namespace Dideze
