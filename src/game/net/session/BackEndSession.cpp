#include "game/net/session/BackEndSession.h"

#include "game/net/Net.h"
#include "game/net/NetGameData.h"

namespace {

/// Has nothing to do but report "session_ready" in its turn.
class MakeOfflineSessionJob : public Job {
 public:
  void Start() override {}
  bool IsFinished() override { return true; }
  void Cancel(Vtn::Object* owner) override { owner->Handle(SessionReadyMsg(false), true); }
  void OnCompletion(Vtn::Object* owner) override { owner->Handle(SessionReadyMsg(true), true); }
};

/// What making or joining a session comes to while the online service cannot be reached.
class NoServiceJob : public MakeOfflineSessionJob {
 public:
  void OnCompletion(Vtn::Object* owner) override { Cancel(owner); }
};

}  // namespace

std::unique_ptr<NetSession> NetSession::New() { return std::make_unique<BackEndSession>(); }

void BackEndSession::MakeSession(bool queued) {
  // TODO(online): MakeSessionJob, when logged in.
  std::unique_ptr<Job> job = TheNet->GetGameData()->IsLocalNetwork()
                                 ? std::make_unique<MakeOfflineSessionJob>()
                                 : std::make_unique<NoServiceJob>();
  if (queued) {
    mMakeJobID = Jobs().QueueJob(std::move(job));
    return;
  }
  job->Start();
  while (!job->IsFinished()) {
  }
  job->OnCompletion(this);
}

bool BackEndSession::Join(NetSearchResult* result) {
  if (!NetSession::Join(result)) return false;
  // TODO(online): JoinSessionJob, when logged in.
  mJoinJobID = Jobs().QueueJob(std::make_unique<NoServiceJob>());
  return true;
}
