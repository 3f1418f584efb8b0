#include "middleware/objects/store/DORef.h"

#include "middleware/base/SystemError.h"
#include "middleware/core/Scheduler.h"
#include "middleware/objects/DOError.h"
#include "middleware/objects/StationBase.h"

namespace Dideze {

DORef& DORef::operator=(const DORef& other) {
  return other.mObject ? *this = other.mObject : *this = other.mHandle;
}

DORef& DORef::operator=(DOHandle handle) {
  mHandle = handle;
  Acquire();
  return *this;
}

DORef& DORef::operator=(DuplicatedObject* object) {
  if (object) mHandle = object->mHandle;
  SetPointer(object);
  return *this;
}

void DORef::Acquire() {
  if (!mHandle.IsValid()) return Release();
  ScopedCS lock(Scheduler::SystemLock());
  DOSelections* store = DOSelections::GetInstance();
  SetPointer(store ? store->GetAll().Find(mHandle) : nullptr);
}

// The release comes last, since it may destroy the object that this reference is part of.
void DORef::SetPointer(DuplicatedObject* object) {
  if (object) object->IncreaseCounts(mHard);
  if (DuplicatedObject* previous = std::exchange(mObject, object))
    previous->DecreaseCountsImpl(mHard);
}

void DORef::SetHardness(bool hard) {
  if (std::exchange(mHard, hard) != hard && mObject) mObject->ChangeHardCount(hard ? 1 : -1);
}

bool DORef::HoldsAKindOf(uint32_t classID) const {
  if (mObject && mObject->IsAKindOf(classID)) return true;
  SystemError::SignalError(mObject ? DOError::kMismatchedTypes : DOError::kObjectNotFound);
  return false;
}

StationBase* MasterStationRef::GetStation() const {
  return HoldsAKindOf(StationBase::s_uiClassID) ? static_cast<StationBase*>(Get()) : nullptr;
}

}  // namespace Dideze
