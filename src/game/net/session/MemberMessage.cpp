#include "game/net/session/MemberMessage.h"

#include "engine/system/Debug.h"
#include "engine/system/data/DataArray.h"
#include "game/net/session/NetSession.h"

bool MemberMessage::IsAllowedFrom(uint32_t machine) const {
  return TheNetSession->HasPlayerOn(machine);
}

void MemberMessage::CallScriptFunction(Symbol name) {
  const DataErrorTrap trap;
  DataArray::Of({name})->Execute();
  if (trap.Failed()) Warn("%s", trap.Error());
}
