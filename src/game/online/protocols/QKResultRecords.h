#pragma once

// The rows of the online service's leaderboards. The game and the back end share them, so they need
// only the middleware.

#include "game/online/protocols/QKGuid.h"
#include "middleware/base/Containers.h"

namespace Dideze {

struct QKSoloResults {
  String m_strName;
  uint64_t m_ui64Id = 0;
  uint32_t m_uiPID = 0;
  int8_t m_byExtra = 0;
  uint32_t m_uiRank = 0;
  uint32_t m_uiScore = 0;

  using Self = QKSoloResults;
  static constexpr std::tuple kFields{&Self::m_strName, &Self::m_ui64Id, &Self::m_uiPID,
                                      &Self::m_byExtra, &Self::m_uiRank, &Self::m_uiScore};
};

struct QKDuviResults {
  String m_strName;
  QKGuid m_oGuid;
  uint32_t m_uiExtra = 0;
  uint32_t m_uiRank = 0;
  uint32_t m_uiScore = 0;  ///< Or the fans.

  using Self = QKDuviResults;
  static constexpr std::tuple kFields{&Self::m_strName, &Self::m_oGuid, &Self::m_uiExtra,
                                      &Self::m_uiRank, &Self::m_uiScore};
};

/// The game shows no board of skill.
struct QKSkillResults {
  String m_strName;
  uint64_t m_ui64Id = 0;
  uint32_t m_uiValue0 = 0;
  uint32_t m_uiValue1 = 0;
  uint32_t m_uiValue2 = 0;

  using Self = QKSkillResults;
  static constexpr std::tuple kFields{&Self::m_strName, &Self::m_ui64Id, &Self::m_uiValue0,
                                      &Self::m_uiValue1, &Self::m_uiValue2};
};

}  // namespace Dideze
