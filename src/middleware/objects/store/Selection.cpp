#include "middleware/objects/store/Selection.h"

#include "middleware/base/SystemError.h"
#include "middleware/objects/DOCore.h"
#include "middleware/objects/DOError.h"
#include "middleware/objects/RootDO.h"
#include "middleware/objects/store/IteratorOverDOs.h"

namespace Dideze {

bool Selection::Add(DuplicatedObject* object) {
  if (!mObjects.emplace(object->mHandle, object).second) return Refuse(DOError::kDuplicatedKey);
  if (m_byFlags & kCounted) object->IncreaseCounts(false);
  if (m_byFlags & kHard) object->ChangeHardCount(1);
  return true;
}

bool Selection::Add(DOHandle handle) {
  const DORef object(handle);
  return object && Add(object.Get());
}

bool Selection::Remove(DOHandle handle) {
  const auto member = mObjects.extract(handle);
  if (!member) return Refuse(DOError::kItemNotFound);
  if (m_byFlags & kHard) member.mapped()->ChangeHardCount(-1);
  if (m_byFlags & kCounted) member.mapped()->DecreaseCountsImpl(false);
  return true;
}

void Selection::Clear() {
  while (!mObjects.empty()) Remove(mObjects.begin()->first);
}

DuplicatedObject* Selection::Find(DOHandle handle) const {
  const auto found = mObjects.find(handle);
  return found != mObjects.end() ? found->second : nullptr;
}

DOHandle Selection::GetNext(DOHandle handle) const {
  const auto next = mObjects.upper_bound(handle);
  return next != mObjects.end() ? next->first : DOHandle();
}

DOSelections* DOSelections::GetInstance() {
  DOCore* core = DOCore::GetInstance();
  return core ? &core->GetSelections() : nullptr;
}

void DOSelections::RemoveFromAllSelections(DuplicatedObject* object) {
  for (Selection* selection : {&mAll, &mMasters, &mDuplicas}) {
    if (selection->Find(object->mHandle) == object) selection->Remove(object->mHandle);
  }
}

void DOSelections::ClearOnCorruption() {
  for (Selection* selection : {&mAll, &mMasters, &mDuplicas}) selection->ClearOnCorruption();
}

void DOSelections::Trace(uint32_t flags, const DOFilter* filter) {
  for (const RootDO& object : SelectionIteratorTemplate<RootDO>()) {
    if (!filter || filter->Filter(object.GetHandle())) object.Trace(flags);
  }
}

}  // namespace Dideze
