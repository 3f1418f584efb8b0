#include "middleware/objects/RootDO.h"

#include "middleware/core/Scheduler.h"
#include "middleware/objects/StationBase.h"

namespace Dideze {

void RootDO::Declare(DOClass& root) {
  root.Describe("RootDO", DOClass::kCore);
  root.DeclareAction<&RootDO::AddDuplicaLocation>("AddDuplicaLocation");
  root.DeclareAction<&RootDO::OnDeleteDuplica>("DeleteDuplica");
  root.DeclareAction<&RootDO::RemoveFromCachedDuplicationSet>("RemoveFromCachedDuplicationSet");
}

bool RootDO::AddDuplicaLocation(DOHandle origin, DOHandle station, bool force, DOHandle /*relay*/) {
  ScopedCS lock(Scheduler::SystemLock());
  const DOHandle local = StationBase::GetLocalStation();
  if (IsADuplica()) {
    AddDuplicaLocation_OnMaster(origin, station, force, local);
    return true;
  }
  if (!HasAuthority() || station == local || !station.IsA(StationBase::s_uiClassID)) return false;
  if (force) ForceRedundantAddDuplica(station);
  if (IsInDuplicationSet(station)) return true;
  ChangeDupSetOperation addition(origin, this, station, true);
  return ExecuteOperation(addition);
}

void RootDO::OnDeleteDuplica(DOHandle station) {
  if (station == GetCaller()) DeleteDuplica(station);
}

void RootDO::DeleteDuplica(DOHandle station) {
  if (!HasAuthority()) return;
  ChangeDupSetOperation removal(station, this, station, false);
  ExecuteOperation(removal);
}

void RootDO::DeleteLocalDuplica() {
  ScopedCS lock(Scheduler::SystemLock());
  if (!IsADuplica() || !HasMainReference()) return;
  SendToMaster<&RootDO::OnDeleteDuplica>(StationBase::GetLocalStation());
  RemoveFromStore({}, false, false);
}

bool RootDO::AddDuplicaLocation_OnMaster(DOHandle origin, DOHandle station, bool force,
                                         DOHandle relay) {
  return SendToMaster<&RootDO::AddDuplicaLocation>(origin, station, force, relay);
}

bool RootDO::RemoveFromCachedDuplicationSet_OnDuplicas(DOHandle station) {
  return SendToDuplicas<&RootDO::RemoveFromCachedDuplicationSet>(station);
}

}  // namespace Dideze
