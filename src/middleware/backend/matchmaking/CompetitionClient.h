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
class CompetitionProtocolClient : public ServiceProtocol<ClientProtocol, 26> {
 public:
  CompetitionProtocolClient() {
    DeclareResults<bool>({1, 2});
    DeclareResults<bool, qList<uint32_t>>({3});
    DeclareResults<qList<String>>({4});
  }
};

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
