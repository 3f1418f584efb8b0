#pragma once

// The state of a user or a Synchronizable as the bytes that a message carries.

#include "engine/os/stream/BufStream.h"
#include "game/net/messages/NetPayload.h"

template <class T>
NetBlob SaveSyncRecord(const T& object, uint32_t mask) {
  MemStream out;
  object.SyncSave(out, mask);
  return out.TakeBytes();
}

/// False for a damaged record, which leaves the object as it was.
template <class T>
[[nodiscard]] bool LoadSyncRecord(T& object, const NetBlob& record, uint32_t mask) {
  MemStream before(SaveSyncRecord(object, mask));
  BufStream in(record);
  object.SyncLoad(in, mask);
  if (in.Fail()) object.SyncLoad(before, mask);
  return !in.Fail();
}
