#pragma once

#include "game/net/session/NetSession.h"

/// The session as the online service's matchmaking takes part in it. A session on the local
/// network, which includes all play on one machine, does without the service. Owned by Net.
// TODO(online): the gathering that a host registers and a joiner takes part in, its state at the
// start and the end of a game, its settings, invitations and the migration of its host.
class BackEndSession : public NetSession {
 public:
  ~BackEndSession() override { Jobs().CancelAllJobs(); }

  bool Join(NetSearchResult* result) override;
  void SetInvitesAllowed(bool) override {}
  void UpdateSettings() override {}

 private:
  void MakeSession(bool queued) override;
  void DeleteSession() override { Jobs().CancelJob(mMakeJobID); }
  void CancelJoin() override { Jobs().CancelJob(mJoinJobID); }
  void FinishJoin(const JoinResponseMsg&) override {}
  void RegisterArbitration() override {}

  int mMakeJobID = Job::kNone;
  int mJoinJobID = Job::kNone;
};
