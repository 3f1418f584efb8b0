#pragma once

#include "game/net/messages/NetPayload.h"

/// How the online service knows a session: what another machine needs in order to join it.
struct SessionData {
  NET_RECORD(SessionData, gatheringID, hostID)
  bool operator==(const SessionData&) const = default;

  uint32_t gatheringID = 0;  ///< 0 until the service has given one.
  uint32_t hostID = 0;       ///< The service's id of the hosting player.
};
