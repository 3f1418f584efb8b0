#pragma once

// The identities that several of the online service's protocols carry. They need only the
// middleware.

#include "middleware/rmc/Codec.h"

namespace Dideze {

/// A character or a band: the four chunks of its VtGuid.
struct QKGuid {
  uint32_t m_uiChunk0 = 0;
  uint32_t m_uiChunk1 = 0;
  uint32_t m_uiChunk2 = 0;
  uint32_t m_uiChunk3 = 0;

  static constexpr std::tuple kFields{&QKGuid::m_uiChunk0, &QKGuid::m_uiChunk1, &QKGuid::m_uiChunk2,
                                      &QKGuid::m_uiChunk3};
  auto operator<=>(const QKGuid&) const = default;
};

/// A user of the platform. The game goes by the name alone.
struct QKPlatformGuid {
  String m_strName;
  uint64_t m_ui64Id = 0;

  static constexpr std::tuple kFields{&QKPlatformGuid::m_strName, &QKPlatformGuid::m_ui64Id};
};

}  // namespace Dideze
