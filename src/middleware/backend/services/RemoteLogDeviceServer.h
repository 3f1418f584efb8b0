#pragma once

#include "middleware/backend/services/ServiceProtocol.h"

namespace Dideze {

class LogDevice;

/// Takes lines that the back end wants logged. It is registered with its broker for as long as it
/// lives. Owned by the login; used under the system lock.
class RemoteLogDeviceServer : public ServiceProtocol<ServerProtocol, 1> {
 public:
  enum Method : uint32_t { kLog = 1 };

  explicit RemoteLogDeviceServer(ProtocolRequestBroker* broker);
  ~RemoteLogDeviceServer() override;

  /// The device is lent. Without one, lines are dropped.
  void AttachDevice(LogDevice* device) { mDevice = device; }

 private:
  void Log(const String& line);

  LogDevice* mDevice = nullptr;
};

}  // namespace Dideze
