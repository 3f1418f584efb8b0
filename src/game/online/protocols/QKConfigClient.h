#pragma once

#include "middleware/backend/services/ServiceProtocol.h"

namespace Dideze {

/// Fetches the script with which the online service configures the game. The gateway owns it while
/// logged in.
class QKConfigClient : public ServiceProtocol<ClientProtocol, 105> {
 public:
  enum Method : uint32_t { kGetConfig = 1 };

  bool CallGetConfig(ProtocolCallContext* context, const String& request, String* extra,
                     String* script) {
    return Call(context, kGetConfig, request, extra, script);
  }
};

}  // namespace Dideze
