#pragma once

#include "middleware/base/Result.h"

/// The results of the transport facility.
namespace Dideze::Result {

/// No connection came about, or the operation is not allowed in the connection's state.
inline constexpr qResult kConnectionFailure{0x80050002};
inline constexpr qResult kInvalidURL{0x80050003};
/// A send was refused, or a connect or disconnect failed.
inline constexpr qResult kIOError{0x80050007};
/// A blocking connect or disconnect did not complete.
inline constexpr qResult kTransportTimeout{0x80050008};
/// The peer came back with another session id.
inline constexpr qResult kConnectionReset{0x80050009};

}  // namespace Dideze::Result
