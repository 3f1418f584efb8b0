#pragma once

// What the game and the matchmaking service share. It needs only the middleware.

#include <array>

#include "middleware/backend/data/Data.h"
#include "middleware/backend/matchmaking/Gathering.h"
#include "middleware/backend/services/ServiceProtocol.h"
#include "middleware/base/Containers.h"

namespace Dideze {

/// The service's record of one of the game's sessions. Owned by a GatheringHolder.
struct VeltranoGathering : GatheringKind<VeltranoGathering> {
  static constexpr const char* kTypeName = "VeltranoGathering";

  /// Values of `state`.
  static constexpr uint32_t kPlaying = 2;
  static constexpr uint32_t kPlayed = 6;

  /// The values of the session's first custom settings. Their ids do not travel.
  struct Customs : std::array<int32_t, 9> {
    void Add(Message& message) const {
      for (const int32_t value : *this) AddValues(message, value);
    }
    void Extract(Message& message) {
      for (int32_t& value : *this) ExtractValues(message, value);
    }
  };

  int32_t modeID = 0;
  bool ranked = false;
  bool isPublic = false;
  Customs customs{};
  Buffer snapshot;  ///< A NetSearchResult, little-endian.

  static constexpr std::tuple kFields{&VeltranoGathering::modeID, &VeltranoGathering::ranked,
                                      &VeltranoGathering::isPublic, &VeltranoGathering::customs,
                                      &VeltranoGathering::snapshot};
};

/// The game's own search for gatherings. Owned by the Server.
class CustomMatchMakingClient : public ServiceProtocol<ClientProtocol, 110> {
 public:
  enum Method : uint32_t { kCustomFind = 1 };
  /// The offset of a range that leaves the choice of results to the service.
  static constexpr uint32_t kAnyOffset = 0xFFFFFFFF;

  bool CallCustomFind(ProtocolCallContext* context, int32_t searchType, int32_t modeID, bool ranked,
                      const qList<int32_t>& customs, const ResultRange& range,
                      qList<GatheringHolder>* found) {
    return Call(context, kCustomFind, searchType, modeID, ranked, customs, range, found);
  }
};

}  // namespace Dideze
