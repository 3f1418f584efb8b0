#include "middleware/backend/services/RemoteLogDeviceServer.h"

#include "middleware/base/diagnostics/Log.h"
#include "middleware/rmc/ProtocolRequestBroker.h"

namespace Dideze {

RemoteLogDeviceServer::RemoteLogDeviceServer(ProtocolRequestBroker* broker) {
  DeclareMethod(kLog, &RemoteLogDeviceServer::Log);
  broker->RegisterProtocol(this);
}

RemoteLogDeviceServer::~RemoteLogDeviceServer() {
  GetProtocolRequestBroker()->UnregisterProtocol(this);
}

void RemoteLogDeviceServer::Log(const String& line) {
  if (mDevice) mDevice->Output({line});
}

}  // namespace Dideze
