#pragma once

#include <set>

#include "middleware/replication/connection/EndPointHolder.h"
#include "middleware/session/MessageBundle.h"
#include "middleware/session/StationDataSets.h"

namespace Dideze {

/// One process of the session, and the way to send to it. Each station masters its own object, and
/// every other holds a duplica. The store owns it: a pointer to a station is good while the caller
/// holds the system lock or a reference.
class Station : public ReplicatedClass<Station, StationBase> {
 public:
  /// Reasons for a fault, beside those of the transport.
  static constexpr uint32_t kFaultReported = 4;
  static constexpr uint32_t kFaultSignalled = 5;

  Station() { SetStationSpecialRelevance(); }
  static void Declare(DOClass& station);

  /// Null when the store has no such station. One that is deleted but still held is found.
  static Station* Find(DOHandle handle) { return RefTemplate<Station>(handle).Get(); }
  /// Null outside a session.
  static Station* GetLocalInstance() { return Find(GetLocalStation()); }

  // State.
  _State GetState() const override { return m_dsStationState.Get(); }
  /// A master also tells its duplicas.
  void SetState(_State state);
  void LeaveSessionNormally() { SetState(Leaving); }
  bool IsDeparting() const { return GetState() == Leaving || GetState() == Faulty; }
  /// Whether the station is ready for a duplica of that global object.
  bool DiscoversGlobalObject(const DuplicatedObject* object) const;

  // Identity and addresses.
  /// For a station that is not yet published.
  void InitIdentification(const StationIdentification& identification, _State state);
  void InitLocalStationInfo();
  uint32_t GetProcessType() const override { return m_dsIdentification.m_uiProcessType; }
  uint32_t GetMachineUniqueID() const { return m_dsInfo.m_uiMachineUID; }
  ConnectionInfo& GetConnectionInfo() { return m_dsConnectionInfo; }
  uint32_t GetInputLatency() const { return m_dsConnectionInfo.m_uiInputLatency; }
  uint32_t GetOutputLatency() const { return m_dsConnectionInfo.m_uiOutputLatency; }
  String GetStationURL(int slot) const { return m_dsConnectionInfo.GetURL(slot); }
  qList<StationURL> GetStationURLs() const;

  // The connection.
  bool IsConnected() const override;
  bool IsFaulty() const override;
  EndPoint* GetEndPoint() const { return m_pEndPoint.Get(); }
  /// From now on, what arrives over the end point counts as this station's.
  void SetConnection(EndPointHolder endPoint);
  EndPointHolder ReleaseConnection();
  /// Whether the messages received before the station's disconnection have all been handled.
  bool AtEOS() const { return m_bAtEOS; }
  void SetAtEOS() { m_bAtEOS = true; }
  void ClearAtEOS() { m_bAtEOS = false; }

  qResult Send(Message& message, uint32_t flags) override;
  qResult FlushBundle(bool flushStream);
  static void FlushAllBundles();

  // Faults and leaving.
  /// Treats the station as lost, at once or at its next keep-alive check. False when there is no
  /// connection to it.
  bool SignalFault(bool immediate);
  static void InitiateFaultProcessingForStation(DOHandle station, uint32_t reason);
  /// Gives up waiting for the station. True when that had been done before.
  bool TestAndSetFaultFlag();
  /// Adapts how long each station may be silent to who decides about it. For each change of the
  /// session's master, and for its loss.
  static void UpdatePatience();
  /// Has the middleware let go of the station, so that it can be destroyed.
  void ReleaseSystemReferences();

  void Trace(uint32_t flags) const override;

 private:
  ~Station() override;

  bool ApproveFaultRecovery() override { return true; }
  bool ValidOperation(DOOperation* operation) override;
  void OperationBegin(DOOperation* operation) override;
  void OperationEnd(DOOperation* operation) override;
  void OnRemovedFromStore();
  void CancelCallsAndElections();

  qResult SendRemoteMessage(Message& message, uint32_t flags);
  static void SpreadFault(DOHandle station, uint32_t reason);
  void SignalAsFaulty(uint32_t reason);

  ConnectionInfo m_dsConnectionInfo;
  StationIdentification m_dsIdentification;
  StationInfo m_dsInfo;
  StationState m_dsStationState;

  EndPointHolder m_pEndPoint;
  bool m_bAtEOS = false;
  std::atomic<bool> mFaultFlag = false;
  std::set<DOHandle> mLostBy;  ///< On the session master: the clients that have said so.
  MessageBundle mReliableBundle;
  MessageBundle mUnreliableBundle;
};

}  // namespace Dideze
