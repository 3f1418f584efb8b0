#include "backend/services/MatchMakingService.h"

#include <algorithm>

#include "backend/BackEndServer.h"
#include "middleware/backend/matchmaking/MatchMakingProtocol.h"

namespace Dideze {
namespace {

constexpr int kMaxGatheringsPerStation = 8;
constexpr uint32_t kMaxResults = 8;

// The first custom value is the channel. A ranked game has its difficulty next; any other has the
// places for drums, vocals and guitars, which are those open in a gathering and those needed in a
// search.
constexpr size_t kChannel = 0;
constexpr size_t kDifficulty = 1;
constexpr size_t kPlaces[] = {1, 2, 3};

bool Suits(const VeltranoGathering& gathering, const std::vector<int32_t>& asked) {
  const auto wanted = [&](size_t index) { return index < asked.size() ? asked[index] : 0; };
  const auto& offered = gathering.customs;
  if (offered[kChannel] != wanted(kChannel)) return false;
  if (gathering.ranked) return offered[kDifficulty] == wanted(kDifficulty);
  return std::ranges::all_of(kPlaces,
                             [&](size_t index) { return offered[index] >= wanted(index); });
}

bool IsOpen(const VeltranoGathering& gathering) {
  return gathering.isPublic && gathering.state != VeltranoGathering::kPlaying;
}

}  // namespace

MatchMakingService::MatchMakingService(BackEndServer& server)
    : Service(server, MatchMakingProtocolClient::kProtocolID) {
  using enum MatchMakingProtocolClient::Method;
  DeclareMethod(kRegisterGathering, &MatchMakingService::RegisterGathering);
  DeclareMethod(kUnregisterGathering, &MatchMakingService::UnregisterGathering);
  DeclareMethod(kUpdateGathering, &MatchMakingService::UpdateGathering);
  DeclareMethod(kParticipate, &MatchMakingService::Participate);
  DeclareMethod(kCancelParticipation, &MatchMakingService::CancelParticipation);
  DeclareMethod(kFindBySingleID, &MatchMakingService::FindBySingleID);
  DeclareMethod(kLaunchSession, &MatchMakingService::LaunchSession);
  DeclareMethod(kSetState, &MatchMakingService::SetState);
  DeclareMethod(kUpdateSessionHost, &MatchMakingService::UpdateSessionHost);
}

MatchMakingService::Entry* MatchMakingService::Find(uint32_t id) {
  const auto found = mEntries.find(id);
  return found != mEntries.end() ? &found->second : Refuse<Entry*>(Result::kInvalidArgument);
}

MatchMakingService::Entry* MatchMakingService::FindHosted(uint32_t id) {
  Entry* entry = Find(id);
  if (!entry || entry->hostConnection == GetCallerCID()) return entry;
  return Refuse<Entry*>(Result::kAccessDenied);
}

uint32_t MatchMakingService::RegisterGathering(const Record& gathering) {
  // A station that gives up a registration in mid-call never learns what to unregister.
  const auto hostOf = [](const auto& item) { return item.second.hostConnection; };
  if (std::ranges::count(mEntries, GetCallerCID(), hostOf) >= kMaxGatheringsPerStation) {
    mEntries.erase(std::ranges::find(mEntries, GetCallerCID(), hostOf));
  }
  Entry& entry = mEntries[++mLastID] = {gathering, GetCallerCID(), {}};
  entry.gathering.id = mLastID;
  entry.gathering.ownerID = entry.gathering.hostID = GetCallerPID();
  return mLastID;
}

bool MatchMakingService::UnregisterGathering(uint32_t id) {
  return FindHosted(id) && mEntries.erase(id);
}

// A host's own copy never learns of what the service has set.
bool MatchMakingService::UpdateGathering(const Record& gathering) {
  Entry* entry = FindHosted(gathering.id);
  if (!entry) return false;
  const Record old = std::exchange(entry->gathering, gathering);
  entry->gathering.ownerID = old.ownerID;
  entry->gathering.hostID = old.hostID;
  entry->gathering.state = old.state;
  return true;
}

bool MatchMakingService::Participate(uint32_t id, const String&) {
  Entry* entry = Find(id);
  if (entry) entry->participants.insert(GetCallerCID());
  return entry;
}

bool MatchMakingService::CancelParticipation(uint32_t id, const String&) {
  Entry* entry = Find(id);
  if (entry) entry->participants.erase(GetCallerCID());
  return entry;
}

bool MatchMakingService::FindBySingleID(uint32_t id, Record* gathering) {
  const Entry* entry = Find(id);
  if (entry) *gathering = entry->gathering;
  return entry;
}

bool MatchMakingService::SetState(uint32_t id, uint32_t state) {
  Entry* entry = FindHosted(id);
  if (entry) entry->gathering.state = state;
  return entry;
}

void MatchMakingService::ConnectionClosed(uint32_t connectionID) {
  std::erase_if(mEntries,
                [&](const auto& item) { return item.second.hostConnection == connectionID; });
  for (auto& [id, entry] : mEntries) entry.participants.erase(connectionID);
}

SearchService::SearchService(BackEndServer& server, const MatchMakingService& matchMaking)
    : Service(server, CustomMatchMakingClient::kProtocolID), mMatchMaking(matchMaking) {
  DeclareMethod(CustomMatchMakingClient::kCustomFind, &SearchService::CustomFind);
}

void SearchService::CustomFind(int32_t, int32_t modeID, bool ranked,
                               const std::vector<int32_t>& customs, const ResultRange& range,
                               qList<MatchMakingService::Record>* found) {
  for (const auto& [id, entry] : mMatchMaking.GetEntries()) {
    if (found->size() == std::min(range.size, kMaxResults)) return;
    const MatchMakingService::Record& gathering = entry.gathering;
    if (gathering.hostID != GetCallerPID() && IsOpen(gathering) && gathering.modeID == modeID &&
        gathering.ranked == ranked && Suits(gathering, customs) &&
        Server().IsHeardFrom(entry.hostConnection)) {
      found->push_back(gathering);
    }
  }
}

}  // namespace Dideze
