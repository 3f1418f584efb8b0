#include "game/online/gateway/DuviProfileCache.h"

#include "engine/system/Timer.h"

DuviProfileCache::Slot* DuviProfileCache::FindSlot(const VtGuid& band) {
  for (Slot& slot : mSlots) {
    const bool isFresh = slot.valid && SystemMs() - slot.takenMs < kLifetimeMs;
    if (isFresh && slot.profile.Guid() == band) return &slot;
  }
  return nullptr;
}

RemoteDuviData* DuviProfileCache::FindDuviProfile(const VtGuid& band) {
  Slot* slot = FindSlot(band);
  return slot ? &slot->profile : nullptr;
}

RemoteDuviData* DuviProfileCache::GetNewProfile(const VtGuid& band) {
  Slot& slot = mSlots[mNext];
  mNext = (mNext + 1) % mSlots.size();
  slot.valid = true;
  slot.takenMs = SystemMs();
  slot.profile.Assign({.guid = band}, 0, 0, {});
  return &slot.profile;
}

void DuviProfileCache::InvalidateDuviProfile(const VtGuid& band) {
  if (Slot* slot = FindSlot(band)) slot->valid = false;
}

void DuviProfileCache::InvalidateDuviProfileByMember(const VtGuid& character) {
  for (Slot& slot : mSlots) {
    if (slot.profile.IsMember(character)) slot.valid = false;
  }
}
