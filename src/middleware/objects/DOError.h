#pragma once

#include <cstdint>

namespace Dideze {

/// The system errors of the object layer. A DOCore lends their texts to SystemError.
namespace DOError {
inline constexpr uint32_t kInvalidOnDuplica = 0xE0030000;
inline constexpr uint32_t kInvalidOnMaster = 0xE0030001;
inline constexpr uint32_t kCallbackNotDefined = 0xA0030003;
inline constexpr uint32_t kObjectNotFound = 0xA0030004;
inline constexpr uint32_t kCannotEmigrate = 0xE0030006;
inline constexpr uint32_t kInvalidConstruction = 0xE0030007;
inline constexpr uint32_t kAlreadyPublished = 0xE0030008;
inline constexpr uint32_t kWellKnownNotInitialized = 0xE003000A;
inline constexpr uint32_t kInvalidWellKnownCreation = 0xE003000B;
inline constexpr uint32_t kMismatchedTypes = 0xE003000C;
inline constexpr uint32_t kWellKnownAlreadyCreated = 0xE003000D;
inline constexpr uint32_t kJoinDenied = 0xE0030011;
inline constexpr uint32_t kJoinFailed = 0xE0030012;
inline constexpr uint32_t kClusterNotInitialized = 0xE0030015;
inline constexpr uint32_t kTransportNotFound = 0xE0030019;

/// A selection's mild forms of the general collection errors.
inline constexpr uint32_t kDuplicatedKey = 0xA0000004;
inline constexpr uint32_t kItemNotFound = 0xA0000006;
inline constexpr uint32_t kEndOfCollection = 0xA0000007;
}  // namespace DOError

}  // namespace Dideze
