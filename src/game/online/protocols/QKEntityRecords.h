#pragma once

// What the entities protocol carries. The game and the back end share it, so it needs only the
// middleware.

#include "game/online/protocols/QKGuid.h"
#include "middleware/base/Containers.h"

namespace Dideze {

struct QKCharacter {
  uint32_t m_uiOwnerPID = 0;
  String m_strName;
  String m_strHometown;
  Buffer m_bufData{
      Buffer::kDefaultCapacity};  ///< The game's own record, which the service only keeps.
  uint32_t m_uiMoney = 0;

  using Self = QKCharacter;
  static constexpr std::tuple kFields{&Self::m_uiOwnerPID, &Self::m_strName, &Self::m_strHometown,
                                      &Self::m_bufData, &Self::m_uiMoney};
};

struct QKDuvi {
  uint32_t m_uiOwnerPID = 0;
  String m_strName;
  String m_strMotto;
  String m_strHometown;
  String m_strLogo;
  uint32_t m_uiWorldFame = 0;
  uint32_t m_uiStarRating = 0;
  uint32_t m_uiDifficultyRating = 0;
  uint32_t m_uiTourScore = 0;  ///< Downloaded songs included.

  using Self = QKDuvi;
  static constexpr std::tuple kFields{
      &Self::m_uiOwnerPID, &Self::m_strName,     &Self::m_strMotto,     &Self::m_strHometown,
      &Self::m_strLogo,    &Self::m_uiWorldFame, &Self::m_uiStarRating, &Self::m_uiDifficultyRating,
      &Self::m_uiTourScore};
};

struct QKDuviMember {
  String m_strName;
  QKGuid m_oGuid;
  QKPlatformGuid m_oPlatformGuid;

  using Self = QKDuviMember;
  static constexpr std::tuple kFields{&Self::m_strName, &Self::m_oGuid, &Self::m_oPlatformGuid};
};

struct QKDuviTopScore {
  String m_strSong;
  String m_strDisplayName;  ///< The game sends it empty.
  uint32_t m_uiScore = 0;
  uint32_t m_uiExtra = 0;  ///< The stars.

  using Self = QKDuviTopScore;
  static constexpr std::tuple kFields{&Self::m_strSong, &Self::m_strDisplayName, &Self::m_uiScore,
                                      &Self::m_uiExtra};
};

struct QKPresenceInfo {
  QKPlatformGuid m_oPlatformGuid;
  bool m_bOnline = false;

  using Self = QKPresenceInfo;
  static constexpr std::tuple kFields{&Self::m_oPlatformGuid, &Self::m_bOnline};
};

/// The results of GetDuvi.
struct QKDuviProfile {
  QKDuvi band;
  DateTime created;
  uint32_t fans = 0;
  uint32_t tourScore = 0;  ///< Without downloaded songs.
  QKPlatformGuid owner;
  qList<QKDuviMember> members;
  qList<QKDuviTopScore> topScores;

  using Self = QKDuviProfile;
  static constexpr std::tuple kFields{&Self::band,      &Self::created, &Self::fans,
                                      &Self::tourScore, &Self::owner,   &Self::members,
                                      &Self::topScores};
};

}  // namespace Dideze
