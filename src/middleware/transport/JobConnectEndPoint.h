#pragma once

#include "middleware/core/CallContext.h"
#include "middleware/core/StepSequenceJob.h"
#include "middleware/transport/ConnectionManager.h"

namespace Dideze {

/// One connect of a ConnectionManager: tries each URL of the peer directly, then through the
/// router, until one connects. The scheduler owns it; the outcome goes to the caller's context.
class JobConnectEndPoint : public StepSequenceJob {
 public:
  /// Prepares NAT traversal for every URL that has a back-end connection id.
  static inline std::atomic<bool> s_bForceNATTraversal = false;

  JobConnectEndPoint(ConnectionManager* manager, uint32_t callID, Buffer* connectData,
                     Buffer* responseData, const qList<StationURL>& urls, EndPoint** out,
                     Time deadline);

  /// Its manager waits for it.
  bool OutlivesSession() const override { return true; }

 private:
  void SortURLs();
  void SelectConnectionTechnique();
  void TryDirectConnect() { StartTechnique(false); }
  void TryConnectViaRouting() { StartTechnique(true); }
  void TestCurrentURL();
  void PrepareNATTraversal();
  void ResolveCurrentURL();
  void WaitForURLResolution();
  void TryCurrentURL();
  void ProcessConnectionResult();
  void ProcessConnectionFailure();
  void CheckForUpdatedURL();
  void ConnectionSucceeded();
  void ConnectionFailed();
  void ConnectionCancelled();

  bool IsAbandoned() const;
  void CheckExceptions() override;
  void TestSuspendedJobState() override;
  void StartTechnique(bool routing);
  void TryNextURL();
  bool NeedsNATTraversal() const;
  bool ApplyUpdatedURL();
  EndPoint::Callback ResumeCallback();
  void CloseEndPoint();
  void Finish(CallContext::_State state, qResult result);

  Network::Use mNetwork;
  SystemComponent::Use m_oComponentUse;
  ConnectionManager* m_pConnectionManager;
  uint32_t m_uiCallID;
  Ref<Buffer> m_pConnectData;
  Ref<Buffer> m_pResponseData;
  EndPoint** m_ppEndPoint;
  qList<StationURL> m_lstURLs;
  qList<StationURL>::iterator m_itCurrentURL = m_lstURLs.end();
  qList<Step> m_lstTechniques;
  bool m_bRouting = false;
  Time m_tiDeadline;
  uint32_t m_uiAttemptTimeout = 0;
  CallContext m_oResolutionContext;
  EndPoint* m_pEndPoint = nullptr;
  qResult m_qrResult = Result::kSuccess;
};

}  // namespace Dideze
