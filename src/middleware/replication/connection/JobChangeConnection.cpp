#include "middleware/replication/connection/JobChangeConnection.h"

#include "middleware/replication/connection/StationManager.h"

namespace Dideze {

JobChangeConnection::JobChangeConnection(DebugString name, DOHandle station)
    : StepSequenceJob(name), mStation(station) {}

Station* JobChangeConnection::GetAssociatedStation() {
  if (!mStation) mStation.Acquire();
  return mStation.Get();
}

void JobChangeConnection::ReportJobCompletion() {
  if (!std::exchange(mCompletionReported, true)) {
    StationManager::GetInstance()->ProcessCompletedJob(*this);
  }
}

void JobChangeConnection::Finish() {
  ReportJobCompletion();
  mStation.Release();
  SetToComplete();
}

EndPoint::Callback JobChangeConnection::ResumeCallback() {
  return [job = Ref(this)](EndPoint*, qResult) {
    if (job->GetState() == Suspended) job->Resume();
  };
}

}  // namespace Dideze
