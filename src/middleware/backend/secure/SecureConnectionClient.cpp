#include "middleware/backend/secure/SecureConnectionClient.h"

#include "middleware/backend/client/StreamManager.h"
#include "middleware/core/Scheduler.h"

namespace Dideze {

SecureConnectionClient::SecureConnectionClient() : ServiceClient(Type::SecureConnection) {
  AnyDataAdapter::Register();
}

SecureConnectionClient::~SecureConnectionClient() { UnregisterProtocols(); }

void SecureConnectionClient::PrepareURLs(qList<StationURL>& urls) const {
  urls = Network::GetInstance()->GetLocalURLs();
  const StreamTable& streams = GetStreamManager()->GetConnectionManager()->GetStreamTable();
  const uint8_t streamID = streams.FindStream("rudp")->GetStreamID();
  for (StationURL& url : urls) url.SetStreamID(streamID);
}

bool SecureConnectionClient::RegisterURLsEx(ProtocolCallContext* context, qResult* result,
                                            StationURL* publicURL, const DataHolder& customData) {
  ScopedCS lock(Scheduler::SystemLock());
  const Ref<Credentials> credentials = GetCredentials();
  if (!credentials) return false;
  qList<StationURL> urls;
  PrepareURLs(urls);

  uint32_t* connectionID = credentials->GetConnectionIDPtr();
  const bool sent =
      customData
          ? mProtocol.CallRegisterEx(context, result, urls, connectionID, publicURL, customData)
          : mProtocol.CallRegister(context, result, urls, connectionID, publicURL);
  if (sent && context->CallIsInProgress()) {
    // The answer is written into the credentials, so the call keeps them alive.
    context->RegisterCompletionCallback([credentials](CallContext&) {});
  }
  return sent;
}

bool SecureConnectionClient::RequestConnectionData(ProtocolCallContext* context,
                                                   uint32_t connectionID, uint32_t principalID,
                                                   qList<ConnectionData>* data) {
  return mProtocol.CallRequestConnectionData(context, nullptr, connectionID, principalID, data);
}

bool SecureConnectionClient::RequestURLs(ProtocolCallContext* context, uint32_t principalID,
                                         qList<StationURL>* urls) {
  return mProtocol.CallRequestURLs(context, nullptr, 0, principalID, urls);
}

}  // namespace Dideze
