#include "middleware/backend/matchmaking/MatchMakingProtocol.h"

#include "middleware/backend/matchmaking/GatheringRecords.h"

namespace Dideze {

MatchMakingProtocolClient::MatchMakingProtocolClient() {
  DeclareResults<bool>({3, 5, 6, 7, 8, 14, 27, 31, 33, 35, 36});
  DeclareResults<qList<Invitation>>({9, 10});
  DeclareResults<qList<uint32_t>>({13});
  DeclareResults<qList<ParticipantDetails>>({15});
  DeclareResults<qList<StationURL>>({16, 41});
  DeclareResults<qList<GatheringHolder>>({17, 18, 19, 20, 22, 23, 24, 25, 37});
  DeclareResults<bool, String>({28});
  DeclareResults<bool, uint32_t>({29});
  DeclareResults<bool, qList<GatheringStats>>({32});
  DeclareResults<bool, qList<DeletionEntry>>({34});
}

MatchMakingProtocolExtClient::MatchMakingProtocolExtClient() {
  DeclareResults<bool>({1});
  DeclareResults<qList<uint32_t>>({2});
  DeclareResults<qList<ParticipantDetails>>({3});
  DeclareResults<qList<GatheringURLs>>({4});
  DeclareResults<String>({5});
}

}  // namespace Dideze
