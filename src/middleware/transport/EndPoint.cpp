#include "middleware/transport/EndPoint.h"

#include "middleware/base/diagnostics/Log.h"
#include "middleware/transport/ConnectionOrientedStream.h"

namespace Dideze {

EndPoint::~EndPoint() {
  if (m_uiConnectionID != 0) SetConnectionID(0);
  if (m_uiPrincipalID != 0) SetPrincipalID(0);
  Network::GetTransportAdapter()->ReleaseAddress(m_oURL);
}

void EndPoint::DisableKeepAlive() { SetKeepAliveTimeout(kInfiniteTimeout); }

qResult EndPoint::RegisterEventHandler(EndPointEventHandler* handler) {
  ScopedCS lock(Network::GetLock());
  if (m_pEventHandler) return Result::kRegistrationError;
  m_pEventHandler = handler;
  return Result::kSuccess;
}

bool EndPoint::Open() { return m_pStream->OpenEndPoint(this); }

void EndPoint::Close() { m_pStream->CloseEndPoint(this); }

void EndPoint::SetConnectionID(uint32_t id) {
  ScopedCS lock(Network::GetLock());
  const uint32_t previous = std::exchange(m_uiConnectionID, id);
  if (!m_pStream) {
    _QLOG(EventLog::Error, "EndPoint::SetConnectionID: m_pStream is NULL, connection ID=%u", id);
    return;
  }
  if (previous != 0) m_pStream->RemoveCIDEndPointAssociation(previous, this);
  if (id != 0) m_pStream->AddCIDEndPointAssociation(id, this);
}

void EndPoint::SetPrincipalID(uint32_t id) {
  ScopedCS lock(Network::GetLock());
  const uint32_t previous = std::exchange(m_uiPrincipalID, id);
  if (!m_pStream) {
    _QLOG(EventLog::Error, "EndPoint::SetPrincipalID: m_pStream is NULL, principal ID=%u", id);
    return;
  }
  if (previous != 0) m_pStream->RemovePIDEndPointAssociation(previous, this);
  if (id != 0) m_pStream->AddPIDEndPointAssociation(id, this);
}

}  // namespace Dideze
