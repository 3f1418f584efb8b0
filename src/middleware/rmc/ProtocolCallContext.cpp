#include "middleware/rmc/ProtocolCallContext.h"

#include <utility>

#include "middleware/core/Scheduler.h"
#include "middleware/transport/EndPoint.h"

namespace Dideze {

ProtocolCallContext::~ProtocolCallContext() {
  ClearFlag(ReleaseOnCompletion);
  Abandon();
}

void ProtocolCallContext::SetFailureOutputs(bool* succeeded, qResult* failure) {
  ScopedCS lock(Scheduler::SystemLock());
  mSucceeded = succeeded;
  mFailure = failure;
}

void ProtocolCallContext::ExpectResults(uint32_t methodID, std::function<void(Message&)> reader) {
  mMethodID = methodID;
  mResultReader = std::move(reader);
}

void ProtocolCallContext::SetRoute(uint8_t protocolID, const EndPoint* connection) {
  mProtocolID = protocolID;
  mConnection = connection;
}

bool ProtocolCallContext::WasSentOver(uint8_t protocolID, const EndPoint* connection) const {
  const bool throughWrapper =
      connection && mConnection && connection->GetSecureEndPoint() == mConnection;
  return protocolID == mProtocolID && (connection == mConnection || throughWrapper);
}

void ProtocolCallContext::ReadResults(Message& response) const {
  if (mResultReader) mResultReader(response);
}

void ProtocolCallContext::BeginTransition(_State state, qResult result, bool setResult) {
  if (state == Available) {
    ExpectResults(0, nullptr);
    SetRoute(0, nullptr);
  } else if (state == CallFailure && setResult) {
    if (mSucceeded) *std::exchange(mSucceeded, nullptr) = false;
    if (mFailure) *std::exchange(mFailure, nullptr) = result;
  }
}

}  // namespace Dideze
