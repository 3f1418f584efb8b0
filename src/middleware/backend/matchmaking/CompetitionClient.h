#pragma once

#include "middleware/backend/client/ServiceClient.h"
#include "middleware/backend/matchmaking/Gathering.h"
#include "middleware/backend/services/ServiceProtocol.h"

namespace Dideze {

class MatchMakingClient;

/// A gathering of gatherings, which may be competitions in their turn.
struct Competition : GatheringKind<Competition> {
  static constexpr const char* kTypeName = "Competition";

  String text;
  qList<GatheringHolder> gatherings;
  static constexpr std::tuple kFields{&Competition::text, &Competition::gatherings};
};

struct Tournament : GatheringKind<Tournament, Competition> {
  static constexpr const char* kTypeName = "Tournament";
};

struct Ranking : GatheringKind<Ranking, Competition> {
  static constexpr const char* kTypeName = "Ranking";
};

/// No request of the competition service is in use.
using CompetitionProtocolClient = ServiceProtocol<ClientProtocol, 26>;

/// Lets matchmaking recognise the competition kinds. Owned by the host.
class CompetitionClient : public ServiceClient {
 public:
  explicit CompetitionClient(MatchMakingClient* matchMaking);
  ~CompetitionClient() override { UnregisterProtocols(); }

 private:
  bool RegisterProtocols() override { return RegisterProtocol(&mProtocol); }

  CompetitionProtocolClient mProtocol;
};

}  // namespace Dideze
