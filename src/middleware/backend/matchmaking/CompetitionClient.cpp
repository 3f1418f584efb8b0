#include "middleware/backend/matchmaking/CompetitionClient.h"

#include "middleware/backend/matchmaking/MatchMakingClient.h"

namespace Dideze {

CompetitionClient::CompetitionClient(MatchMakingClient* matchMaking)
    : ServiceClient(Type::Competition) {
  matchMaking->RegisterPrototype(std::make_unique<Competition>());
  matchMaking->RegisterPrototype(std::make_unique<Tournament>());
  matchMaking->RegisterPrototype(std::make_unique<Ranking>());
}

}  // namespace Dideze
