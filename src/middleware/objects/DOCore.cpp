#include "middleware/objects/DOCore.h"

#include "middleware/base/SystemError.h"
#include "middleware/base/diagnostics/BadEvents.h"
#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/Scheduler.h"
#include "middleware/objects/StationBase.h"
#include "middleware/objects/services/DOProtocolServer.h"
#include "middleware/objects/services/IDGenerator.h"
#include "middleware/objects/services/PromotionReferee.h"
#include "middleware/rmc/DDLDeclarations.h"

namespace Dideze {
namespace {

constexpr uint32_t kErrorFacility = 3;
constexpr const char* kErrorTexts[] = {
    "Operation invalid on a duplica",
    "Operation invalid on a duplication master",
    "Invalid property transition",
    "Callback not defined",
    "Duplicated object not found",
    "Method called with an invalid parameter",
    "Duplicated object cannot emmigrate",
    "Invalid duplicated object construction",
    "Duplicated object already published",
    "Missing dataset callback",
    "Some well known handles are not initialized ",
    "Invalid well known handle creation",
    "Mismatched duplicated object types",
    "Well known handle already created",
    "Duplicated object (generic) cannot publish",
    "Station not found",
    "Cluster redefinition",
    "Cluster join denied",
    "Cluster join failed (server did not respond)",
    "Mismatched barrier ID",
    "Barrier timeout",
    "Cluster not initialized",
    "Not a cluster master",
    "Invalid state transition",
    "Cluster already initialized",
    "Transport not found",
};

bool FilterOutCoreDOOperations(const Operation& operation) {
  const auto* change = dynamic_cast<const DOOperation*>(&operation);
  if (!change || !change->GetTargetObject()) return true;
  return change->GetType() == OperationType::CreateMaster ||
         !change->GetTargetObject()->IsACoreDO();
}

DOCoreDDLDeclarations::InitDOClass sInitStation = nullptr;
DOCoreDDLDeclarations::InitDOClass sInitSession = nullptr;

void InitCoreClasses() {
  enum : uint32_t { kRoot, kStation, kSession, kIDGenerator, kReferee, kCount };
  const uint32_t base = DDLDeclarations::ReserveClassIDs(kCount);
  // In alphabetical order, which decides the method ids.
  IDGenerator::InitDOClass(base + kIDGenerator);
  PromotionReferee::InitDOClass(base + kReferee);
  RootDO::InitDOClass(base + kRoot);
  sInitSession(base + kSession);
  sInitStation(base + kStation);
  StationBase::s_uiClassID = base + kStation;

  g_hdoPromotionReferee.Init(base + kReferee);
  g_hdoSession.Init(base + kSession);
}

constinit DDLDeclarations g_ddlDOCore{DDLDeclarations::kSystemSet, &InitCoreClasses};

}  // namespace

void DOCoreDDLDeclarations::Register(InitDOClass station, InitDOClass session) {
  sInitStation = station;
  sInitSession = session;
  g_ddlDOCore.RegisterIfRequired();
}

DOCore::DOCore(const std::function<std::unique_ptr<PeerLayer>()>& makePeerLayer)
    : mProtocolServer(std::make_unique<DOProtocolServer>()) {
  static const ErrorDescriptionTable s_oErrorTable(kErrorTexts, kErrorFacility);
  ScopedCS lock(Scheduler::SystemLock());
  Operation::s_pfTraceFilter = &FilterOutCoreDOOperations;
  ++s_uiDOCoreCount;
  StationBase::SetLocalStation({});
  mFaultProcessing.Initialize();
  mPeerLayer = makePeerLayer();
}

DOCore::~DOCore() {
  ScopedCS lock(Scheduler::SystemLock());
  if (IsCorrupted()) mSelections.ClearOnCorruption();
  mCallRegister.CancelPeriodicJobs();
  mCallRegister.CancelPendingCalls();
  mPeerLayer.reset();
  --s_uiDOCoreCount;
}

void DOCore::SetToCorruptedState() {
  _QLOG(EventLog::Error, "An error has been detected in the DOCore.");
  mState.SetState(SystemComponent::Faulty, true);
  TraceSystemState(TraceLog::kAlways);
  BadEvents::Signal(BadEvents::SystemCorrupted);
}

void DOCore::TraceSystemState(uint32_t flags) {
  mSelections.Trace(flags);
  mCallRegister.Trace(flags);
}

}  // namespace Dideze
