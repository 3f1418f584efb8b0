#pragma once

#include "middleware/backend/client/ConnectionData.h"
#include "middleware/backend/client/ServiceClient.h"
#include "middleware/backend/data/Data.h"
#include "middleware/rmc/ClientProtocol.h"

namespace Dideze {

/// The calls of the secure connection service. Owned by the SecureConnectionClient.
class SecureConnectionProtocolClient : public ClientProtocol {
 public:
  static constexpr uint8_t kProtocolID = 11;
  enum Method : uint32_t { kRegister = 1, kRequestConnectionData, kRequestURLs, kRegisterEx };

  SecureConnectionProtocolClient() : ClientProtocol(RegisterWithBroker) {
    SetProtocolID(kProtocolID);
  }

  bool CallRegister(ProtocolCallContext* context, qResult* result, const qList<StationURL>& urls,
                    uint32_t* connectionID, StationURL* publicURL) {
    return Call(context, kRegister, result, urls, connectionID, publicURL);
  }

  bool CallRequestConnectionData(ProtocolCallContext* context, bool* found, uint32_t connectionID,
                                 uint32_t principalID, qList<ConnectionData>* data) {
    return Call(context, kRequestConnectionData, found, connectionID, principalID, data);
  }

  bool CallRequestURLs(ProtocolCallContext* context, bool* found, uint32_t connectionID,
                       uint32_t principalID, qList<StationURL>* urls) {
    return Call(context, kRequestURLs, found, connectionID, principalID, urls);
  }

  bool CallRegisterEx(ProtocolCallContext* context, qResult* result, const qList<StationURL>& urls,
                      uint32_t* connectionID, StationURL* publicURL, const DataHolder& customData) {
    return Call(context, kRegisterEx, result, urls, connectionID, publicURL, customData);
  }
};

/// Tells the back end where this station can be reached, and asks it the same about other
/// principals. Owned by the SecureStream. The calls are safe on any thread.
class SecureConnectionClient : public ServiceClient {
 public:
  SecureConnectionClient();
  ~SecureConnectionClient() override;

  /// The station's own URLs, leading to the stream of the login. The client must have been bound.
  void PrepareURLs(qList<StationURL>& urls) const;
  /// The connection id that the service answers goes into the credentials. `customData` may be
  /// empty. False while not bound.
  bool RegisterURLsEx(ProtocolCallContext* context, qResult* result, StationURL* publicURL,
                      const DataHolder& customData);

  bool RequestConnectionData(ProtocolCallContext* context, uint32_t connectionID,
                             uint32_t principalID, qList<ConnectionData>* data);
  bool RequestURLs(ProtocolCallContext* context, uint32_t principalID, qList<StationURL>* urls);

 private:
  bool RegisterProtocols() override { return RegisterProtocol(&mProtocol); }

  SecureConnectionProtocolClient mProtocol;
};

}  // namespace Dideze
