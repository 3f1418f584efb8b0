#pragma once

#include <vector>

#include "middleware/base/Containers.h"
#include "middleware/base/Plugin.h"
#include "middleware/session/discovery/SessionDescription.h"

namespace Dideze {

class Buffer;
class SessionDiscoveryTable;
class StationURL;

/// One way to publish and find sessions. Its owner registers it with the table.
class SessionDiscoveryProtocol : public PluginObject {
 public:
  virtual const char* GetType() const = 0;
  /// Starts a search. The table collects what is found.
  virtual void ProbeSessions() = 0;
  virtual void GatherProbeResults() {}
  /// The primary mechanism is told when this station starts, takes over and ends a session.
  virtual void Create(SessionDescription*) {}
  virtual void UpdateDescription(SessionDescription*) {}
  virtual void Delete(SessionDescription*) {}
  virtual void TearDown() {}
  /// True when the datagram was the mechanism's own.
  virtual bool ReceiveMessage(const Buffer& /*datagram*/, const StationURL& /*from*/) {
    return false;
  }

  void AssociateSessionDiscoveryTable(SessionDiscoveryTable* table) { mTable = table; }

 protected:
  /// Null while the mechanism is not registered.
  SessionDiscoveryTable* GetTable() const { return mTable; }

 private:
  SessionDiscoveryTable* mTable = nullptr;
};

/// The discovery mechanisms, the description of the local session, and the sessions found. Owned by
/// the ReplicationLayer; used under the system lock.
class SessionDiscoveryTable {
 public:
  using AcceptanceFilter = bool (*)(const SessionDescription&);

  ~SessionDiscoveryTable();
  /// Null without a core.
  static SessionDiscoveryTable* GetInstance();

  void RegisterSessionDiscovery(SessionDiscoveryProtocol* mechanism, bool makePrimary);
  void UnregisterSessionDiscovery(SessionDiscoveryProtocol* mechanism);
  /// Names are compared in any case.
  SessionDiscoveryProtocol* GetSessionDiscovery(std::string_view name) const;
  void SelectPrimarySessionDiscovery(SessionDiscoveryProtocol* mechanism) { mPrimary = mechanism; }
  bool SelectPrimarySessionDiscovery(std::string_view name);

  // The local session.
  SessionDescription& GetLocalSessionDescription() { return mLocalDescription; }
  void Create();
  void UpdateDescription();
  void Delete();
  void EnterSession() { mInSession = true; }
  bool IsInSession() const { return mInSession; }
  void SetMaster(bool master) { mMaster = master; }
  bool IsMaster() const { return mMaster; }

  /// From now on, each session that is found and that the filter accepts is listed once. The caller
  /// keeps the list, until it passes null.
  void CollectResults(qList<SessionDescription>* results, AcceptanceFilter filter = nullptr);
  void AddSessionDescription(const SessionDescription& found);
  /// A datagram that reached the replication stream from outside any connection.
  void ReceiveMessage(const Buffer& datagram, const StationURL& from);

 private:
  void TellPrimary(void (SessionDiscoveryProtocol::*event)(SessionDescription*));

  std::vector<SessionDiscoveryProtocol*> mMechanisms;
  SessionDiscoveryProtocol* mPrimary = nullptr;
  qList<SessionDescription>* mResults = nullptr;
  AcceptanceFilter mFilter = nullptr;
  SessionDescription mLocalDescription;
  bool mMaster = false;
  bool mInSession = false;
};

}  // namespace Dideze
