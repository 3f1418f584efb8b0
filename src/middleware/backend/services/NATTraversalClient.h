#pragma once

#include "middleware/backend/client/ServiceClient.h"
#include "middleware/backend/services/ServiceProtocol.h"
#include "middleware/transport/Network.h"
#include "middleware/transport/nat/NATTraversalEngine.h"

namespace Dideze {

/// Asks the back end to have other stations probe this one.
class NATTraversalProtocolClient : public ServiceProtocol<ClientProtocol, 3> {
 public:
  enum Method : uint32_t {
    kRequestProbeInitiation = 1,
    kInitiateProbe,
    kRequestProbeInitiationExt
  };

  bool CallRequestProbeInitiation(ProtocolCallContext* context, const qList<StationURL>& urls) {
    return Call(context, kRequestProbeInitiation, urls);
  }
  bool CallRequestProbeInitiationExt(ProtocolCallContext* context, const qList<StationURL>& urls,
                                     const StationURL& url) {
    return Call(context, kRequestProbeInitiationExt, urls, url);
  }
};

/// Sends the engine's probe requests. Nobody waits for their answers.
class BackEndNATRelay : public NATRelayInterface {
 public:
  explicit BackEndNATRelay(NATTraversalProtocolClient& protocol) : mProtocol(protocol) {}

  void RelayProbeRequest(const qList<StationURL>& urls) override;
  void RelayProbeRequest(const qList<StationURL>& urls, const StationURL& url);

 private:
  NATTraversalProtocolClient& mProtocol;
};

/// Takes the back end's orders to probe a station. Those of anyone else are ignored.
class NATTraversalRelayClient
    : public ServiceProtocol<ServerProtocol, NATTraversalProtocolClient::kProtocolID> {
 public:
  NATTraversalRelayClient(const ServiceClient& client, NATRelayInterface& relay);

 private:
  void InitiateProbe(const StationURL& url);
  // Relaying is the service's work; a station only acknowledges these.
  void RequestProbeInitiation(const qList<StationURL>&) {}
  void RequestProbeInitiationExt(const qList<StationURL>&, const StationURL&) {}

  const ServiceClient& mClient;
  NATRelayInterface& mRelay;
};

/// Addresses packets to the back end's server, which so sees the station's public address.
class BackEndNATEcho : public NATEchoInterface {
 public:
  void SetStreamURL(const StationURL& url);
  bool PrepareMessage(Buffer* payload, ByteStream* packet, StationURL* destination) override;

 private:
  StationURL mURL;
};

/// The call fails with Result::kTimeout when a station has not answered in time. The list must last
/// as long as the call.
class BackEndConnectivityTester : public ConnectivityTester {
 public:
  bool ProbeStations(CallContext* context, StationProbeList* stations, uint32_t timeoutMs) override;
};

/// Lends the network what NAT traversal needs of the back end, from its first binding until it is
/// destroyed. Owned by the host.
class NATTraversalClient : public ServiceClient {
 public:
  NATTraversalClient() : ServiceClient(Type::NATTraversal) {}
  ~NATTraversalClient() override;

  void ConnectionStateHasChanged() override;

 private:
  bool RegisterProtocols() override;
  void LendInterfaces();

  Network::Use mNetwork;
  NATTraversalProtocolClient mProtocol;
  BackEndNATRelay mRelay{mProtocol};
  NATTraversalRelayClient mRelayClient{*this, mRelay};
  BackEndNATEcho mEcho;
  BackEndConnectivityTester mTester;
  // The network takes one of each, which may be that of another client.
  bool mRelayIsLent = false;
  bool mEchoIsLent = false;
  bool mTesterIsLent = false;
};

}  // namespace Dideze
