#pragma once

#include <vector>

#include "middleware/objects/RootDO.h"
#include "middleware/objects/operations/SessionOperation.h"
#include "middleware/session/SessionDataSets.h"
#include "middleware/transport/StationURL.h"

namespace Dideze {

class ProductInfo;
class SessionDescription;
class SessionDiscoveryProtocol;

/// The session as a whole: the well-known object g_hdoSession, whose master is the session master.
/// Its static operations create and join sessions, and are safe on any thread. The store owns it: a
/// pointer to it is good while the caller holds the system lock.
class Session : public ReplicatedClass<Session> {
 public:
  enum SessionRole : uint8_t { kNoSession, kSessionMaster, kSessionDuplica };
  /// Creates and publishes one well-known object.
  using WellKnownFactory = void (*)();

  /// The ways in which a join fails.
  static constexpr qResult kJoinFailed{0x8006000B};
  static constexpr qResult kJoinDenied = JoinSessionOperation::kJoinDenied;
  static constexpr qResult kConnectivityTestFailed{0x8006000D};

  // The host's settings.
  /// May approve, deny or postpone a join. One that is left undecided is approved.
  static inline std::atomic<void (*)(JoinSessionOperation*)> s_pfApproveOperation = nullptr;
  /// How long a new session master takes no joins, in milliseconds.
  static inline std::atomic<uint32_t> s_tiJoinDenialDelayOnPromotion = 0;
  static inline std::atomic<bool> s_bMasterSignalsFaultsToAll = false;
  /// Lets a session be created on a free port when the well-known one is taken.
  static inline std::atomic<bool> s_bUseDynamicPort = false;
  /// Welcomes a station only once those before it have published their URLs.
  static inline std::atomic<bool> s_bWaitInitializedURLsToJoin = false;

  static void Declare(DOClass& session);

  /// Null outside a session.
  static Session* GetInstance();
  static DOHandle GetInstanceHandle() { return g_hdoSession; }
  static SessionRole GetRole();
  /// Invalid outside a session.
  static DOHandle GetSessionMaster();

  /// Makes this station the master of a new session, which others can join if it listens. When the
  /// port is taken, it may be called again without `listen`. `name` may be null.
  static bool CreateSession(const char* name, bool listen);
  /// Joins the session of the station at those URLs. Without a context, waits for the outcome.
  static bool JoinSessionImpl(CallContext* context, const qList<StationURL>& urls);

  /// The factories run when a session is created. They outlast the facade, and each is listed once.
  static void RegisterWellKnownDOsFactory(WellKnownFactory factory);
  static void UnregisterWellKnownDOsFactory(WellKnownFactory factory);

  // Discovery. These need a facade.
  static void RegisterSessionDiscovery(SessionDiscoveryProtocol* mechanism, bool primary);
  static void UnregisterSessionDiscovery(SessionDiscoveryProtocol* mechanism);
  static SessionDescription& GetLocalSessionDescription();
  static void InitStaticSessionDescription(const ProductInfo* product);
  /// On the master: gives the other stations the local description.
  void UpdateSessionDiscoverySessionDescription();

  uint8_t GetSystemState() const { return m_dsSessionState.GetState(); }
  void SetSystemState(uint8_t state);
  static bool IsTerminating();

  // For the jobs that admit stations, connect them and leave.
  static bool JoinIsAllowed();
  static void CallApproveJoinSessionCallback(JoinSessionOperation* operation);
  static void AddStation(DOHandle station);
  bool CallRetrieveURLs(RMCContext* context, DOHandle station, qList<StationURL>* urls) const;
  bool CallSynchronizeTermination(RMCContext* context, bool* granted, DOHandle station) const;

 private:
  static bool CreateObjects(const char* name);
  static bool CompleteCreation();
  static void CreateSessionCleanUp();
  static bool JoinAndWait(const qList<StationURL>& urls);

  void OperationBegin(DOOperation* operation) override;
  void OperationEnd(DOOperation* operation) override;
  void OnAddedToStore();
  void OnMasterChanged(const ChangeMasterStationOperation& change);
  void InitSessionDescription(bool withListeningPort);

  void RetrieveURLs(DOHandle station, qList<StationURL>* urls);
  /// Whether the station may leave now. The master leaves after those that it has let go.
  bool SynchronizeTermination(DOHandle station);

  static inline std::vector<WellKnownFactory> s_lstCreateWellKnown;

  SharedSessionDescription m_dsSessionDiscoveryDescription;
  SessionInfo m_dsSessionInfo;
  SessionState m_dsSessionState;
  UserDefinedState m_dsUserDefinedState;

  /// Earlier masters, which must be gone before anyone else leaves.
  DOHandle m_dohDepartingMaster;
  DOHandle m_dohTerminatingMaster;
  qList<DOHandle> m_lstTerminatedStations;
  Time mPromotionTime;
};

}  // namespace Dideze
