#include "middleware/core/SystemComponentGroup.h"

#include <algorithm>

#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/Core.h"

namespace Dideze {

/// Over a copy of the list, since a member's work may change it.
template <class Visitor>
void SystemComponentGroup::ForEachMember(Visitor visit) const {
  std::vector<SystemComponent*> members;
  for (const Ref<SystemComponent>& member : mMembers) members.push_back(member.Get());
  for (SystemComponent* member : members) {
    if (std::find(mMembers.begin(), mMembers.end(), member) != mMembers.end()) visit(*Ref(member));
  }
}

void SystemComponentGroup::RegisterComponent(Ref<SystemComponent> member) {
  if (member->mParent) member->mParent->UnregisterComponent(member.Get());
  member->mParent = this;
  mMembers.push_back(std::move(member));
  TestState();
}

bool SystemComponentGroup::UnregisterComponent(SystemComponent* member) {
  if (!member || member->mParent != this) return false;
  const Ref<SystemComponent> releasedLast = member;
  member->mParent = nullptr;
  std::erase(mMembers, member);
  return true;
}

void SystemComponentGroup::UnregisterAllComponents() {
  while (!mMembers.empty()) UnregisterComponent(mMembers.front().Get());
}

SystemComponent::_State SystemComponentGroup::TestState() {
  DoWork();
  return GetState();
}

uint32_t SystemComponentGroup::GetComponentsStates() const {
  uint32_t states = 0;
  ForEachMember([&states](SystemComponent& member) { states |= member.TestState(); });
  return states;
}

SystemComponent::_State SystemComponentGroup::GetComponentsState() const {
  const _State state = ComputeGroupState(GetComponentsStates());
  return GetInUseCount() != 0 ? ApplyOwnUse(state) : state;
}

SystemComponent::_State SystemComponentGroup::ComputeGroupState(uint32_t states) {
  constexpr uint32_t kUsable = Ready | ReadyInUse;
  const auto only = [states](uint32_t allowed) { return (states & ~allowed) == 0; };
  if (states & Faulty) return Faulty;
  if (states == Uninitialized) return Uninitialized;
  if (states == Terminated) return Terminated;
  if (only(kUsable)) return Ready;
  if (only(kUsable | Uninitialized | Initializing)) return Initializing;
  if (only(kUsable | Terminating | TerminatingInUse | Terminated)) return Terminating;
  return Unknown;
}

SystemComponent::_State SystemComponentGroup::ApplyOwnUse(_State state) {
  if (state & (Ready | ReadyInUse)) return ReadyInUse;
  if (state & (Terminating | TerminatingInUse)) return TerminatingInUse;
  return Unknown;
}

bool SystemComponentGroup::WorkTowards(_State target) {
  DoWork();
  return GetComponentsState() == target;
}

void SystemComponentGroup::DoWork() {
  if (GetState() == Terminating) DriveMembers(Terminated, &SystemComponent::Terminate);
  if (GetState() == Initializing) DriveMembers(Ready, &SystemComponent::Initialize);
}

void SystemComponentGroup::DriveMembers(_State target, _State (SystemComponent::*step)()) {
  if (mMembers.empty() || GetComponentsState() == target) {
    SetState(target);
    return;
  }
  ForEachMember([=](SystemComponent& member) {
    if (member.GetState() != target) (member.*step)();
  });
}

void SystemComponentGroup::TraceImpl(uint32_t flags) const {
  const TraceLog::ScopedIndent indent;
  ForEachMember([flags](const SystemComponent& member) { member.Trace(flags); });
}

SystemComponents::SystemComponents() : SystemComponentGroup("System Components") {
  RegisterComponent(mCoreGroup);
}

SystemComponents* SystemComponents::GetInstance() {
  const Core* core = Core::GetInstance();
  return core ? core->GetSystemComponents() : nullptr;
}

}  // namespace Dideze
