#include "middleware/core/PseudoSingleton.h"

#include <array>
#include <atomic>

#include "middleware/base/SystemError.h"

namespace Dideze {
namespace {

constinit std::array<std::atomic<void*>, PseudoSingleton::kSlotCount> sInstanceTable{};

std::atomic<void*>* FindSlot(InstanceSlot slot) {
  const auto index = static_cast<uint32_t>(slot);
  if (index < sInstanceTable.size()) return &sInstanceTable[index];
  SystemError::SignalError(SystemError::kIndexOutOfBound);
  return nullptr;
}

}  // namespace

PseudoSingleton::PseudoSingleton(InstanceSlot slot, void* owner) : mSlot(slot) {
  std::atomic<void*>* entry = FindSlot(slot);
  if (!entry) return;
  void* nobody = nullptr;
  mRegistered = entry->compare_exchange_strong(nobody, owner);
  if (!mRegistered) SystemError::SignalError(SystemError::kMultipleInstances);
}

PseudoSingleton::~PseudoSingleton() {
  if (mRegistered) sInstanceTable[static_cast<uint32_t>(mSlot)] = nullptr;
}

void* PseudoSingleton::FindOwner(InstanceSlot slot) {
  const std::atomic<void*>* entry = FindSlot(slot);
  return entry ? entry->load() : nullptr;
}

bool PseudoSingleton::SetContext(uint32_t) { return Refuse(SystemError::kInvalidOperation); }

}  // namespace Dideze
