#include "middleware/transport/ConnectionOrientedStream.h"

#include "middleware/transport/RootTransport.h"

namespace Dideze {

bool ConnectionOrientedStream::StartListen(uint8_t streamID, uint8_t* boundID) {
  ScopedCS lock(Network::GetLock());
  if (!m_pRootTransport->GetStreamManager()->RegisterStream(this, streamID, &streamID)) {
    return false;
  }
  m_byStreamID = streamID;
  if (boundID) *boundID = streamID;
  return true;
}

bool ConnectionOrientedStream::StopListen() {
  ScopedCS lock(Network::GetLock());
  if (!IsListening()) return false;
  return m_pRootTransport->GetStreamManager()->UnregisterStream(GetType(),
                                                                m_byStreamID.exchange(0));
}

qResult ConnectionOrientedStream::RegisterEventHandler(TransportEventHandler* handler) {
  ScopedCS lock(Network::GetLock());
  if (m_pEventHandler) return Result::kRegistrationError;
  m_pEventHandler = handler;
  return Result::kSuccess;
}

void ConnectionOrientedStream::UseNetworkTransportByDefault() {
  if (!m_pRootTransport) m_pRootTransport = mNetwork->GetRootTransport();
}

}  // namespace Dideze
