#pragma once

#include <cstdint>
#include <vector>

#include "middleware/core/SystemComponent.h"

namespace Dideze {

/// A component that drives its members towards its own target state, and gets there when they all
/// have. It holds a reference to each.
class SystemComponentGroup : public SystemComponent {
 public:
  using SystemComponent::SystemComponent;
  ~SystemComponentGroup() override { UnregisterAllComponents(); }

  const char* GetType() const override { return "SystemComponentGroup"; }
  _State TestState() override;

  /// A component is a member of one group at a time.
  void RegisterComponent(Ref<SystemComponent> member);
  /// False when it is not a member.
  bool UnregisterComponent(SystemComponent* member);
  void UnregisterAllComponents();

  /// The bits of all the members' states.
  uint32_t GetComponentsStates() const;
  /// The one state that sums them up.
  _State GetComponentsState() const;
  static _State ComputeGroupState(uint32_t states);
  static _State ApplyOwnUse(_State state);

 protected:
  bool BeginInitialization() override { return WorkTowards(Ready); }
  bool EndInitialization() override { return WorkTowards(Ready); }
  bool BeginTermination() override { return WorkTowards(Terminated); }
  bool EndTermination() override { return WorkTowards(Terminated); }
  void OnInitialize() override {}
  void OnTerminate() override {}
  void DoWork() override;
  void TraceImpl(uint32_t flags) const override;

 private:
  bool WorkTowards(_State target);
  void DriveMembers(_State target, _State (SystemComponent::*step)());
  template <class Visitor>
  void ForEachMember(Visitor visit) const;

  std::vector<Ref<SystemComponent>> mMembers;
};

/// The root of the component tree. Owned by the Core.
class SystemComponents : public SystemComponentGroup {
 public:
  SystemComponents();

  /// Null without a core.
  static SystemComponents* GetInstance();
  SystemComponentGroup* GetCoreGroup() const { return mCoreGroup.Get(); }

 private:
  Ref<SystemComponentGroup> mCoreGroup = MakeRef<SystemComponentGroup>("Core");
};

}  // namespace Dideze
