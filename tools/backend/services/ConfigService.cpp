#include "backend/services/ConfigService.h"

#include "game/online/protocols/QKConfigClient.h"

namespace Dideze {

ConfigService::ConfigService(BackEndServer& server) : Service(server, QKConfigClient::kProtocolID) {
  DeclareMethod(QKConfigClient::kGetConfig, &ConfigService::GetConfig);
}

}  // namespace Dideze
