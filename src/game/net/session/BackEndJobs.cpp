#include "game/net/session/BackEndJobs.h"

#include "game/net/Net.h"
#include "game/net/peer/DidezeSession.h"
#include "game/net/server/Server.h"
#include "game/net/session/SessionEvents.h"
#include "middleware/backend/matchmaking/MatchMakingClient.h"
#include "middleware/backend/secure/SecureConnectionClient.h"
#include "middleware/core/Scheduler.h"
#include "middleware/session/Session.h"

using Dideze::MatchMakingClient;

namespace {

void ReportReady(Vtn::Object& session, bool success) {
  session.Handle(SessionReadyMsg(success), true);
}

}  // namespace

void BackEndJob::Advance() {
  if (++mStep == mNumSteps) return;
  MatchMakingClient* client = TheNet->GetServer()->GetMatchMakingClient();
  mCall->Reset();
  mFailed = !client || !Send(mStep, *client);
}

bool BackEndJob::IsFinished() {
  if (mFailed || !TheNet->GetServer()->IsConnected()) return true;
  if (mCall->CallIsInProgress()) return false;
  if (mCall->GetState() != Dideze::CallContext::CallSuccess) return true;
  Advance();
  return mFailed || mStep == mNumSteps;
}

void BackEndJob::Cancel(Vtn::Object* owner) {
  mCall->Abandon();
  Report(*owner, false);
}

void BackEndJob::LeaveCall(Dideze::CallContext::CompletionCallback onSuccess) {
  Dideze::ScopedCS lock(Dideze::Scheduler::SystemLock());
  if (!mCall->CallIsInProgress()) return;
  mCall->RegisterSuccessCallback(std::move(onSuccess));
  mCall->SetFlag(Dideze::CallContext::ReleaseOnCompletion);
  std::exchange(mCall, Dideze::MakeRef<Dideze::ProtocolCallContext>()).Detach();
}

bool MakeSessionJob::Send(int step, MatchMakingClient& client) {
  if (!mGathering) return false;
  if (step == kRegister) return client.RegisterGathering(Call(), mGathering);
  mData.gatheringID = mGathering->id;
  return step == kParticipate ? client.Participate(Call(), mData.gatheringID, "")
                              : client.LaunchSession(Call(), mData.gatheringID, "");
}

// Only the answer tells the id by which the service forgets the gathering again.
void MakeSessionJob::Cancel(Vtn::Object* owner) {
  MatchMakingClient* client = TheNet->GetServer()->GetMatchMakingClient();
  if (CurrentStep() == kRegister && client) {
    LeaveCall([client, gathering = mGathering.Watch().lock()](Dideze::CallContext&) {
      Dideze::ProtocolCallContext call;
      client->UnregisterGathering(&call, gathering->id);
    });
  }
  BackEndJob::Cancel(owner);
}

void MakeSessionJob::Report(Vtn::Object& owner, bool success) { ReportReady(owner, success); }

void RenewSessionJob::Report(Vtn::Object& owner, bool success) {
  owner.Handle(Message(kFinished, success), true);
}

bool MigrateHostJob::Send(int step, MatchMakingClient& client) {
  return step == kFind ? client.FindByID(Call(), mGatheringID, &mFound)
                       : client.UpdateSessionHost(Call(), mGatheringID);
}

void MigrateHostJob::Report(Vtn::Object& owner, bool success) {
  owner.Handle(Message(RenewSessionJob::kFinished, success), true);
}

void MakeOfflineSessionJob::Cancel(Vtn::Object* owner) { ReportReady(*owner, false); }
void MakeOfflineSessionJob::OnCompletion(Vtn::Object* owner) { ReportReady(*owner, true); }

bool JoinSessionJob::Send(int step, MatchMakingClient& client) {
  if (step == kParticipate) return client.Participate(Call(), mTarget.gatheringID, "");
  if (step == kJoinStations) return Dideze::Session::JoinSessionImpl(Call(), mHostURLs);
  return TheNet->GetServer()->GetSecureConnectionClient()->RequestURLs(Call(), mTarget.hostID,
                                                                       &mHostURLs);
}

void JoinSessionJob::StopJoiningStations() {
  if (CurrentStep() != kJoinStations || !Call()->CallIsInProgress()) return;
  Dideze::Scheduler::WaitUntil(Dideze::kInfiniteTimeout, [this] {
    if (!Call()->CallIsInProgress()) return true;
    DidezeSession::CancelJoinSession();
    return false;
  });
}

void JoinSessionJob::Cancel(Vtn::Object* owner) {
  StopJoiningStations();
  BackEndJob::Cancel(owner);
}

// The loss of the login ends the job while the stations may still be connecting.
void JoinSessionJob::OnCompletion(Vtn::Object* owner) {
  StopJoiningStations();
  BackEndJob::OnCompletion(owner);
}

void JoinSessionJob::Report(Vtn::Object& owner, bool success) { ReportReady(owner, success); }

bool UpdateSettingsJob::Send(int, MatchMakingClient& client) {
  return client.UpdateGathering(Call(), mGathering);
}

void UpdateSettingsJob::Report(Vtn::Object& owner, bool success) {
  owner.Handle(Message(kFinished, success), true);
}

bool ChangeSessionStateJob::Send(int, MatchMakingClient& client) {
  return client.SetState(Call(), mGatheringID, mState);
}
