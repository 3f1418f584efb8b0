#pragma once

#include <cstdint>
#include <span>

#include "middleware/base/String.h"

namespace Dideze {

/// The calling thread's last error. An operation that fails signals why, then returns false or
/// null. A success leaves the last error as it was.
class SystemError {
 public:
  static constexpr uint32_t kIndexOutOfBound = 0xE0000003;
  static constexpr uint32_t kDuplicatedKey = 0xE0000004;
  static constexpr uint32_t kItemNotFound = 0xE0000006;
  static constexpr uint32_t kEndOfCollection = 0xE0000007;
  static constexpr uint32_t kNotInitialized = 0xE0000008;
  static constexpr uint32_t kNotImplemented = 0xE0000009;
  static constexpr uint32_t kOutOfIDs = 0xE000000A;
  static constexpr uint32_t kTimeout = 0xE000000C;
  static constexpr uint32_t kInvalidOperation = 0xE000000E;
  static constexpr uint32_t kMultipleInstances = 0xE000000F;
  static constexpr uint32_t kParameterOutOfRange = 0xE0000012;
  static constexpr uint32_t kInvalidParameter = 0xE0000016;
  static constexpr uint32_t kBufferExtractionOverflow = 0xE0000019;
  static constexpr uint32_t kInvalidWait = 0xE000001A;
  static constexpr uint32_t kAccessDenied = 0xE000001B;
  static constexpr uint32_t kFacadeNotInitialized = 0xE0100000;

  static void SignalError(uint32_t code, uint32_t extendedCode = 0);
  /// 0 on a thread that has signalled nothing.
  static uint32_t GetLast();
  static uint32_t GetLastExtended();
  static void ClearLast() { SignalError(0); }

  /// The code's text, or an empty one. A code without bit 29 is a C library error number.
  static String GetErrorString(uint32_t code);
};

/// Signals the error and gives false, for an operation to return.
inline bool Refuse(uint32_t error) {
  SystemError::SignalError(error);
  return false;
}

/// Lends a facility's texts to SystemError::GetErrorString for as long as it lives. The general
/// texts, of facility 0, are always known.
class ErrorDescriptionTable {
 public:
  /// `texts` is indexed by the low half of a code, and outlives the table. `facility` is 1 to 3.
  ErrorDescriptionTable(std::span<const char* const> texts, uint32_t facility);
  ErrorDescriptionTable(const ErrorDescriptionTable&) = delete;
  ErrorDescriptionTable& operator=(const ErrorDescriptionTable&) = delete;
  ~ErrorDescriptionTable();

 private:
  uint32_t mFacility;
};

}  // namespace Dideze
