#include "middleware/objects/services/ElectionTable.h"

#include <algorithm>

namespace Dideze {
namespace {

/// How long an election is remembered after its close.
constexpr int64_t kMemoryMs = 5000;
constexpr int64_t kConfirmationPollMs = 100;

}  // namespace

ElectionTable::Verdict ElectionTable::ElectNewMaster(DOHandle object, DOHandle oldMaster,
                                                     const Bid& bid) {
  const Verdict verdict = UpdateElectionTable({object, oldMaster}, bid);
  CleanupTable();
  return verdict;
}

ElectionTable::Verdict ElectionTable::UpdateElectionTable(Key key, const Bid& bid) {
  const auto [position, isNew] = mEntries.try_emplace(key);
  TableEntry& entry = position->second;
  entry.m_byVersion = std::max(entry.m_byVersion, (bid.version + 1).GetValue());
  if (isNew || (!entry.IsClosed() && entry.PreferNewValue(bid.affinity))) entry.UpdateEntry(bid);
  if (!entry.IsClosed()) entry.TestDeadline();

  if (entry.IsClosed() && (bid.candidate == entry.m_hCandidate || entry.m_bConfirmed)) {
    return {.winner = entry.m_hCandidate, .version = MasterVersion(entry.m_byVersion)};
  }
  return {.waitHintMs = entry.ComputeWaitHint()};
}

void ElectionTable::ConfirmElection(DOHandle object, DOHandle oldMaster, DOHandle newMaster) {
  const auto found = mEntries.find({object, oldMaster});
  if (found != mEntries.end() && found->second.m_hCandidate == newMaster)
    found->second.m_bConfirmed = true;
}

void ElectionTable::ProcessLeavingStation(DOHandle station) {
  std::erase_if(mEntries,
                [station](const auto& entry) { return entry.second.m_hCandidate == station; });
}

bool ElectionTable::ElectionIsInProgress() {
  CleanupTable();
  return !mEntries.empty();
}

void ElectionTable::CleanupTable() {
  std::erase_if(mEntries, [now = Time::GetTime()](const auto& entry) {
    return now > entry.second.m_tExpiry;
  });
}

void ElectionTable::TableEntry::UpdateEntry(const Bid& bid) {
  m_hCandidate = bid.candidate;
  m_byAffinity = bid.affinity;
  if (bid.affinity == kDecisiveAffinity) {
    CloseElection();
  } else {
    SetDeadline(Time::GetTime() + bid.delayMs);
  }
}

void ElectionTable::TableEntry::SetDeadline(Time deadline) {
  m_tDeadline = deadline;
  m_tExpiry = deadline + kMemoryMs;
}

void ElectionTable::TableEntry::CloseElection() {
  m_tDeadline = Time();
  m_tExpiry = Time::GetTime() + kMemoryMs;
}

void ElectionTable::TableEntry::TestDeadline() {
  if (Time::GetTime() > m_tDeadline) CloseElection();
}

int64_t ElectionTable::TableEntry::ComputeWaitHint() const {
  return IsClosed() ? kConfirmationPollMs : m_tDeadline - Time::GetTime();
}

}  // namespace Dideze
