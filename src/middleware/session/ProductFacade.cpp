#include "middleware/session/ProductFacade.h"

#include "middleware/base/MemoryManager.h"
#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/Scheduler.h"
#include "middleware/objects/DOCore.h"
#include "middleware/replication/ReplicationLayer.h"
#include "middleware/rmc/DDLDeclarations.h"
#include "middleware/rmc/ProductInfo.h"
#include "middleware/session/JobTerminateFacade.h"
#include "middleware/session/Session.h"
#include "middleware/session/SessionClock.h"
#include "middleware/session/Station.h"
#include "middleware/session/discovery/LANSessionDiscovery.h"
#include "middleware/session/spaces/DupSpaceExtension.h"
#include "middleware/session/spaces/GlobalDiscovery.h"

namespace Dideze {
namespace {

class VuvUSpecifics : public ProductSpecifics {
 public:
  uint32_t GetProductID() const override { return mProduct.GetProductID(); }

  void RegisterSpecificDDLs() override {
    SessionClockExtDDLDeclarations::Register();
    DupSpaceExtDDLDeclarations::Register();
  }

  void RegisterSpecificComponents() override {
    GlobalDiscoveryExtension::Register();
    DuplicationSpace::s_bUseSessionSpace = false;
    DupSpaceExtension::Register();
    SessionClockExtension::Register();
  }

 private:
  VuvUProductInfo mProduct;
};

void WarnOfMissingMemoryFunctions() {
  for (const char* line :
       {"** ",
        "* When you use Wii, you must call MemoryManager::SetBasicMemoryFunctions "
        "to avoid memory corruption.",
        "* Please, take a look at the documentation for more details.", "** "}) {
    _QLOG(EventLog::Fatal, "%s", line);
  }
}

Ref<SystemComponentGroup> AddGroup(const char* name) {
  auto group = MakeRef<SystemComponentGroup>(name);
  SystemComponents::GetInstance()->RegisterComponent(group);
  return group;
}

}  // namespace

VuvU::VuvU(InitDOClasses initDOClasses)
    : ProductFacade(std::make_unique<VuvUSpecifics>(), initDOClasses) {}

ProductFacade::ProductFacade(std::unique_ptr<ProductSpecifics> specifics,
                             InitDOClasses initDOClasses)
    : mSpecifics(std::move(specifics)) {
  ScopedCS lock(Scheduler::SystemLock());
  mSingleton.emplace(InstanceSlot::kProductFacade, this);
  if (!MemoryManager::s_bIsMemoryFunctionSet) WarnOfMissingMemoryFunctions();
  if (!IsValid()) {
    _QLOG(EventLog::Fatal, "Two instances of the product facade have been created");
    return;
  }
  InitSubsystems();
  LoadClasses(initDOClasses);
  StartCore();
}

void ProductFacade::InitSubsystems() {
  mUtilitySubsystem.emplace();
  OutputFormat::s_pfStationHandleResolver = [] { return Station::GetLocalStation().GetValue(); };
  OutputFormat::s_pfCurrentContextResolver = PseudoSingleton::GetCurrentContext;
  TraceLog::GetInstance()->GetOutputFormat()->ShowLocalStationHandle(true);
}

void ProductFacade::LoadClasses(InitDOClasses initDOClasses) {
  if (initDOClasses) initDOClasses();
  mSpecifics->RegisterSpecificDDLs();
  DOCoreDDLDeclarations::Register(&Station::InitDOClass, &Session::InitDOClass);
  DDLDeclarations::LoadAll();
}

void ProductFacade::StartCore() {
  mNetwork.emplace();
  mDOCoreGroup = AddGroup("DOCore");
  mSessionGroup = AddGroup("Session");
  mDOCore = std::make_unique<DOCore>([] { return std::make_unique<ReplicationLayer>(); });
  mSpecifics->RegisterSpecificComponents();
  mDOCore->QueuePeriodicJobs();
  mDOCoreGroup->Initialize();

  Session::InitStaticSessionDescription(ProductInfo::FindAnyInstance());
  mLANDiscovery = std::make_unique<LANSessionDiscovery>();
  Session::RegisterSessionDiscovery(mLANDiscovery.get(), false);
}

ProductFacade::~ProductFacade() {
  // Without the lock, which a scheduler's own thread needs for the teardown.
  Terminate();
  if (mTeardown) mTeardown->WaitForCompletion(kInfiniteTimeout);

  ScopedCS lock(Scheduler::SystemLock());
  if (IsValid()) {
    Station::SetLocalStation({});
    SystemComponents* root = SystemComponents::GetInstance();
    root->UnregisterComponent(std::exchange(mDOCoreGroup, {}).Get());
    root->UnregisterComponent(std::exchange(mSessionGroup, {}).Get());
    root->Initialize();
  }
  mTeardown.Reset();
  mNetwork.reset();
  mUtilitySubsystem.reset();
  mSingleton.reset();
}

bool ProductFacade::Terminate(CallContext* context) {
  ScopedCS lock(Scheduler::SystemLock());
  if (mTerminating || !context->InitiateCall()) return false;
  mTerminating = true;
  if (!IsValid()) {
    context->SignalSuccess();
    return true;
  }
  StationConnectionManager::GetInstance()->DenyIncomingConnectionsFromNewStation();
  Session::UnregisterSessionDiscovery(mLANDiscovery.get());
  mLANDiscovery.reset();
  BundlingPolicy::GetInstance()->Disable();
  mDOCore->CancelPeriodicJobs();
  mTeardown = MakeRef<JobTerminateFacade>(*this, context->GetID());
  Scheduler::GetInstance()->Queue(mTeardown);
  return true;
}

bool ProductFacade::Terminate() {
  CallContext context;
  return Terminate(&context) && context.Wait() && context.GetState() == CallContext::CallSuccess;
}

}  // namespace Dideze
