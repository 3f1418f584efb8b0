#include "game/net/session/LeaderMessage.h"

#include "engine/system/Debug.h"
#include "engine/system/data/DataArray.h"
#include "game/net/session/NetSession.h"

bool LeaderMessage::IsAllowedFrom(uint32_t machine) const {
  return TheNetSession->DecidesForAll(machine);
}

void LeaderMessage::CallScriptFunction(Symbol name) {
  const DataErrorTrap trap;
  DataArray::Of({name})->Execute();
  if (trap.Failed()) Warn("%s", trap.Error());
}
