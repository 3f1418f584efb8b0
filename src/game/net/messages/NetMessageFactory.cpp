#include "game/net/messages/NetMessageFactory.h"

#include <algorithm>

#include "engine/system/Debug.h"
#include "game/net/messages/NetMessage.h"
#include "game/net/session/NetSession.h"

NetMessageFactory* TheNetMessageFactory = nullptr;

bool NetMessage::IsAllowedFrom(uint32_t machine) const {
  return TheNetSession->HasPlayerOn(machine);
}

uint8_t NetMessage::ByteCode() const { return TheNetMessageFactory->GetNetMessageByteCode(Name()); }

NetMessageFactory::NetMessageFactory() { TheNetMessageFactory = this; }

NetMessageFactory::~NetMessageFactory() { TheNetMessageFactory = nullptr; }

void NetMessageFactory::RegisterNetMessage(std::string_view name, Creator creator) {
  mTypes.push_back({String(name), creator});
}

uint8_t NetMessageFactory::GetNetMessageByteCode(std::string_view name) const {
  const auto type = std::ranges::find(mTypes, name, &TypeCreatorPair::name);
  if (type != mTypes.end()) return static_cast<uint8_t>(type - mTypes.begin());
  Warn("No Registered NetMessage by this name %s", name);
  return 0;
}

std::unique_ptr<NetMessage> NetMessageFactory::CreateNetMessage(uint8_t code) const {
  return code < mTypes.size() ? mTypes[code].creator() : nullptr;
}
