#pragma once

#include <map>
#include <set>

#include "backend/Held.h"
#include "backend/Service.h"
#include "game/net/server/VeltranoGathering.h"

namespace Dideze {

/// Keeps the gatherings, each for as long as its host is logged in. Stations drop the flags that
/// the methods answer, so every refusal fails the call.
class MatchMakingService : public Service {
 public:
  using Record = Held<VeltranoGathering>;

  struct Entry {
    Record gathering;
    uint32_t hostConnection = 0;
    std::set<uint32_t> participants;  ///< Their connections.
  };

  explicit MatchMakingService(BackEndServer& server);

  /// By id, and so the oldest first.
  const std::map<uint32_t, Entry>& GetEntries() const { return mEntries; }
  void ConnectionClosed(uint32_t connectionID) override;

 private:
  uint32_t RegisterGathering(const Record& gathering);
  bool UnregisterGathering(uint32_t id);
  bool UpdateGathering(const Record& gathering);
  bool Participate(uint32_t id, const String&);
  bool CancelParticipation(uint32_t id, const String&);
  bool FindBySingleID(uint32_t id, Record* gathering);
  bool LaunchSession(uint32_t id, const String&) { return FindHosted(id); }
  bool SetState(uint32_t id, uint32_t state);
  /// Nobody can show that a session's host has gone, so a gathering goes with its host's login. The
  /// game then registers another.
  void UpdateSessionHost(uint32_t id) { FindHosted(id); }

  /// Each fails the call when it finds nothing.
  Entry* Find(uint32_t id);
  Entry* FindHosted(uint32_t id);

  std::map<uint32_t, Entry> mEntries;
  uint32_t mLastID = 0;
};

/// The game's search among those gatherings.
class SearchService : public Service {
 public:
  SearchService(BackEndServer& server, const MatchMakingService& matchMaking);

 private:
  void CustomFind(int32_t, int32_t modeID, bool ranked, const std::vector<int32_t>& customs,
                  const ResultRange& range, qList<MatchMakingService::Record>* found);

  const MatchMakingService& mMatchMaking;
};

}  // namespace Dideze
