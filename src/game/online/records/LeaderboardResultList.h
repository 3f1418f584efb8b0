#pragma once

#include <vector>

#include "engine/system/String.h"
#include "engine/system/VtGuid.h"
#include "game/online/gateway/Updatable.h"
#include "game/online/protocols/QKResultRecords.h"

/// Whose entry on a leaderboard: a band's, a player's, or nobody's.
struct EntityID {
  enum Kind : int { kNone, kBand, kPlayer };

  static EntityID Band(const VtGuid& guid) { return {kBand, guid, 0}; }
  static EntityID Player(uint32_t playerID) { return {kPlayer, {}, playerID}; }

  bool IsEmpty() const { return guid.IsNull() && playerID == 0; }
  /// Whether a row with this identity is `entry`'s. One made while logged out is any player's.
  bool Matches(const EntityID& entry) const {
    return kind == entry.kind && guid == entry.guid &&
           (playerID == 0 || playerID == entry.playerID);
  }

  Kind kind = kNone;
  VtGuid guid;
  uint32_t playerID = 0;
};

struct LeaderboardResultRow {
  EntityID entry;
  String name;  ///< A player's may be a full login name.
  int rank = 0;
  int64_t score = 0;
};

/// The order of a board that is made here: by score, and then by name.
bool RowHasHigherScore(const LeaderboardResultRow& a, const LeaderboardResultRow& b);

/// The rows of one request, best rank first. A member of the data set that asks.
class LeaderboardResultList : public Updatable {
 public:
  const std::vector<LeaderboardResultRow>& GetRowList() const { return mRows; }
  /// Takes rows that were made here, and ranks them.
  void SetLocalRows(std::vector<LeaderboardResultRow> rows);
  void Clear() { mRows.clear(); }

 protected:
  std::vector<LeaderboardResultRow> mRows;
};

class PlayerResultList : public LeaderboardResultList {
 public:
  /// Where the answer is decoded.
  Dideze::qList<Dideze::QKSoloResults>* Answer() { return &mAnswer; }
  void Update(Message*) override;

 private:
  Dideze::qList<Dideze::QKSoloResults> mAnswer;
};

class DuviResultList : public LeaderboardResultList {
 public:
  Dideze::qList<Dideze::QKDuviResults>* Answer() { return &mAnswer; }
  void Update(Message*) override;

 private:
  Dideze::qList<Dideze::QKDuviResults> mAnswer;
};
