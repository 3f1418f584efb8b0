#pragma once

#include "middleware/core/SystemComponent.h"
#include "middleware/replication/connection/JobChangeConnection.h"

namespace Dideze {

/// Gives this station a connection to another, by the first of several techniques that works, and
/// sees that the other's object is in the store. Then it runs the jobs that were waiting for that.
class JobConnectStation : public JobChangeConnection {
 public:
  /// Has the younger of two stations that cannot connect give up all its peers.
  static inline std::atomic<bool> s_bDisconnectOnError = false;

  explicit JobConnectStation(DOHandle station);
  ~JobConnectStation() override { CancelPendingJobs(); }
  Type GetType() const override { return kConnect; }

  /// Runs a suspended job once the station is connected, or else cancels it.
  void QueueJob(Ref<Job> job) { m_lstPendingJobs.push_back(std::move(job)); }
  void QueueOperation(std::unique_ptr<DOOperation> operation);

  void TestSuspendedJobState() override;

 private:
  void CheckExceptions() override;
  bool MustCancel() const;

  void SelectConnectionTechnique();
  void TryConnectViaUndelete();
  void TryConnectViaInitialEndPoint();
  void TryConnectViaIncomingEndPoint();
  void TryConnectViaURLs();
  void TryWaitingForIncomingEndPoint();

  void TryConnectViaIncomingEndPointImpl();
  void ProcessIncomingConnectionResult();
  void RetrieveURLs();
  void WaitForURLs();
  void DirectConnectViaURLs();
  void ProcessConnectionResult();

  void CompleteConnection();
  void HandEndPointTo(Station* station);
  bool CreateOrphanStation();
  void ConnectOrphanStation();
  void ProcessConnectOrphanResult();
  void ConnectionFailed();
  void AskForAnotherIntroduction() const;

  FetchContext* GetOrphanFetch() const;
  void ExecutePendingJobs();
  void CancelPendingJobs();

  SystemComponent::Use m_oStationManagerUse;
  qList<Step> m_lstTechniques;
  qList<Ref<Job>> m_lstPendingJobs;
  EndPointHolder m_pEndPoint;
  uint32_t m_uiAttemptsLeft = 0;
  qList<StationURL> m_lstURLs;
  RMCContext m_oRMCContext;
  CallContext m_oCallContext;
  /// Past the point at which the job can be cancelled.
  bool m_bCompleting = false;
  bool m_bWaitingForOrphan = false;
};

}  // namespace Dideze
