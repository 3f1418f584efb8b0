#pragma once

#include <memory>
#include <optional>

#include "middleware/base/Platform.h"
#include "middleware/core/Core.h"
#include "middleware/core/SystemComponentGroup.h"
#include "middleware/transport/Network.h"

namespace Dideze {

class CallContext;
class DOCore;
class Job;
class LANSessionDiscovery;

/// What one middleware product adds to the start-up. Owned by its facade.
class ProductSpecifics : public VirtualRootObject {
 public:
  virtual uint32_t GetProductID() const = 0;
  virtual void RegisterSpecificDDLs() {}
  virtual void RegisterSpecificComponents() {}
};

/// Brings the peer-to-peer middleware up for as long as it lives. It serves one session, created or
/// joined; the host makes a new facade for the next. A second facade stays inert. Made and
/// destroyed on any thread, outside a dispatch.
class ProductFacade : public RootObject {
 public:
  /// The host's hook, which registers its declaration sets and sets its title. May be null.
  using InitDOClasses = void (*)();

  ProductFacade(std::unique_ptr<ProductSpecifics> specifics, InitDOClasses initDOClasses);
  /// Waits for the teardown, which it starts if need be.
  virtual ~ProductFacade();

  static ProductFacade* GetInstance() {
    return PseudoSingleton::FindInstance<ProductFacade>(InstanceSlot::kProductFacade);
  }

  /// Starts to leave the session and take everything down. False the second time.
  bool Terminate(CallContext* context);
  /// The same, and waits for the end.
  bool Terminate();
  bool IsTerminating() const { return mTerminating; }

  /// The extensions that start with the core, and those that start with the session.
  SystemComponentGroup* GetDOCoreGroup() const { return mDOCoreGroup.Get(); }
  SystemComponentGroup* GetSessionGroup() const { return mSessionGroup.Get(); }
  /// Null once the teardown has begun.
  LANSessionDiscovery* GetLANDiscovery() const { return mLANDiscovery.get(); }

 private:
  friend class JobTerminateFacade;

  bool IsValid() const { return mSingleton->IsRegistered(); }
  void InitSubsystems();
  void LoadClasses(InitDOClasses initDOClasses);
  void StartCore();

  Core::Use mCore;
  std::optional<PseudoSingleton> mSingleton;
  std::unique_ptr<ProductSpecifics> mSpecifics;
  std::optional<UtilitySubsystem> mUtilitySubsystem;
  std::optional<Network::Use> mNetwork;
  Ref<SystemComponentGroup> mDOCoreGroup;
  Ref<SystemComponentGroup> mSessionGroup;
  std::unique_ptr<DOCore> mDOCore;
  std::unique_ptr<LANSessionDiscovery> mLANDiscovery;
  Ref<Job> mTeardown;
  std::atomic<bool> mTerminating = false;
};

/// The facade of the peer-to-peer product: global discovery, duplication spaces and the session
/// clock.
class VuvU : public ProductFacade {
 public:
  explicit VuvU(InitDOClasses initDOClasses = nullptr);
};

}  // namespace Dideze
