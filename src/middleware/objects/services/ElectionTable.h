#pragma once

#include <map>

#include "middleware/objects/store/DORef.h"

namespace Dideze {

/// The elections of new masters, one for each object and lost master. Part of the referee.
class ElectionTable {
 public:
  /// A bid of this affinity wins at once.
  static constexpr uint8_t kDecisiveAffinity = 255;

  struct Bid {
    DOHandle candidate;
    /// The object's version as the candidate knows it.
    MasterVersion version;
    uint8_t affinity = 0;
    /// How long the election stays open for better bids.
    int32_t delayMs = 0;
  };
  struct Verdict {
    /// Invalid when the candidate must ask again.
    DOHandle winner;
    MasterVersion version;
    int64_t waitHintMs = 0;
  };

  /// The best bid wins, and the first among equals. Losers are told once the winner has confirmed.
  Verdict ElectNewMaster(DOHandle object, DOHandle oldMaster, const Bid& bid);
  /// Counts only for the front runner.
  void ConfirmElection(DOHandle object, DOHandle oldMaster, DOHandle newMaster);
  void DeclinePromotion(DOHandle object, DOHandle oldMaster) {
    mEntries.erase({object, oldMaster});
  }
  /// Forgets the elections that the station leads.
  void ProcessLeavingStation(DOHandle station);
  bool ElectionIsInProgress();

 private:
  struct TableEntry {
    bool PreferNewValue(uint8_t affinity) const {
      return !m_hCandidate.IsValid() || affinity > m_byAffinity;
    }
    bool IsClosed() const { return m_tDeadline.IsZero(); }
    void UpdateEntry(const Bid& bid);
    void SetDeadline(Time deadline);
    void CloseElection();
    void TestDeadline();
    int64_t ComputeWaitHint() const;

    DOHandle m_hCandidate;
    uint8_t m_byVersion = 0;
    uint8_t m_byAffinity = 0;
    Time m_tExpiry;
    Time m_tDeadline;
    bool m_bConfirmed = false;
  };
  using Key = std::pair<DOHandle, DOHandle>;

  Verdict UpdateElectionTable(Key key, const Bid& bid);
  void CleanupTable();

  std::map<Key, TableEntry> mEntries;
};

}  // namespace Dideze
