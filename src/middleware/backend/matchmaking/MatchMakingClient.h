#pragma once

#include "middleware/backend/client/ServiceClient.h"
#include "middleware/backend/matchmaking/MatchMakingProtocol.h"

namespace Dideze {

/// Registers, finds, joins and changes gatherings. Gatherings can travel for as long as one such
/// client exists. Owned by the host; safe on any thread.
///
/// Each operation returns whether its request was sent. The service refuses through the call's
/// outcome.
class MatchMakingClient : public ServiceClient {
 public:
  MatchMakingClient();
  ~MatchMakingClient() override;

  /// The prototype lasts until the last client is destroyed.
  bool RegisterPrototype(std::unique_ptr<Gathering> prototype);

  /// The gathering receives its id with the answer, if it still exists then. Its kind must have a
  /// prototype, unless it is a DynamicGathering.
  bool RegisterGathering(ProtocolCallContext* context, const GatheringHolder& gathering);
  bool UnregisterGathering(ProtocolCallContext* context, uint32_t id);
  bool UpdateGathering(ProtocolCallContext* context, const GatheringHolder& gathering);
  bool FindByID(ProtocolCallContext* context, uint32_t id, GatheringHolder* found);
  bool UpdateSessionHost(ProtocolCallContext* context, uint32_t id);

  /// These send nothing for the id 0, that of a gathering that was not registered.
  bool Participate(ProtocolCallContext* context, uint32_t id, const String& message);
  bool CancelParticipation(ProtocolCallContext* context, uint32_t id, const String& message);
  bool LaunchSession(ProtocolCallContext* context, uint32_t id, const String& url);
  bool SetState(ProtocolCallContext* context, uint32_t id, uint32_t state);

 private:
  bool RegisterProtocols() override;

  MatchMakingProtocolClient mProtocol;
  MatchMakingProtocolExtClient mExtension;
};

}  // namespace Dideze
