#pragma once

#include <vector>

#include "middleware/backend/client/Credentials.h"

namespace Dideze {

class Protocol;

/// The base of every client of a back-end service. A client holds its protocols as members; binding
/// it to a login registers them with that login's request broker and gives each its connection.
///
/// Its owner destroys it before the stream manager to which it was bound, and the destructor of a
/// derived class calls UnregisterProtocols. Bind and Unbind are safe on any thread; the rest is
/// used under the system lock.
class ServiceClient : public RootObject {
 public:
  enum class Type : uint32_t {
    Authentication = 1,
    SecureConnection = 2,
    NATTraversal = 3,
    Friends = 10,
    Messaging = 11,
    MatchMaking = 12,
    PersistentStore = 13,
    AccountManagement = 14,
    Competition = 15,
  };

  /// Lower ids belong to the middleware.
  static constexpr uint8_t kFirstExtraProtocolID = 100;

  explicit ServiceClient(Type type) : mType(type) {}
  ServiceClient(const ServiceClient&) = delete;
  ServiceClient& operator=(const ServiceClient&) = delete;
  virtual ~ServiceClient() = default;

  Type GetType() const { return mType; }

  /// False without credentials, or when a protocol is refused; the next call then tries again.
  bool Bind(Credentials* credentials);
  /// The protocols stay registered, without connections.
  bool Unbind();

  Credentials* GetCredentials() const { return mCredentials.Get(); }
  /// That of the last binding.
  StreamManager* GetStreamManager() const { return mStreamManager; }
  /// Null while not bound.
  EndPoint* GetConnection(uint8_t protocolID) const;

  /// Whether the protocols are registered and the connection of each is in that state.
  virtual bool IsConnected() const;
  virtual bool IsFaulty() const;
  virtual void UseLocalLoopback(uint32_t pid, uint32_t cid);
  /// Gives each protocol the connection that the credentials now have for it.
  virtual void ConnectionStateHasChanged();

  /// The protocol is lent until it is unregistered. Refused before the first binding.
  bool RegisterProtocol(Protocol* protocol);
  /// For an application's protocols. False also when one is registered but has no connection.
  bool RegisterExtraProtocol(Protocol* protocol);
  bool RegisterExtraProtocol(Protocol* protocol, uint8_t protocolID);
  bool UnregisterProtocol(Protocol* protocol);
  /// False when RegisterProtocols had not succeeded.
  bool UnregisterProtocols();

 protected:
  virtual bool RegisterProtocols() { return true; }

 private:
  void SetCredentials(Credentials* credentials) { mCredentials = credentials; }
  bool PrepareForConnection(Credentials* credentials);
  bool EveryConnection(bool (EndPoint::*test)() const) const;

  Type mType;
  StreamManager* mStreamManager = nullptr;
  Ref<Credentials> mCredentials;
  bool mProtocolsRegistered = false;
  std::vector<Protocol*> mProtocols;
};

}  // namespace Dideze
