#include "middleware/replication/DOSubset.h"

#include "middleware/base/diagnostics/BadEvents.h"
#include "middleware/base/diagnostics/Log.h"
#include "middleware/objects/DOCore.h"
#include "middleware/objects/StationBase.h"
#include "middleware/objects/store/IteratorOverDOs.h"

namespace Dideze {
namespace {

void WalkEvenDeleted(IteratorOverDOs& walk) {
  walk.SetValidOnly(false);
  walk.GotoStart();
}

}  // namespace

bool DOSubset::GiveUp(const Ref<DOFilter>& filter) {
  IteratorOverDOs masters(false, true, filter);
  const bool hasMasters = !masters.EndReached();
  for (; !masters.EndReached(); masters.AdvanceToValidItem()) {
    CallRegister::GetInstanceRef().SignalRelevantFetchContextes(
        masters.GetHandle(), DOCallContext::ErrorLocalStationLeaving);
    if (!masters.GetDOPtr()->MigrationInProgress()) masters.GetDOPtr()->PrepareToLeave();
  }
  if (hasMasters) return false;

  for (IteratorOverDOs duplicas(true, false, filter); !duplicas.EndReached();
       duplicas.AdvanceToValidItem()) {
    duplicas.GetDOPtr()->RemoveFromStore(StationBase::GetLocalStation(), true, false);
  }
  return true;
}

bool DOSubset::IsEmpty(const Ref<DOFilter>& filter) {
  IteratorOverDOs walk(true, true, filter);
  WalkEvenDeleted(walk);
  return walk.EndReached();
}

bool DOSubset::BeginTermination() {
  m_oTerminationSignal.SetOn(m_iTerminationTimeout);
  return false;
}

bool DOSubset::EndTermination() {
  if (!GiveUp(m_pFilter)) return false;
  if (m_oTerminationSignal.IsSignaled()) DropRemainingObjects();
  return IsEmpty(m_pFilter);
}

void DOSubset::DropRemainingObjects() {
  DOCore* core = DOCore::GetInstance();
  IteratorOverDOs walk(true, true, m_pFilter);
  for (WalkEvenDeleted(walk); !walk.EndReached(); walk.AdvanceToValidItem()) {
    DuplicatedObject* object = walk.GetDOPtr();
    _QLOG(EventLog::Fatal, "A UserDO (%s %x) is remaining in the store.  It will be ignored",
          object->GetClassNameString(), walk.GetHandle().GetValue());
    object->Trace(TraceLog::kAlways);
    core->TraceSystemState(TraceLog::kAlways);
    BadEvents::Signal(BadEvents::ObjectInconsistency);
    object->ReleaseReferenceToMaster();
    core->GetSelections().RemoveFromAllSelections(object);
  }
}

}  // namespace Dideze
