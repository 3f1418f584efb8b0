#include "middleware/core/SecurityContextManager.h"

#include "middleware/core/Core.h"

namespace Dideze {

SecurityContextManager* SecurityContextManager::GetInstance() {
  const Core* core = Core::GetInstance();
  return core ? core->GetSecurityContextManager() : nullptr;
}

void SecurityContextManager::Pop() {
  if (auto& stack = mStack.GetRef(); !stack.empty()) stack.pop_back();
}

SecurityContext SecurityContextManager::GetCurrent() const {
  const auto& stack = mStack.GetRef();
  return stack.empty() ? SecurityContext() : stack.back();
}

uint32_t SecurityContextManager::StaticGetCurrentPID() {
  const SecurityContextManager* manager = GetInstance();
  return manager ? manager->GetCurrentPID() : 0;
}

uint32_t SecurityContextManager::StaticGetCurrentCID() {
  const SecurityContextManager* manager = GetInstance();
  return manager ? manager->GetCurrentCID() : 0;
}

}  // namespace Dideze
