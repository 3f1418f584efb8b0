#include "game/net/session/BackEndSession.h"

#include "engine/obj/MessageTable.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/os/user/User.h"
#include "game/net/Net.h"
#include "game/net/NetGameData.h"
#include "game/net/search/NetSearchResult.h"
#include "game/net/server/Server.h"
#include "game/net/server/VeltranoGathering.h"
#include "game/net/session/BackEndJobs.h"
#include "game/net/session/SessionMessages.h"
#include "middleware/backend/matchmaking/MatchMakingClient.h"
#include "middleware/core/Scheduler.h"

using Dideze::MatchMakingClient;
using Dideze::ProtocolCallContext;
using Dideze::Scheduler;
using Dideze::VeltranoGathering;

namespace {

/// Null while logged out.
MatchMakingClient* MatchMaking() { return TheNet->GetServer()->GetMatchMakingClient(); }

}  // namespace

std::unique_ptr<NetSession> NetSession::New() { return std::make_unique<BackEndSession>(); }

BackEndSession::~BackEndSession() {
  // Or it would register a gathering in place of one that it could not inherit.
  mParticipating = false;
  CancelWork();
  mReports.CancelAllJobs();
}

DataNode BackEndSession::Handle(DataArray* msg, bool warn) {
  static const MessageTable<BackEndSession> kMessages{
      {UpdateSettingsJob::kFinished, [](BackEndSession&) { return true; }},
      {RenewSessionJob::kFinished, &BackEndSession::OnHostMigrated},
  };
  return kMessages.Dispatch<NetSession>(*this, msg, warn);
}

void BackEndSession::Poll() {
  NetSession::Poll();
  RenewGathering();
  if (Data().gatheringID != 0 && std::exchange(mOwesUpdate, false)) UpdateSettings();
  mReports.Poll();
}

// Hosting

void BackEndSession::MakeSession(bool queued) {
  std::unique_ptr<Job> job = TheNet->GetGameData()->IsLocalNetwork()
                                 ? std::make_unique<MakeOfflineSessionJob>()
                                 : PrepareGathering<MakeSessionJob>();
  if (queued) {
    mMakeJobID = Jobs().QueueJob(std::move(job));
    return;
  }
  job->Start();
  if (!job->IsFinished()) {
    Scheduler::WaitUntil(Dideze::kInfiniteTimeout, [&] { return job->IsFinished(); });
  }
  job->OnCompletion(this);
}

template <class RegistrationJob>
std::unique_ptr<Job> BackEndSession::PrepareGathering() {
  const User* host = Net::GetUser(GetLocalHost());
  Data().hostID = host ? TheNet->GetServer()->GetPlayerID(host->GetPadNum()) : 0;
  mGathering = std::make_unique<VeltranoGathering>();
  mGathering->maxParticipants = TheNet->GetGameData()->GetNumPlayersAllowed();
  DescribeSession();
  return std::make_unique<RegistrationJob>(mGathering, Data());
}

// The service forgets a host's gathering along with its login, which a band may outlive in a song.
void BackEndSession::RenewGathering() {
  const bool isKnown = !mGathering || MatchMaking();
  if (std::exchange(mGatheringIsKnown, isKnown) || !isKnown || !mGathering || !IsHost()) return;
  mReports.QueueJob(PrepareGathering<RenewSessionJob>());
}

void BackEndSession::DescribeSession() {
  VeltranoGathering& gathering = *mGathering.As<VeltranoGathering>();
  const SessionSettings& settings = Settings();
  gathering.modeID = settings.ModeID();
  gathering.ranked = settings.IsRanked();
  gathering.isPublic = settings.IsPublic();
  const int count = std::min<int>(settings.NumCustomSettings(), gathering.customs.size());
  for (int i = 0; i < count; ++i) gathering.customs[i] = settings.GetCustomValue(i);
  NetSearchResult::New(Data())->WriteTo(gathering);
}

void BackEndSession::UpdateSettings() {
  if (!mGathering || !IsHost()) return;
  DescribeSession();
  // The service knows it by an id that comes with the answer to its registration.
  mOwesUpdate = Data().gatheringID == 0;
  if (!mOwesUpdate && MatchMaking()) {
    mReports.QueueJob(std::make_unique<UpdateSettingsJob>(mGathering));
  }
}

void BackEndSession::StartSession() {
  NetSession::StartSession();
  ChangeState(VeltranoGathering::kPlaying);
}

void BackEndSession::EndSession(bool arbitrated, bool) {
  NetSession::EndSession(arbitrated, false);
  ChangeState(VeltranoGathering::kPlayed);
}

void BackEndSession::ChangeState(uint32_t state) {
  if (!mGathering || !IsHost()) return;
  mReports.QueueJob(std::make_unique<ChangeSessionStateJob>(Data().gatheringID, state));
}

void BackEndSession::SendInvitation(const Friend& invited, std::string_view subject,
                                    std::string_view body) {
  MemStream attachment;
  attachment << Data().gatheringID;
  attachment.Seek(0);
  ThePlatformMgr->SendMsg(invited, subject, body, attachment);
}

void BackEndSession::DeleteSession() {
  Jobs().CancelJob(mMakeJobID);
  const bool participated = std::exchange(mParticipating, false);
  mReports.CancelAllJobs();
  if (participated) LeaveSession(Data());

  // The answer to a registration writes the id on the network thread.
  Dideze::ScopedCS lock(Scheduler::SystemLock());
  for (Dideze::GatheringHolder* holder : {&mGathering, &mInherited}) {
    const Dideze::GatheringHolder gathering = std::move(*holder);
    MatchMakingClient* client = MatchMaking();
    if (!gathering || gathering->id == 0 || !client) continue;
    ProtocolCallContext call;
    client->UnregisterGathering(&call, gathering->id);
  }
}

// Joining

bool BackEndSession::Join(NetSearchResult* result) {
  if (!NetSession::Join(result)) return false;
  mJoinJobID = Jobs().QueueJob(std::make_unique<JoinSessionJob>(JoinTarget()));
  return true;
}

void BackEndSession::FinishJoin(const JoinResponseMsg& response) {
  if (TheNet->GetGameData()->IsLocalNetwork()) return;
  if (!response.Joined()) return LeaveSession(JoinTarget());
  DeleteSession();
  mParticipating = true;
}

void BackEndSession::LeaveSession(const SessionData& data) {
  ProtocolCallContext call;
  if (MatchMakingClient* client = MatchMaking()) {
    client->CancelParticipation(&call, data.gatheringID, "");
  }
}

// The host has gone

void BackEndSession::MigrateHost() {
  if (!mParticipating) return;
  mReports.QueueJob(std::make_unique<MigrateHostJob>(Data().gatheringID, mInherited));
}

void BackEndSession::OnHostMigrated(bool success) {
  const bool inherits = std::exchange(mParticipating, false);
  if (inherits && (!success || !mInherited.As<VeltranoGathering>())) {
    // A host that takes its leave withdraws the gathering.
    mInherited = {};
    mReports.QueueJob(PrepareGathering<RenewSessionJob>());
    return;
  }
  if (!success) return;
  if (inherits) mGathering = std::move(mInherited);
  Data().hostID = TheNet->GetServer()->GetPlayerID(0);
  UpdateSettings();
}
