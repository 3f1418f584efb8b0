#include "middleware/objects/store/DOFilter.h"

#include <algorithm>

#include "middleware/objects/DuplicatedObject.h"
#include "middleware/objects/classes/DOClass.h"

namespace Dideze {
namespace {

DOHandle FirstHandleOf(uint32_t classID) { return {classID, DOID{0}}; }
DOHandle LastHandleOf(uint32_t classID) { return {classID, DOID{UINT32_MAX}}; }

}  // namespace

bool DOFilter::Filter(DOHandle handle) const {
  const DORef object(handle);
  return object && Filter(object.Get());
}

bool CoreDOFilter::Filter(const DuplicatedObject* object) const { return object->IsACoreDO(); }

bool UserDOFilter::Filter(const DuplicatedObject* object) const { return !object->IsACoreDO(); }

bool IsADOFilter::Filter(const DuplicatedObject* object) const {
  return Filter(object->GetHandle());
}
DOHandle IsADOFilter::GetMinimumValidHandle() const { return FirstHandleOf(mClassID); }
DOHandle IsADOFilter::GetMaximumValidHandle() const { return LastHandleOf(mClassID); }

bool IsAKindOfDOFilter::Filter(const DuplicatedObject* object) const {
  return object->IsAKindOf(mClassID);
}

DOHandle IsAKindOfDOFilter::GetMinimumValidHandle() const {
  const uint32_t last = DOClassesTable::GetDOClassesTable()->GetLastClassID();
  for (uint32_t id = 1; id <= last; ++id) {
    if (Filter(FirstHandleOf(id))) return FirstHandleOf(id);
  }
  return DOHandle(UINT32_MAX);
}

DOHandle IsAKindOfDOFilter::GetMaximumValidHandle() const {
  for (uint32_t id = DOClassesTable::GetDOClassesTable()->GetLastClassID(); id > 0; --id) {
    if (Filter(FirstHandleOf(id))) return LastHandleOf(id);
  }
  return {};
}

bool IsADuplicationMasterDOFilter::Filter(const DuplicatedObject* object) const {
  return object && object->IsADuplicationMaster();
}

bool IsAWellKnownDOFilter::Filter(const DuplicatedObject* object) const {
  return object && object->IsAWellKnownDO() == mWellKnown;
}

DOHandle OrDOFilter::GetMinimumValidHandle() const {
  return std::min(mA->GetMinimumValidHandle(), mB->GetMinimumValidHandle());
}

DOHandle OrDOFilter::GetMaximumValidHandle() const {
  return std::max(mA->GetMaximumValidHandle(), mB->GetMaximumValidHandle());
}

DOHandle AndDOFilter::GetMinimumValidHandle() const {
  return std::max(mA->GetMinimumValidHandle(), mB->GetMinimumValidHandle());
}

DOHandle AndDOFilter::GetMaximumValidHandle() const {
  return std::min(mA->GetMaximumValidHandle(), mB->GetMaximumValidHandle());
}

}  // namespace Dideze
