#pragma once

#include <memory>
#include <vector>

#include "middleware/backend/auth/AuthenticationClient.h"
#include "middleware/backend/secure/SecureConnectionClient.h"
#include "middleware/transport/ConnectionOrientedStream.h"

namespace Dideze {

class SecureEndPoint;

/// The stream behind "rudps:/" URLs, whose connections open only for a ticket. It has no transport:
/// each of its end points wraps one of the associated stream. Owned by the StreamManager.
class SecureStream : public ConnectionOrientedStream {
 public:
  SecureStream();
  /// Destroys the end points that are still open.
  ~SecureStream() override;

  /// Makes a secure stream over the manager's own, and has it judge the incoming connections.
  static SecureStream* AttachTo(StreamManager& manager);
  void SetAssociatedStream(ConnectionOrientedStream* stream) { mAssociatedStream = stream; }

  AuthenticationClient* GetAuthenticationClient() { return &mAuthenticationClient; }
  SecureConnectionClient* GetSecureConnectionClient() { return &mSecureConnectionClient; }
  /// Null until a principal has logged in.
  Credentials* GetCredentials() const { return mCredentials.Get(); }
  void SetCredentials(Credentials* credentials) { mCredentials = credentials; }

  /// Accepts a peer with a ticket for this station's principal, and gives its end point its ids.
  bool FilterIncomingConnection(Buffer* request, Buffer* response, EndPoint* endPoint);

  /// The station has its one URL once it has both a principal id and a connection id.
  uint32_t GetNbLocalURL() const;
  StationURL GetLocalURL() const;
  static StationURL BuildURL(uint32_t connectionID, uint32_t principalID);

  std::string_view GetURLType() const override { return "rudps"; }
  bool ResponsibleForURL(const StationURL& url) const override;
  bool IsCapable(uint32_t) const override { return false; }

  /// Always a new end point, which closing destroys.
  EndPoint* OpenEndPoint(const StationURL& url) override;
  EndPoint* OpenEndPoint(uint32_t) override { return nullptr; }
  void CloseEndPoint(EndPoint* endPoint) override;

  /// These answer for the associated stream.
  EndPoint* FindEndPointByPID(uint32_t id) const override;
  EndPoint* FindEndPointByCID(uint32_t id) const override;
  uint32_t GetEndPointNumber() const override;

  qResult Send(const StationURL& to, Buffer* data) override;
  bool ReceiveIncomingPacket(uint16_t, uint8_t, Packet*) override { return false; }
  void DoWork() override {}

 private:
  ConnectionOrientedStream* mAssociatedStream = nullptr;
  AuthenticationClient mAuthenticationClient;
  SecureConnectionClient mSecureConnectionClient;
  Ref<Credentials> mCredentials;
  std::vector<std::unique_ptr<SecureEndPoint>> mEndPoints;
};

}  // namespace Dideze
