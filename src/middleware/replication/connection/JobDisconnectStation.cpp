#include "middleware/replication/connection/JobDisconnectStation.h"

#include "middleware/objects/DOCore.h"
#include "middleware/replication/ObjDupProtocol.h"
#include "middleware/transport/ConnectionManager.h"

namespace Dideze {

JobDisconnectStation::JobDisconnectStation(DOHandle station)
    : JobChangeConnection("JobDisconnectStation", station) {
  SetStep(&JobDisconnectStation::DeleteMainReference);
}

void JobDisconnectStation::CheckExceptions() {
  if (CancelIsRequested() && !CompletionIsReported()) {
    SetStep(&JobDisconnectStation::WaitForCancellationComplete);
  }
}

void JobDisconnectStation::DeleteMainReference() {
  Station* station = GetAssociatedStation();
  if (station->HasMainReference())
    station->RemoveFromStore(Station::GetLocalStation(), true, false);
  station->ReleaseSystemReferences();
  SetStep(&JobDisconnectStation::WaitForLastReference);
}

void JobDisconnectStation::WaitForLastReference() {
  if (GetAssociatedStation()->GetRefCount() > 1) return SetToWaiting(kPollDelayMs);
  ObjDupProtocol::GetInstance()->QueueEOS(GetAssociatedStationHandle());
  SetStep(&JobDisconnectStation::WaitForEOS);
}

void JobDisconnectStation::WaitForEOS() {
  if (DOCore::GetInstance()->IsTerminated() || GetAssociatedStation()->AtEOS()) {
    SetStep(&JobDisconnectStation::InitiateDisconnection);
  } else {
    SetToWaiting(kPollDelayMs);
  }
}

void JobDisconnectStation::InitiateDisconnection() {
  mEndPoint = GetAssociatedStation()->ReleaseConnection();
  SetStep(&JobDisconnectStation::CompleteDisconnection);
  if (mEndPoint.IsConnected() &&
      mEndPoint->_Disconnect(ResumeCallback(), ConnectionManager::kDisconnectTimeoutMs)) {
    SetToSuspended();
  }
}

void JobDisconnectStation::CompleteDisconnection() {
  mEndPoint.Reset();
  Finish();
}

// Holds the station a little longer, so that the next job finds it and can revive it.
void JobDisconnectStation::WaitForCancellationComplete() {
  mEndPoint.Reset();
  ReportJobCompletion();
  SetStep(&JobDisconnectStation::CompleteDisconnection);
  if (!GetAssociatedStation()->HasMainReference()) SetToWaiting(kPollDelayMs);
}

}  // namespace Dideze
