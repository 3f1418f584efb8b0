#pragma once

#include "game/online/protocols/QKResultRecords.h"
#include "middleware/backend/services/ServiceProtocol.h"

namespace Dideze {

/// Reads the online service's leaderboards. Each can be asked for `count` rows around a player or
/// band, for the ranks from `first` to `last`, or for the rows of some friends. The rows come with
/// the largest rank first. The gateway owns it while logged in.
class QKLeaderboardsClient : public ServiceProtocol<ClientProtocol, 104> {
 public:
  enum Method : uint32_t {
    kGetSoloHighScoresByPlayer = 1,
    kGetSoloHighScoresByRankRange,
    kGetSoloHighScoresByFriends,
    kGetSoloCareerHighScoresByPlayer,
    kGetSoloCareerHighScoresByRankRange,
    kGetSoloCareerHighScoresByFriends,
    kGetDuviHighScoresByDuvi,
    kGetDuviHighScoresByRankRange,
    kGetDuviHighScoresByFriends,
    kGetDuviCareerHighScoresByDuvi,
    kGetDuviCareerHighScoresByRankRange,
    kGetDuviCareerHighScoresByFriends,
    kGetDuviFansByDuvi,
    kGetDuviFansByRankRange,
    kGetDuviFansByFriends,
    kGetSkillByPlayer,
    kGetSkillByRankRange,
    kGetSkillByFriends,
  };

  using Friends = qList<QKPlatformGuid>;
  using SoloRows = qList<QKSoloResults>;
  using DuviRows = qList<QKDuviResults>;

  QKLeaderboardsClient() {
    DeclareResults<qList<QKSkillResults>>(
        {kGetSkillByPlayer, kGetSkillByRankRange, kGetSkillByFriends});
  }

  bool CallGetSoloHighScoresByPlayer(ProtocolCallContext* context, uint32_t playerID, int8_t role,
                                     const String& song, int16_t count, int16_t reserved,
                                     SoloRows* rows) {
    return Call(context, kGetSoloHighScoresByPlayer, playerID, role, song, count, reserved, rows);
  }
  bool CallGetSoloHighScoresByRankRange(ProtocolCallContext* context, int8_t role,
                                        const String& song, uint32_t first, uint32_t last,
                                        SoloRows* rows) {
    return Call(context, kGetSoloHighScoresByRankRange, role, song, first, last, rows);
  }
  bool CallGetSoloHighScoresByFriends(ProtocolCallContext* context, const Friends& friends,
                                      int8_t role, const String& song, SoloRows* rows) {
    return Call(context, kGetSoloHighScoresByFriends, friends, role, song, rows);
  }

  bool CallGetSoloCareerHighScoresByPlayer(ProtocolCallContext* context, uint32_t playerID,
                                           int8_t role, int16_t count, int16_t reserved,
                                           SoloRows* rows) {
    return Call(context, kGetSoloCareerHighScoresByPlayer, playerID, role, count, reserved, rows);
  }
  bool CallGetSoloCareerHighScoresByRankRange(ProtocolCallContext* context, int8_t role,
                                              uint32_t first, uint32_t last, SoloRows* rows) {
    return Call(context, kGetSoloCareerHighScoresByRankRange, role, first, last, rows);
  }
  bool CallGetSoloCareerHighScoresByFriends(ProtocolCallContext* context, const Friends& friends,
                                            int8_t role, SoloRows* rows) {
    return Call(context, kGetSoloCareerHighScoresByFriends, friends, role, rows);
  }

  bool CallGetDuviHighScoresByDuvi(ProtocolCallContext* context, const QKGuid& band,
                                   const String& song, int16_t count, int16_t reserved,
                                   DuviRows* rows) {
    return Call(context, kGetDuviHighScoresByDuvi, band, song, count, reserved, rows);
  }
  bool CallGetDuviHighScoresByRankRange(ProtocolCallContext* context, const String& song,
                                        uint32_t first, uint32_t last, DuviRows* rows) {
    return Call(context, kGetDuviHighScoresByRankRange, song, first, last, rows);
  }
  bool CallGetDuviHighScoresByFriends(ProtocolCallContext* context, const Friends& friends,
                                      const String& song, DuviRows* rows) {
    return Call(context, kGetDuviHighScoresByFriends, friends, song, rows);
  }

  bool CallGetDuviCareerHighScoresByDuvi(ProtocolCallContext* context, const QKGuid& band,
                                         int16_t count, int16_t reserved, DuviRows* rows) {
    return Call(context, kGetDuviCareerHighScoresByDuvi, band, count, reserved, rows);
  }
  bool CallGetDuviCareerHighScoresByRankRange(ProtocolCallContext* context, uint32_t first,
                                              uint32_t last, DuviRows* rows) {
    return Call(context, kGetDuviCareerHighScoresByRankRange, first, last, rows);
  }
  bool CallGetDuviCareerHighScoresByFriends(ProtocolCallContext* context, const Friends& friends,
                                            DuviRows* rows) {
    return Call(context, kGetDuviCareerHighScoresByFriends, friends, rows);
  }

  bool CallGetDuviFansByDuvi(ProtocolCallContext* context, const QKGuid& band, int16_t count,
                             int16_t reserved, DuviRows* rows) {
    return Call(context, kGetDuviFansByDuvi, band, count, reserved, rows);
  }
  bool CallGetDuviFansByRankRange(ProtocolCallContext* context, uint32_t first, uint32_t last,
                                  DuviRows* rows) {
    return Call(context, kGetDuviFansByRankRange, first, last, rows);
  }
  bool CallGetDuviFansByFriends(ProtocolCallContext* context, const Friends& friends,
                                DuviRows* rows) {
    return Call(context, kGetDuviFansByFriends, friends, rows);
  }
};

}  // namespace Dideze
