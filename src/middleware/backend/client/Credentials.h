#pragma once

#include "middleware/base/Containers.h"
#include "middleware/base/RefCountedObject.h"
#include "middleware/base/String.h"

namespace Dideze {

class EndPoint;
class StreamManager;

/// The record of one login: who the principal is, and which connections serve it. Shared by the
/// login's owner and the bound service clients, and used under the system lock. It owns neither the
/// stream manager nor the connections.
class Credentials : public RefCountedObject {
 public:
  /// The ids of the back end's own secure server.
  static constexpr uint32_t kBackEndPrincipalID = 2;
  static constexpr uint32_t kBackEndConnectionID = 1;
  /// The protocol that goes over the authentication connection.
  static constexpr uint8_t kTicketGrantingProtocolID = 10;

  Credentials(uint32_t principalID, StreamManager* streamManager)
      : mPrincipalID(principalID), mStreamManager(streamManager) {}

  uint32_t GetPrincipalID() const { return mPrincipalID; }
  void SetPrincipalID(uint32_t id) { mPrincipalID = id; }
  /// 0 until the station has registered its URLs.
  uint32_t GetConnectionID() const { return mConnectionID; }
  void SetConnectionID(uint32_t id) { mConnectionID = id; }
  /// Where the answer to that registration goes.
  uint32_t* GetConnectionIDPtr() { return &mConnectionID; }
  const String& GetUserName() const { return mUserName; }
  void SetUserName(String name) { mUserName = std::move(name); }
  const String& GetPassword() const { return mPassword; }
  void SetPassword(String password) { mPassword = std::move(password); }
  StreamManager* GetStreamManager() const { return mStreamManager; }

  /// The connection that carries a protocol, or null.
  EndPoint* GetConnection(uint8_t protocolID) const;
  /// Whether a message from this end point came from the back end, rather than from a station.
  bool IsOwnConnection(const EndPoint* source) const;

  EndPoint* GetAuthenticationConnection() const { return mAuthenticationConnection; }
  void SetAuthenticationConnection(EndPoint* endPoint) { mAuthenticationConnection = endPoint; }
  EndPoint* GetSecureConnection() const { return mSecureConnection; }
  void SetSecureConnection(EndPoint* endPoint) { mSecureConnection = endPoint; }
  EndPoint* GetSpecialSecureConnection() const { return mSpecialSecureConnection; }
  void SetSpecialSecureConnection(EndPoint* endPoint) { mSpecialSecureConnection = endPoint; }
  void SetSpecialProtocolList(const qList<uint8_t>& ids) { mSpecialProtocolIDs = ids; }

  /// Forgets everything, and closes nothing.
  void Logout() { *this = Credentials(0, nullptr); }
  /// Gives up the stream manager.
  StreamManager* MarkInvalid() { return std::exchange(mStreamManager, nullptr); }

 private:
  uint32_t mPrincipalID;
  uint32_t mConnectionID = 0;
  String mUserName;
  String mPassword;
  StreamManager* mStreamManager;
  EndPoint* mAuthenticationConnection = nullptr;
  EndPoint* mSecureConnection = nullptr;
  EndPoint* mSpecialSecureConnection = nullptr;
  qList<uint8_t> mSpecialProtocolIDs;
};

}  // namespace Dideze
