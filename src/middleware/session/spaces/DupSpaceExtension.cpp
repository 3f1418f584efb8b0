#include "middleware/session/spaces/DupSpaceExtension.h"

#include "middleware/core/Scheduler.h"
#include "middleware/objects/DOCore.h"
#include "middleware/objects/store/IteratorOverDOs.h"
#include "middleware/rmc/DDLDeclarations.h"
#include "middleware/session/ProductFacade.h"
#include "middleware/session/Session.h"
#include "middleware/session/Station.h"
#include "middleware/session/spaces/SessionSpace.h"

namespace Dideze {
namespace {

constexpr int32_t kCheckPeriodMs = 50;
constexpr int32_t kRelevanceCheckDelayMs = 100;

constinit DDLDeclarations g_ddlDupSpaceExt{
    DDLDeclarations::kSystemSet, [] {
      DefaultCell::InitDOClass(DDLDeclarations::ReserveClassIDs(6) + 5);
      SessionSpace::GetInstance().AssignID();
    }};

bool MastersAGlobalObject() {
  for (const RootDO& object : SelectionIteratorTemplate<RootDO>(Role::DuplicationMaster)) {
    if (object.IsGlobal()) return true;
  }
  return false;
}

bool NeedsStation(const Station& station) {
  const Station* local = Station::GetLocalInstance();
  const bool settled =
      local && local->GetState() >= Station::Participating && local->GetState() <= Station::Faulty;
  return !settled || station.IsLocal() || MastersAGlobalObject();
}

}  // namespace

void DuplicationSpaceTable::RegisterDuplicationSpaces() {
  Registration<DuplicationSpace>::ForEach(
      [this](DuplicationSpace& space) { mSpaces.emplace(space.GetID(), &space); });
  for (const auto& [id, space] : mSpaces) space->InitRelationToDOClasses();
}

void DuplicationSpaceTable::UnregisterDuplicationSpaces() {
  for (const auto& [id, space] : std::exchange(mSpaces, {})) {
    space->ClearAllDOClassRoles();
    space->GetTriggers().ResetLastPeriodicMatch();
  }
}

void DuplicationSpaceTable::StartPeriodicMatch() {
  mPeriodicJob =
      MakeRef<MethodCallJob<PeriodicJob>>("CheckPeriodicMatch", [this] { CheckPeriodicMatch(); });
  mPeriodicJob->SetPeriod(kCheckPeriodMs);
  Scheduler::GetInstance()->Queue(mPeriodicJob);
}

void DuplicationSpaceTable::StopPeriodicMatch() {
  if (mPeriodicJob) Scheduler::GetInstance()->Cancel(std::exchange(mPeriodicJob, {}).Get());
}

void DuplicationSpaceTable::CheckPeriodicMatch() {
  if (mGlobalTriggers.PeriodicMatchRequired()) CheckRelevance();
  for (const auto& [id, space] : mSpaces) {
    if (space->GetTriggers().PeriodicMatchRequired()) space->Match();
  }
}

void DuplicationSpaceTable::CallMethod(Operation* operation) {
  switch (operation->GetType()) {
    case OperationType::UpdateDataSet:
      if (const DOHandle object = static_cast<DOOperation*>(operation)->GetTargetHandle();
          DuplicationSpace::s_bUseSessionSpace && object.IsA(Station::s_uiClassID)) {
        MatchOperation::Queue(&SessionSpace::GetInstance(), MatchOperation::kEveryRole, object);
      }
      return;
    case OperationType::AddToStore:
    case OperationType::RemoveFromStore:
    case OperationType::ChangeMasterStation:
      return OperationEndMatchTrigger(static_cast<DOOperation*>(operation));
  }
}

void DuplicationSpaceTable::OperationEndMatchTrigger(DOOperation* operation) {
  const DuplicatedObject* object = operation->GetTargetObject();
  if (object->IsADuplicationMaster()) {
    if (operation->GetType() != OperationType::AddToStore) {
      QueueRelevanceCheck();
    } else if (object->IsAKindOf(Session::s_uiClassID)) {
      for (const auto& [id, space] : mSpaces) space->CreateCells();
    }
  }
  for (const auto& [id, space] : mSpaces) space->OperationEndMatchTrigger(operation);
}

void DuplicationSpaceTable::QueueRelevanceCheck() {
  if (!mGlobalTriggers.matchOnOperationEnd || mGlobalTriggers.PeriodicMatchRequired() ||
      std::exchange(mRelevanceCheckQueued, true)) {
    return;
  }
  // A periodic job without a period runs once, and a teardown does not wait out its delay.
  const auto job = MakeRef<MethodCallJob<PeriodicJob>>(MatchOperation::kName, [this] {
    mRelevanceCheckQueued = false;
    CheckRelevance();
  });
  job->SetToWaiting(kRelevanceCheckDelayMs);
  Scheduler::GetInstance()->Queue(job);
}

void DuplicationSpaceTable::CheckRelevance() {
  for (RootDO& duplica : SelectionIteratorTemplate<RootDO>(Role::Duplica)) {
    if (!IsRelevant(duplica)) duplica.DeleteLocalDuplica();
  }
}

bool DuplicationSpaceTable::IsRelevant(RootDO& duplica) const {
  const bool isStation = duplica.IsAKindOf(Station::s_uiClassID);
  if (!DuplicationSpace::s_bUseSessionSpace && (duplica.IsGlobal() || isStation)) return true;
  // One is held by the walk that asks.
  if (duplica.GetHardRefCount() > 1) return true;
  if (isStation && NeedsStation(static_cast<Station&>(duplica))) return true;
  if (duplica.IsAWellKnownDO() && !DOCore::GetInstance()->HasStartedTermination()) return true;
  return std::ranges::any_of(mSpaces, [&](const auto& entry) {
    DuplicationSpace* space = entry.second;
    return space->IsAPS(duplica, DuplicationSpace::kPSDuplicas) &&
           space->DuplicaIsRelevant(duplica);
  });
}

void DupSpaceExtension::Register() {
  DuplicationSpace::ResetIDGenerator();
  ProductFacade::GetInstance()->GetDOCoreGroup()->RegisterComponent(MakeRef<DupSpaceExtension>());
}

bool DupSpaceExtension::BeginInitialization() {
  DOCore::GetInstance()->GetOperationManager().RegisterCallback(&mTable);
  mTable.RegisterDuplicationSpaces();
  mTable.StartPeriodicMatch();
  if (DuplicationSpace::s_bUseSessionSpace) SessionSpace::InitializeSpecialRelations();
  return true;
}

bool DupSpaceExtension::BeginTermination() {
  mTable.StopPeriodicMatch();
  mTable.UnregisterDuplicationSpaces();
  return true;
}

void DupSpaceExtDDLDeclarations::Register() { g_ddlDupSpaceExt.RegisterIfRequired(); }

}  // namespace Dideze
