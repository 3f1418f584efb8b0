#include "middleware/objects/classes/MethodIDGenerator.h"

#include <map>
#include <string>

#include "middleware/base/SystemError.h"
#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/Scheduler.h"
#include "middleware/objects/DOError.h"

namespace Dideze {
namespace {

/// Guarded by the system lock.
std::map<std::string, uint16_t, std::less<>>& GetIDs() {
  static std::map<std::string, uint16_t, std::less<>> s_mapID;
  return s_mapID;
}

}  // namespace

uint16_t MethodIDGenerator::AssignID(std::string_view name) {
  ScopedCS lock(Scheduler::SystemLock());
  const auto next = static_cast<uint16_t>(GetIDs().size() + 1);
  return GetIDs().emplace(name, next).first->second;
}

uint16_t MethodIDGenerator::GetID(std::string_view name) {
  ScopedCS lock(Scheduler::SystemLock());
  if (const auto found = GetIDs().find(name); found != GetIDs().end()) return found->second;
  _QLOG(EventLog::Error, "MethodIDGenerator::GetID - Method %s is incorrectly defined",
        String(name).CStr());
  SystemError::SignalError(DOError::kCallbackNotDefined);
  return 0;
}

void MethodIDGenerator::CleanupMethodIDTable() {
  ScopedCS lock(Scheduler::SystemLock());
  GetIDs().clear();
}

}  // namespace Dideze
