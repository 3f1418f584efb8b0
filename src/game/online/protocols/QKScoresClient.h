#pragma once

#include "game/online/protocols/QKGuid.h"
#include "middleware/backend/services/ServiceProtocol.h"

namespace Dideze {

/// Submits results to the online service's leaderboards. A total is that of the disc's songs. The
/// gateway owns it while logged in.
class QKScoresClient : public ServiceProtocol<ClientProtocol, 103> {
 public:
  enum Method : uint32_t { kRecordSoloScore = 1, kRecordDuviScore = 3, kRecordDuviFans = 5 };

  bool CallRecordSoloScore(ProtocolCallContext* context, uint32_t playerID, int8_t role,
                           const String& song, uint32_t score, uint32_t total, int8_t difficulty) {
    return Call(context, kRecordSoloScore, playerID, role, song, score, total, difficulty);
  }
  bool CallRecordDuviScore(ProtocolCallContext* context, const QKGuid& band, const String& song,
                           uint32_t score, uint32_t total, uint32_t fans) {
    return Call(context, kRecordDuviScore, band, song, score, total, fans);
  }
  bool CallRecordDuviFans(ProtocolCallContext* context, const QKGuid& band, uint32_t fans) {
    return Call(context, kRecordDuviFans, band, fans);
  }
};

}  // namespace Dideze
