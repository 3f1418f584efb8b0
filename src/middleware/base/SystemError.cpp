#include "middleware/base/SystemError.h"

#include <array>
#include <system_error>

#include "middleware/base/threads/CriticalSection.h"

namespace Dideze {
namespace {

constexpr uint32_t kTextInTableBit = 0x20000000;

constexpr const char* kGeneralErrorDescriptions[] = {
    "Insufficient Memory",
    "Illegal Memory Access",
    "Win32 function returned an error",
    "Index out of bound",
    "Duplicated key within the collection",
    "The item was in use, and could not be deleted",
    "The item was not found",
    "An access beyond the end of the collection has occured",
    "Object not initialized",
    "Feature not implemented",
    "IDGenerator is out of ID",
    "Internal Exception",
    "Timeout occured",
    "Child process could not be launched",
    "Invalid operation",
    "Multiple instances not allowed",
    "Multiple exception handlers not allowed",
    "",
    "Parameter out of range",
    "Assertion Failed",
    "Deadlock detected",
    "VuvU has not been initialized",
    "Invalid parameter",
    "IO error",
    "",
    "Buffer extraction overflow",
    "Invalid wait",
    "Access denied",
    "Operation denied",
};

constinit CriticalSection sTablesLock;
/// Indexed by facility.
constinit std::array<std::span<const char* const>, 4> sTables{kGeneralErrorDescriptions};

constinit thread_local uint32_t sLastError = 0;
constinit thread_local uint32_t sLastExtendedError = 0;

}  // namespace

void SystemError::SignalError(uint32_t code, uint32_t extendedCode) {
  sLastError = code;
  sLastExtendedError = extendedCode;
}

uint32_t SystemError::GetLast() { return sLastError; }

uint32_t SystemError::GetLastExtended() { return sLastExtendedError; }

String SystemError::GetErrorString(uint32_t code) {
  if (!(code & kTextInTableBit)) return std::generic_category().message(static_cast<int>(code));
  if (code == kFacadeNotInitialized) return "The facade is not initialized";

  const uint32_t facility = code >> 16 & 0xFFF;
  const uint32_t entry = code & 0xFFFF;
  ScopedCS lock(sTablesLock);
  if (facility >= sTables.size() || entry >= sTables[facility].size()) return {};
  return sTables[facility][entry];
}

ErrorDescriptionTable::ErrorDescriptionTable(std::span<const char* const> texts, uint32_t facility)
    : mFacility(facility) {
  ScopedCS lock(sTablesLock);
  sTables.at(mFacility) = texts;
}

ErrorDescriptionTable::~ErrorDescriptionTable() {
  ScopedCS lock(sTablesLock);
  sTables[mFacility] = {};
}

}  // namespace Dideze
