#pragma once

#include <map>
#include <set>

#include "middleware/base/Containers.h"
#include "middleware/core/SystemComponent.h"
#include "middleware/objects/PeerLayer.h"
#include "middleware/replication/connection/EndPointHolder.h"

namespace Dideze {

class JobChangeConnection;
class JobConnectStation;
class Station;

/// Connects and disconnects the other stations, one job at a time for each, and remembers how they
/// are reached. Owned by the ReplicationLayer; used under the system lock.
class StationManager : public SystemComponent {
 public:
  StationManager();
  ~StationManager() override;
  /// Null without a core.
  static StationManager* GetInstance();
  const char* GetType() const override { return "StationManager"; }

  PeerLayer::Connection ConnectStation(DOHandle station);
  void DisconnectStation(const Station& station);
  /// The job that is connecting the station, or is next to; null when there is none.
  JobConnectStation* GetLatestConnectionJob(DOHandle station) const;
  /// For the active job of a station: lets the next one start.
  void ProcessCompletedJob(const JobChangeConnection& job);

  /// The URLs that a joiner is given for the stations that are already there.
  static void AddBootstrapStationURLs(Message& welcome);
  /// A block that is cut short records nothing.
  bool ExtractBootstrapStationURLs(Message& welcome);
  /// False, leaving the list alone, when none are recorded.
  bool RetrieveStationURLs(DOHandle station, qList<StationURL>* urls) const;

  void AddDeadStation(DOHandle station) { mDeadStations.insert(station); }
  bool StationIsDead(DOHandle station) const { return mDeadStations.contains(station); }

  /// The station through which this one joined, and the connection over which it did.
  void SetInitialConnectionPoint(DOHandle station, EndPoint* endPoint);
  DOHandle GetInitialConnectionPoint() const { return mInitialConnectionPoint; }
  EndPoint* GetInitialEndPoint() const { return mInitialEndPoint.Get(); }
  void ClearInitialEndPoint() { mInitialEndPoint.Reset(); }

 private:
  /// The newest request wins: it replaces the one that waits, and asks the active one to stop.
  struct ConnectionJobs {
    Ref<JobChangeConnection> active;
    Ref<JobChangeConnection> waiting;
  };

  static bool ConnectionIsPossible(const Station* station);
  JobChangeConnection* GetLatestJob(DOHandle station) const;
  void ActivateJob(Ref<JobChangeConnection> job);
  void StateTransition(_State state) override;

  std::map<DOHandle, qList<StationURL>> mRecordedURLs;
  std::map<DOHandle, ConnectionJobs> mJobs;
  DOHandle mInitialConnectionPoint;
  EndPointHolder mInitialEndPoint;
  std::set<DOHandle> mDeadStations;
};

}  // namespace Dideze
