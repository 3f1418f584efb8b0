#pragma once

#include <cstdint>

namespace Dideze {

/// The outcome of an operation, as callbacks and servers report it. Bit 31 marks a failure, bits
/// 16 to 27 name the facility, and the low half is the facility's own code.
class qResult {
 public:
  /// The failure that means "nobody has set this".
  constexpr qResult() = default;
  constexpr explicit qResult(uint32_t code) : mCode(code) {}

  constexpr uint32_t GetCode() const { return mCode; }
  /// True for a success.
  constexpr explicit operator bool() const { return (mCode & kFailureBit) == 0; }
  constexpr bool operator==(const qResult&) const = default;

 private:
  static constexpr uint32_t kFailureBit = 0x80000000;

  uint32_t mCode = 0x80010001;
};

/// The results of the core facility. Each layer adds those of its own facility beside its code.
namespace Result {
inline constexpr qResult kSuccess{0x00010001};
inline constexpr qResult kUnknown{};
inline constexpr qResult kNotImplemented{0x80010002};
/// Cancelled, or its connection was lost.
inline constexpr qResult kOperationAborted{0x80010004};
inline constexpr qResult kInvalidArgument{0x8001000A};
inline constexpr qResult kTimeout{0x8001000B};
inline constexpr qResult kInitializationFailure{0x8001000C};
inline constexpr qResult kRegistrationError{0x8001000E};
/// A buffer is too small, or a read went past its end.
inline constexpr qResult kBufferOverflow{0x8001000F};
}  // namespace Result

}  // namespace Dideze
