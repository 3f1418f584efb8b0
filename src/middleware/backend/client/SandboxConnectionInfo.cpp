#include "middleware/backend/client/SandboxConnectionInfo.h"

#include "middleware/base/diagnostics/Log.h"

namespace Dideze {

SandboxConnectionInfo::SandboxConnectionInfo(const String& host, uint16_t port,
                                             const String& userName, const String& password) {
  mEnvironments.fill({host, port, userName, password});
  CheckSettings(mEnvironments.front(), "all");
}

void SandboxConnectionInfo::CheckSettings(const HostCredentials& credentials,
                                          const String& environment) {
  if (credentials.IsValid()) return;
  _QLOG(EventLog::Warning, "SandboxConnectionInfo: Invalid credentials for %s environment(s).",
        environment.CStr());
}

}  // namespace Dideze
