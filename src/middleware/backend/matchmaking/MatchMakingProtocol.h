#pragma once

#include "middleware/backend/matchmaking/Gathering.h"
#include "middleware/backend/services/ServiceProtocol.h"

namespace Dideze {

/// The requests of the matchmaking service. Owned by the MatchMakingClient.
class MatchMakingProtocolClient : public ServiceProtocol<ClientProtocol, 21> {
 public:
  enum Method : uint32_t {
    kRegisterGathering = 1,
    kUnregisterGathering = 2,
    kUpdateGathering = 4,
    kParticipate = 11,
    kCancelParticipation = 12,
    kFindBySingleID = 21,
    kLaunchSession = 26,
    kSetState = 30,
    kUpdateSessionHost = 40,
  };

  MatchMakingProtocolClient();

  bool CallRegisterGathering(ProtocolCallContext* context, uint32_t* id,
                             const GatheringHolder& gathering) {
    return Call(context, kRegisterGathering, id, gathering);
  }
  bool CallUnregisterGathering(ProtocolCallContext* context, bool* done, uint32_t id) {
    return Call(context, kUnregisterGathering, done, id);
  }
  bool CallUpdateGathering(ProtocolCallContext* context, bool* done,
                           const GatheringHolder& gathering) {
    return Call(context, kUpdateGathering, done, gathering);
  }
  bool CallParticipate(ProtocolCallContext* context, bool* done, uint32_t id,
                       const String& message) {
    return Call(context, kParticipate, done, id, message);
  }
  bool CallCancelParticipation(ProtocolCallContext* context, bool* done, uint32_t id,
                               const String& message) {
    return Call(context, kCancelParticipation, done, id, message);
  }
  bool CallFindBySingleID(ProtocolCallContext* context, uint32_t id, bool* found,
                          GatheringHolder* gathering) {
    return Call(context, kFindBySingleID, id, found, gathering);
  }
  bool CallLaunchSession(ProtocolCallContext* context, bool* done, uint32_t id, const String& url) {
    return Call(context, kLaunchSession, done, id, url);
  }
  bool CallSetState(ProtocolCallContext* context, bool* done, uint32_t id, uint32_t state) {
    return Call(context, kSetState, done, id, state);
  }
  bool CallUpdateSessionHost(ProtocolCallContext* context, uint32_t id) {
    return Call(context, kUpdateSessionHost, id);
  }
};

/// The service's extension, of which no request is in use.
class MatchMakingProtocolExtClient : public ServiceProtocol<ClientProtocol, 50> {
 public:
  MatchMakingProtocolExtClient();
};

}  // namespace Dideze
