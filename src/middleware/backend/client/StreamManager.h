#pragma once

#include <memory>

#include "middleware/rmc/ProtocolRequestBroker.h"
#include "middleware/rudp/RUDPStream.h"
#include "middleware/transport/ConnectionManager.h"

namespace Dideze {

/// The reliable stream of one login, with the connection manager and the request broker that make
/// remote calls over it possible. The login's owner terminates it, waits for that, and destroys it.
class StreamManager : public EndPointEventHandler {
 public:
  /// Flags of Initialize.
  static constexpr uint32_t kAcceptConnections = 1;
  static constexpr uint32_t kExactAddress = 2;  ///< No falling back on a free port or stream id.

  /// Has the stream use a socket of its own, which is not among the station's URLs.
  static inline SystemSetting s_ssUseDistinctPort{"UseDistinctPortForStreamManager", 0};

  /// A null transport stands for the network's.
  StreamManager(Stream::Type type, RootTransport* transport);
  ~StreamManager() override;

  /// A secret of the back end, cut to 127 characters. It reaches the managers built afterwards.
  static void SetSandboxAccessKey(const String& key);
  static String GetSandboxAccessKey();

  /// Starts listening. It may be tried again after a failure.
  bool Initialize(uint16_t port, uint8_t streamID, uint32_t flags);
  /// Adds a stream whose connections run over this one's. `filter` judges incoming requests.
  void AssociateSecureStream(std::unique_ptr<ConnectionOrientedStream> stream,
                             ConnectionManager::ConnectionFilter filter);

  /// To be repeated until IsTerminated.
  void Terminate() { mConnectionManager.Terminate(); }
  bool IsTerminated() const { return mConnectionManager.IsTerminated(); }

  RUDPStream* GetStream() { return &mStream; }
  ConnectionOrientedStream* GetSecureStream() const { return mSecureStream.get(); }
  ProtocolRequestBroker* GetProtocolRequestBroker() { return &mBroker; }
  ConnectionManager* GetConnectionManager() { return &mConnectionManager; }
  /// The UDP port that was bound; 0 while not listening.
  uint16_t GetPort() const { return mPort; }

 private:
  void SetStreamKey();
  bool BindPort(uint16_t port, bool exact);

  Network::Use mNetwork;
  ProtocolRequestBroker mBroker;
  ConnectionManager mConnectionManager{this, true, false};
  RUDPStream mStream;
  std::unique_ptr<ConnectionOrientedStream> mSecureStream;
  uint16_t mPort = 0;
};

/// The stream manager of a station. Each received message becomes a job of the request broker.
class ClientStreamManager : public StreamManager {
 public:
  explicit ClientStreamManager(Stream::Type type) : StreamManager(type, nullptr) {}

  void Receive(EndPoint* endPoint, Buffer* message) override;
  void FaultDetection(EndPoint* endPoint, uint32_t reason) override;
  void PeerDisconnected(EndPoint* endPoint) override;
};

}  // namespace Dideze
