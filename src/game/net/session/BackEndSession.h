#pragma once

#include "game/net/session/NetSession.h"
#include "middleware/backend/matchmaking/Gathering.h"

/// The session as the online service's matchmaking takes part in it: a host keeps a gathering there
/// that describes it, and a joiner takes part in the host's. A session on the local network, which
/// includes all play on one machine, does without the service. Owned by Net.
class BackEndSession : public NetSession {
 public:
  ~BackEndSession() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  void Poll() override;

  bool Join(NetSearchResult* result) override;
  void SetInvitesAllowed(bool) override {}
  void UpdateSettings() override;

 private:
  void MakeSession(bool queued) override;
  void SendInvitation(const Friend& invited, std::string_view subject,
                      std::string_view body) override;
  void DeleteSession() override;
  void CancelJoin() override { Jobs().CancelJob(mJoinJobID); }
  void FinishJoin(const JoinResponseMsg& response) override;
  void RegisterArbitration() override {}
  void StartSession() override;
  void EndSession(bool arbitrated, bool abandon) override;
  void MigrateHost() override;
  void OnHostMigrated(bool success);

  template <class RegistrationJob>
  std::unique_ptr<Job> PrepareGathering();
  void RenewGathering();
  void DescribeSession();
  void ChangeState(uint32_t state);
  static void LeaveSession(const SessionData& data);

  Dideze::GatheringHolder mGathering;  ///< Empty unless this machine hosts one.
  bool mGatheringIsKnown = true;       ///< False while the login that it belonged to is lost.
  bool mOwesUpdate = false;            ///< To a gathering that is still being registered.
  bool mParticipating = false;         ///< In another machine's.
  Dideze::GatheringHolder mInherited;  ///< From a host that has gone, while that is being settled.
  int mMakeJobID = Job::kNone;
  int mJoinJobID = Job::kNone;
  /// What the service is told about the session. No session waits for its answers.
  JobMgr mReports{this};
};
