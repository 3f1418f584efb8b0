#pragma once

// The back-end session's dealings with matchmaking. Each job reports to the session, and fails at
// its next poll when the login is lost.

#include "game/net/session/JobMgr.h"
#include "game/net/session/SessionData.h"
#include "middleware/backend/matchmaking/Gathering.h"
#include "middleware/base/Containers.h"
#include "middleware/rmc/ProtocolCallContext.h"
#include "middleware/transport/StationURL.h"

namespace Dideze {
class MatchMakingClient;
}

/// A series of calls, each of which is made once the one before has succeeded.
class BackEndJob : public Job {
 public:
  void Start() override { Advance(); }
  bool IsFinished() override;
  void Cancel(Vtn::Object* owner) override;
  void OnCompletion(Vtn::Object* owner) override { Report(*owner, mStep == mNumSteps); }

 protected:
  explicit BackEndJob(int numSteps) : mNumSteps(numSteps) {}

  Dideze::ProtocolCallContext* Call() { return mCall.Get(); }
  int CurrentStep() const { return mStep; }
  /// Lets the call in progress end by itself, after the job, and does that if it succeeds.
  void LeaveCall(Dideze::CallContext::CompletionCallback onSuccess);

 private:
  /// False when the call of that step was not sent.
  virtual bool Send(int step, Dideze::MatchMakingClient& client) = 0;
  virtual void Report(Vtn::Object& /*owner*/, bool /*success*/) {}

  void Advance();

  Dideze::Ref<Dideze::ProtocolCallContext> mCall = Dideze::MakeRef<Dideze::ProtocolCallContext>();
  int mNumSteps;
  int mStep = -1;
  bool mFailed = false;
};

/// Registers the session's gathering, takes part in it and launches it. Reports "session_ready".
class MakeSessionJob : public BackEndJob {
 public:
  /// Both are the session's. `data` receives the gathering's id.
  MakeSessionJob(const Dideze::GatheringHolder& gathering, SessionData& data)
      : BackEndJob(kNumSteps), mGathering(gathering), mData(data) {}

  void Cancel(Vtn::Object* owner) override;

 private:
  enum Step { kRegister, kParticipate, kLaunch, kNumSteps };

  bool Send(int step, Dideze::MatchMakingClient& client) override;
  void Report(Vtn::Object& owner, bool success) override;

  const Dideze::GatheringHolder& mGathering;
  SessionData& mData;
};

/// Does the same for a session that goes on under a new host. Reports kFinished.
class RenewSessionJob : public MakeSessionJob {
 public:
  /// What it and the next job report, with whether the session has a gathering again.
  static constexpr char kFinished[] = "host_migrated";

  using MakeSessionJob::MakeSessionJob;

 private:
  void Report(Vtn::Object& owner, bool success) override;
};

/// Takes over the gathering of a host that has gone. Reports RenewSessionJob::kFinished.
class MigrateHostJob : public BackEndJob {
 public:
  /// The holder is the session's, and receives the gathering.
  MigrateHostJob(uint32_t gatheringID, Dideze::GatheringHolder& found)
      : BackEndJob(kNumSteps), mGatheringID(gatheringID), mFound(found) {}
  ~MigrateHostJob() override { Call()->Abandon(); }

 private:
  enum Step { kFind, kUpdateHost, kNumSteps };

  bool Send(int step, Dideze::MatchMakingClient& client) override;
  void Report(Vtn::Object& owner, bool success) override;

  uint32_t mGatheringID;
  Dideze::GatheringHolder& mFound;
};

/// Has nothing to do but report "session_ready" in its turn.
class MakeOfflineSessionJob : public Job {
 public:
  void Start() override {}
  bool IsFinished() override { return true; }
  void Cancel(Vtn::Object* owner) override;
  void OnCompletion(Vtn::Object* owner) override;
};

/// Takes part in a host's gathering, asks where the host is, and connects to its stations. Reports
/// "session_ready".
class JoinSessionJob : public BackEndJob {
 public:
  explicit JoinSessionJob(const SessionData& target) : BackEndJob(kNumSteps), mTarget(target) {}
  ~JoinSessionJob() override { Call()->Abandon(); }

  void Cancel(Vtn::Object* owner) override;
  void OnCompletion(Vtn::Object* owner) override;

 private:
  enum Step { kParticipate, kRequestURLs, kJoinStations, kNumSteps };

  bool Send(int step, Dideze::MatchMakingClient& client) override;
  void Report(Vtn::Object& owner, bool success) override;
  void StopJoiningStations();

  SessionData mTarget;
  Dideze::qList<Dideze::StationURL> mHostURLs;
};

class UpdateSettingsJob : public BackEndJob {
 public:
  /// What it reports, with whether the service has taken the update.
  static constexpr char kFinished[] = "update_finished";

  /// The holder is the session's.
  explicit UpdateSettingsJob(const Dideze::GatheringHolder& gathering)
      : BackEndJob(1), mGathering(gathering) {}

 private:
  bool Send(int, Dideze::MatchMakingClient& client) override;
  void Report(Vtn::Object& owner, bool success) override;

  const Dideze::GatheringHolder& mGathering;
};

class ChangeSessionStateJob : public BackEndJob {
 public:
  ChangeSessionStateJob(uint32_t gatheringID, uint32_t state)
      : BackEndJob(1), mGatheringID(gatheringID), mState(state) {}

 private:
  bool Send(int, Dideze::MatchMakingClient& client) override;

  uint32_t mGatheringID;
  uint32_t mState;
};
