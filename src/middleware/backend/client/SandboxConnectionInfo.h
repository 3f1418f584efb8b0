#pragma once

#include <array>

#include "middleware/base/String.h"

namespace Dideze {

/// Where, and as whom, a title reaches its back end in each environment. A value.
class SandboxConnectionInfo {
 public:
  struct HostCredentials {
    String host;  ///< Of the authentication service.
    uint16_t port = 0;
    String userName;
    String password;

    bool IsValid() const { return !host.IsEmpty() && port != 0 && !userName.IsEmpty(); }
  };

  SandboxConnectionInfo() = default;
  /// The same for every environment. Invalid settings are kept, with a warning.
  SandboxConnectionInfo(const String& host, uint16_t port, const String& userName,
                        const String& password);

  static void CheckSettings(const HostCredentials& credentials, const String& environment);

  const HostCredentials& GetCredentialsProd() const { return mEnvironments.back(); }

 private:
  std::array<HostCredentials, 3> mEnvironments;
};

}  // namespace Dideze
