#include "middleware/replication/connection/StationManager.h"

#include "middleware/core/Scheduler.h"
#include "middleware/objects/calls/CallRegister.h"
#include "middleware/objects/store/IteratorOverDOs.h"
#include "middleware/replication/ReplicationLayer.h"
#include "middleware/replication/connection/JobConnectStation.h"
#include "middleware/replication/connection/JobDisconnectStation.h"
#include "middleware/session/Station.h"

namespace Dideze {
namespace {

void FailFetchesOf(DOHandle station) {
  CallRegister::GetInstanceRef().SignalRelevantFetchContextes(
      station, DOCallContext::ErrorLocalStationLeaving);
}

}  // namespace

StationManager::StationManager() : SystemComponent("StationManager") {}

// Jobs are left only in a corrupted core. As they go, they must not restart a termination.
StationManager::~StationManager() { SetState(Faulty); }

StationManager* StationManager::GetInstance() {
  return ReplicationLayer::Find(&ReplicationLayer::stationManager);
}

bool StationManager::ConnectionIsPossible(const Station* station) {
  return !station || !(station->IsDeparting() || station->IsFaulty());
}

PeerLayer::Connection StationManager::ConnectStation(DOHandle handle) {
  const Station* station = Station::Find(handle);
  if (!IsReady() || !ConnectionIsPossible(station)) return PeerLayer::kRefused;
  if (handle == Station::GetLocalStation()) return PeerLayer::kConnected;
  if (!GetLatestJob(handle) && station && station->HasMainReference() && station->IsConnected()) {
    return PeerLayer::kConnected;
  }
  if (!GetLatestConnectionJob(handle)) ActivateJob(MakeRef<JobConnectStation>(handle));
  return PeerLayer::kConnecting;
}

void StationManager::DisconnectStation(const Station& station) {
  const JobChangeConnection* latest = GetLatestJob(station.GetHandle());
  if (!latest || latest->GetType() != JobChangeConnection::kDisconnect) {
    ActivateJob(MakeRef<JobDisconnectStation>(station.GetHandle()));
  }
}

JobChangeConnection* StationManager::GetLatestJob(DOHandle station) const {
  const auto found = mJobs.find(station);
  if (found == mJobs.end()) return nullptr;
  const auto& [active, waiting] = found->second;
  return waiting ? waiting.Get() : active.Get();
}

JobConnectStation* StationManager::GetLatestConnectionJob(DOHandle station) const {
  JobChangeConnection* job = GetLatestJob(station);
  const bool connects = job && job->GetType() == JobChangeConnection::kConnect;
  return connects ? static_cast<JobConnectStation*>(job) : nullptr;
}

void StationManager::ActivateJob(Ref<JobChangeConnection> job) {
  ConnectionJobs& jobs = mJobs[job->GetAssociatedStationHandle()];
  if (jobs.active) {
    jobs.active->RequestCancel();
    jobs.waiting = std::move(job);
  } else {
    jobs.active = job;
    Scheduler::GetInstance()->Queue(std::move(job));
  }
}

void StationManager::ProcessCompletedJob(const JobChangeConnection& job) {
  const auto finished = mJobs.extract(job.GetAssociatedStationHandle());
  if (finished.mapped().waiting) ActivateJob(finished.mapped().waiting);
}

void StationManager::StateTransition(_State state) {
  if (state != TerminatingInUse) return;
  std::vector<DOHandle> awaited;
  for (const auto& [station, jobs] : mJobs) {
    if (jobs.active->GetType() == JobChangeConnection::kConnect) awaited.push_back(station);
  }
  for (const Station& station : SelectionIteratorTemplate<Station>(Role::Duplica)) {
    if (station.IsAnOrphan()) awaited.push_back(station.GetHandle());
  }
  for (const DOHandle station : awaited) FailFetchesOf(station);
}

void StationManager::AddBootstrapStationURLs(Message& welcome) {
  SelectionIteratorTemplate<Station> stations(Role::Duplica);
  welcome << static_cast<uint16_t>(stations.Count());
  stations.GotoStart();
  for (const Station& station : stations) {
    AddValues(welcome, station.GetHandle(), station.GetStationURLs());
  }
}

bool StationManager::ExtractBootstrapStationURLs(Message& welcome) {
  std::map<DOHandle, qList<StationURL>> received;
  for (auto count = welcome.Get<uint16_t>(); count > 0 && !welcome.HasError(); --count) {
    DOHandle station;
    if (ExtractValues(welcome, station)) ExtractValues(welcome, received[station]);
  }
  if (welcome.HasError()) return false;
  for (auto& [station, urls] : received) mRecordedURLs[station] = std::move(urls);
  return true;
}

bool StationManager::RetrieveStationURLs(DOHandle station, qList<StationURL>* urls) const {
  const auto found = mRecordedURLs.find(station);
  if (found == mRecordedURLs.end()) return false;
  *urls = found->second;
  return true;
}

void StationManager::SetInitialConnectionPoint(DOHandle station, EndPoint* endPoint) {
  mInitialConnectionPoint = station;
  mInitialEndPoint = EndPointHolder(endPoint);
}

}  // namespace Dideze
