#pragma once

#include "middleware/base/Result.h"

/// The results of the back end and of the jobs that talk to it.
namespace Dideze::Result {

/// The machine's own online library has refused or failed.
inline constexpr qResult kPlatformFailure{0x80010005};
/// The caller has no right to what it asked for.
inline constexpr qResult kAccessDenied{0x80010006};
/// A connect or a remote call could not be started, or did not give what was needed.
inline constexpr qResult kCallInitiationFailure{0x8001000D};

/// The login cannot go on in the state of its connection.
inline constexpr qResult kBackEndConnectionFailure{0x80030001};
/// The connection to the authentication service is down.
inline constexpr qResult kNotAuthenticated{0x80030002};
inline constexpr qResult kInvalidUsername{0x80030064};
inline constexpr qResult kInvalidPassword{0x80030065};
inline constexpr qResult kUsernameTaken{0x80030068};
/// The principal's key does not open what the service sent.
inline constexpr qResult kDecryptionFailure{0x8003006A};

/// The connection under a secure one failed, or the secure stream lacks the operation.
inline constexpr qResult kTransportFailure{0x80050001};
/// The peer did not prove that it could open the ticket.
inline constexpr qResult kIncorrectRemoteAuthentication{0x8005000A};

}  // namespace Dideze::Result
