#include "engine/os/user/PlatformMsgs.h"
#include "game/net/Net.h"
#include "game/net/NetGameData.h"
#include "game/net/search/NetSearchResult.h"
#include "game/net/search/SessionSearcher.h"
#include "game/net/server/Server.h"
#include "game/net/server/VeltranoGathering.h"
#include "middleware/backend/matchmaking/MatchMakingClient.h"

namespace {

using Dideze::CustomMatchMakingClient;
using Dideze::GatheringHolder;

constexpr Dideze::ResultRange kResultWindow{CustomMatchMakingClient::kAnyOffset, 8};

/// A question to the matchmaking service. The network thread writes the answer until the call ends.
template <class Answer>
struct Query {
  bool IsOver() const { return !call.CallIsInProgress(); }
  bool Succeeded() const { return call.GetState() == Dideze::CallContext::CallSuccess; }

  Answer answer;
  Dideze::ProtocolCallContext call;  ///< Last, so that it ends before the answer goes.
};

/// Searches among the gatherings of the back end.
class BackEndSessionSearcher : public SessionSearcher {
 public:
  void Poll() override {
    if (mSearch && mSearch->IsOver()) FinishSearch();
    if (mInvite && mInvite->IsOver()) FinishInvite();
  }

  void StartSearching(int player, const SearchSettings& settings) override;

  void StopSearching() override {
    mSearch.reset();
    SessionSearcher::StopSearching();
  }

 private:
  bool OnMsg(const InviteAcceptedMsg& msg) override;
  void FinishSearch();
  void FinishInvite();

  std::optional<Query<Dideze::qList<GatheringHolder>>> mSearch;
  std::optional<Query<GatheringHolder>> mInvite;
};

// Without a login the call never starts, and the search ends at the next poll.
void BackEndSessionSearcher::StartSearching(int player, const SearchSettings& settings) {
  SessionSearcher::StartSearching(player, settings);
  if (TheNet->GetGameData()->IsLocalNetwork()) return;
  mSearch.emplace();
  CustomMatchMakingClient* client = TheNet->GetServer()->GetCustomMatchMakingClient();
  if (!client) return;

  Dideze::qList<int32_t> customs;
  for (int i = 0; i < settings.NumCustomSettings(); ++i)
    customs.push_back(settings.GetCustomValue(i));
  client->CallCustomFind(&mSearch->call, settings.Type(), settings.ModeID(), settings.IsRanked(),
                         customs, kResultWindow, &mSearch->answer);
}

void BackEndSessionSearcher::FinishSearch() {
  for (const GatheringHolder& gathering : mSearch->answer) {
    auto result = std::make_unique<NetSearchResult>(SessionData{});
    if (result->ReadFrom(gathering.Get())) UpdateSearchList(std::move(result));
  }
  StopSearching();
}

bool BackEndSessionSearcher::OnMsg(const InviteAcceptedMsg& msg) {
  Dideze::MatchMakingClient* client = TheNet->GetServer()->GetMatchMakingClient();
  if (!client) return false;
  mInvite.emplace();
  client->FindByID(&mInvite->call, msg.GatheringID(), &mInvite->answer);
  return true;
}

void BackEndSessionSearcher::FinishInvite() {
  const bool found = mInvite->Succeeded() && GetLastInviteResult()->ReadFrom(mInvite->answer.Get());
  mInvite.reset();
  Export(InviteAcceptedMsg(0, 0u, !found));
}

}  // namespace

std::unique_ptr<SessionSearcher> SessionSearcher::New() {
  return std::make_unique<BackEndSessionSearcher>();
}
