#include "middleware/base/SystemError.h"
#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/Scheduler.h"
#include "middleware/objects/DOCore.h"
#include "middleware/objects/DOError.h"
#include "middleware/objects/DuplicatedObject.h"
#include "middleware/objects/StationBase.h"
#include "middleware/objects/calls/MigrationContext.h"
#include "middleware/objects/store/IteratorOverDOs.h"

namespace Dideze {

bool DuplicatedObject::ChangeMasterStation(DOHandle origin, DOHandle oldMaster,
                                           const MasterStationRef& newMaster,
                                           const qList<DOHandle>* locations, MasterChange context) {
  ScopedCS lock(Scheduler::SystemLock());
  if (newMaster.GetHandle() == GetMasterStation()) {
    if (newMaster.GetVersion() > GetMasterVersion()) mMaster.SetVersion(newMaster.GetVersion());
    return true;
  }
  ChangeMasterStationOperation operation(origin, this, oldMaster, newMaster,
                                         locations ? *locations : qList<DOHandle>(), context);
  return ExecuteOperation(operation);
}

// A stale migration has been overtaken. Fault recovery cannot wait for a better offer.
bool DuplicatedObject::IgnoresChange(const ChangeMasterStationOperation& operation) const {
  const bool stale = operation.GetNewMasterVersion() <= GetMasterVersion();
  return !HasMainReference() || (stale && operation.GetContext() != MasterChange::FaultRecovery);
}

void DuplicatedObject::ExecChangeMasterStation(const ChangeMasterStationOperation& operation) {
  const DOHandle oldMaster = operation.GetOldMasterStation();
  const DOHandle newMaster = operation.GetNewMasterStation();
  const MasterVersion proposed = operation.GetNewMasterVersion();
  const MasterVersion version = proposed > GetMasterVersion() ? proposed : GetMasterVersion() + 1;
  if (newMaster == GetMasterStation()) return mMaster.SetVersion(version);

  const bool leavesHere = oldMaster == StationBase::GetLocalStation();
  if (leavesHere && !IsADuplicationMaster()) {
    _QLOG(EventLog::Fatal, "System check occured during the migration from 0x%x to 0x%x",
          oldMaster.GetValue(), newMaster.GetValue());
  }
  mMaster = MasterStationRef(newMaster, version);
  if (leavesHere) {
    mDuplicationSet.Clear();
  } else if (operation.IsAPromotion()) {
    TakeOverDuplicas(operation);
  }
  RemoveFromDuplicationSet(newMaster);
}

void DuplicatedObject::TakeOverDuplicas(const ChangeMasterStationOperation& operation) {
  const DORef oldMaster(operation.GetOldMasterStation());
  if (operation.GetContext() == MasterChange::Migration && oldMaster &&
      oldMaster->HasMainReference()) {
    AddToDuplicationSet(oldMaster.GetHandle());
  }
  PeerLayer& peers = *DOCore::GetInstance()->GetPeerLayer();
  for (const DOHandle station : operation.GetLocations()) {
    if (station == StationBase::GetLocalStation() || !station.IsA(StationBase::s_uiClassID))
      continue;
    const PeerLayer::Connection connection = peers.ConnectStation(station);
    if (connection == PeerLayer::kConnected) {
      AddToDuplicationSet(station);
    } else if (connection == PeerLayer::kConnecting) {
      peers.QueueOperation(
          station, std::make_unique<ChangeDupSetOperation>(DOHandle(), this, station, true));
    }
  }
  mCachedSet.Clear();
}

bool DuplicatedObject::PerformFaultRecovery(DOHandle newMaster, MasterVersion version) {
  if (!HasMainReference()) return false;
  // The master has come here while the election was running, which leaves nothing to recover.
  if (IsADuplicationMaster()) return true;
  FaultRecoveryOperation operation(this, newMaster, version);
  return ExecuteOperation(operation);
}

bool DuplicatedObject::FaultRecoveryImpl(const FaultRecoveryOperation& operation) {
  const DOHandle oldMaster = GetMasterStation();
  const MasterStationRef newMaster(operation.GetNewMaster(), operation.GetNewMasterVersion());
  if (!ChangeMasterStation({}, oldMaster, newMaster, nullptr, MasterChange::FaultRecovery)) {
    operation.Trace(TraceLog::kFaults);
    return false;
  }
  const bool promoted = newMaster.GetHandle() != oldMaster && IsADuplicationMaster();
  if (promoted && !CallApproveFaultRecovery()) DeleteMainRef();
  return true;
}

bool DuplicatedObject::CallApproveEmigration(uint32_t reason) {
  return (IsAWellKnownDO() && reason == kStationLeaving) || ApproveEmigration(reason);
}

bool DuplicatedObject::MigrationInProgress() const {
  return DOCore::GetInstance() && CallRegister::GetInstanceRef().MigrationInProgress(mHandle);
}

void DuplicatedObject::PrepareToLeave() {
  ScopedCS lock(Scheduler::SystemLock());
  if (MigrationInProgress()) return;
  const bool sessionGoesOn =
      DORef(g_hdoSession) && !DOCore::GetInstance()->GetPeerLayer()->SessionIsTerminating();
  if (sessionGoesOn && CallApproveEmigration(kStationLeaving)) {
    const DOHandle station = SelectNewLocation();
    if (station.IsValid() && AttemptEmigration(station)) return;
  }
  DeleteMainRef();
}

DOHandle DuplicatedObject::SelectNewLocation() {
  for (const StationBase& station : SelectionIteratorTemplate<StationBase>(Role::Duplica)) {
    if (station.IsAPeer() && station.IsConnected() &&
        station.GetState() == StationBase::Participating &&
        station.GetProcessType() != ProcessType::kTool) {
      return station.GetHandle();
    }
  }
  SystemError::SignalError(DOError::kCannotEmigrate);
  return {};
}

bool DuplicatedObject::AttemptEmigration(DOHandle station) {
  return Emigrate(MakeRef<MigrationContext>().Get(), station);
}

bool DuplicatedObject::Emigrate(MigrationContext* context, DOHandle station) {
  return context->MigrateObject(GetHandle(), station);
}

}  // namespace Dideze
