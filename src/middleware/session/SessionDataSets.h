#pragma once

#include <tuple>

#include "middleware/objects/classes/DataSet.h"
#include "middleware/objects/store/DOHandle.h"

namespace Dideze {

/// The part of the master's discovery description that every station keeps, so that a new master
/// goes on with it.
class SharedSessionDescription : public DataSet {
 public:
  /// These copy from and to the local description of the discovery table.
  void PullSharedSessionDescription();
  void PushSharedSessionDescription() const;

  void Add(Message& message) const;
  void Extract(Message& message);
  void OperationEnd(DOOperation* operation) override;

 private:
  String mAttributes;
  String mDiscoveryContext;
  String mDiscoveryType;
};

struct SessionInfo : DataSet {
  /// Cuts the name to 127 characters.
  void SetName(const String& name);

  void Add(Message& message) const;
  void Extract(Message& message);

  DOHandle m_dohRootMulticastGroup;
  String mName;
  uint32_t m_uiSessionID = 0;
};

class SessionState : public DataSet {
 public:
  static constexpr uint8_t kRunning = 0;
  /// The session is ending for all of its stations.
  static constexpr uint8_t kTerminating = 3;

  SessionState() { SetState(kRunning); }
  /// The last state known, which outlasts the session object.
  static uint8_t GetPersistantState() { return s_ulPersistantSystemState; }
  uint8_t GetState() const { return m_bySessionState; }
  void SetState(uint8_t state) { s_ulPersistantSystemState = m_bySessionState = state; }

  void Add(Message& message) const { message << m_bySessionState; }
  void Extract(Message& message) { message >> m_bySessionState; }
  void OperationEnd(DOOperation*) override { SetState(m_bySessionState); }

 private:
  static inline std::atomic<uint8_t> s_ulPersistantSystemState = kRunning;

  uint8_t m_bySessionState = kRunning;
};

/// A word that the middleware replicates for the host.
struct UserDefinedState : DataSet {
  uint32_t m_uiUserDefinedState = 0;

  static constexpr std::tuple kFields{&UserDefinedState::m_uiUserDefinedState};
};

}  // namespace Dideze
