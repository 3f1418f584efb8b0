#include "engine/obj/ObjPtr.h"

#include "engine/obj/ObjectDir.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/system/Debug.h"

void ObjRef::Link(Vtn::Object* target) {
  if (target == mTarget) return;
  if (mTarget) {
    (mPrev ? mPrev->mNext : mTarget->mFirstRef) = mNext;
    (mNext ? mNext->mPrev : mTarget->mLastRef) = mPrev;
  }
  mTarget = target;
  mNext = nullptr;
  mPrev = target ? target->mLastRef : nullptr;
  if (target) {
    (mPrev ? mPrev->mNext : target->mFirstRef) = this;
    target->mLastRef = this;
  }
}

ObjPtrBase::ObjPtrBase(const ObjPtrBase& other) : ObjPtrBase(other.mOwner) { *this = other; }

ObjPtrBase& ObjPtrBase::operator=(const ObjPtrBase& other) {
  Bind(other.Target(), other.Typed(), other.mCast);
  return *this;
}

void ObjPtrBase::Bind(Vtn::Object* target, void* typed, ObjCast cast) {
  Link(typed ? target : nullptr);
  mTyped = typed;
  mCast = cast;
}

void ObjPtrBase::Replace(Vtn::Object* from, Vtn::Object* to) {
  if (from && Is(from)) Bind(to, mCast);
}

void ObjPtrBase::Save(BinStream& out) const { out << (Target() ? Target()->Name() : String()); }

bool ObjPtrBase::Load(BinStream& in, ObjCast cast, bool warn) {
  const String name = in.ReadName();
  ObjectDir* dir = mOwner ? mOwner->Dir() : nullptr;
  Bind(dir && !name.empty() ? dir->FindObject(name, false) : nullptr, cast);
  if (Target() || name.empty()) return true;
  if (warn && dir) Warn("%s couldn't find %s in %s", PathName(mOwner), name, PathName(dir));
  return false;
}

void ObjPtrListBase::Entry::Replace(Vtn::Object* from, Vtn::Object* to) {
  if (mList.mMode == kObjListOwnerControl) return RefOwner()->Replace(from, to);
  ObjPtrBase::Replace(from, to);
  if (!Target() && mList.mMode == kObjListNoNull) {
    mList.mEntries.remove_if([this](const Entry& entry) { return &entry == this; });
  }
}

ObjPtrListBase::ObjPtrListBase(const ObjPtrListBase& other)
    : ObjPtrListBase(other.mOwner, other.mMode) {
  *this = other;
}

ObjPtrListBase& ObjPtrListBase::operator=(const ObjPtrListBase& other) {
  if (this == &other) return *this;
  clear();
  for (const Entry& entry : other.mEntries)
    mEntries.emplace_back(*this).ObjPtrBase::operator=(entry);
  return *this;
}

int ObjPtrListBase::IndexOf(const Vtn::Object* object) const {
  int index = 0;
  for (const Entry& entry : mEntries) {
    if (entry.Is(object)) return index;
    ++index;
  }
  return -1;
}

bool ObjPtrListBase::remove(const Vtn::Object* object) {
  return mEntries.remove_if([object](const Entry& entry) { return entry.Is(object); }) > 0;
}

ObjPtrListBase::Position ObjPtrListBase::Insert(Position before, Vtn::Object* target,
                                                ObjCast cast) {
  const auto entry = mEntries.emplace(before, *this);
  entry->Bind(target, cast);
  return entry;
}

void ObjPtrListBase::Save(BinStream& out) const {
  out << size();
  for (const Entry& entry : mEntries) entry.Save(out);
}

void ObjPtrListBase::Load(BinStream& in, ObjCast cast, bool warn) {
  clear();
  const bool hasDir = mOwner && mOwner->Dir();
  for (int left = in.ReadCount(sizeof(int32_t)); left > 0; --left) {
    const bool found = mEntries.emplace_back(*this).Load(in, cast, warn);
    if (!found || !hasDir || in.Fail()) pop_back();
  }
}

bool ObjPtrListBase::Sync(DataNode& value, DataArray* path, int index, PropOp op, ObjCast cast) {
  if (index == path->Size()) {
    if (op == kPropSize) value = size();
    return op == kPropSize;
  }
  if (index + 1 != path->Size()) return false;
  const std::optional<int> position = PropListIndex(path, index, op, size());
  if (!position) return false;
  const auto at = std::next(mEntries.begin(), *position);
  switch (op) {
    case kPropGet:
      value = at->Target();
      return true;
    case kPropSet:
      at->Bind(value.GetObj(path), cast);
      return true;
    case kPropInsert:
      Insert(at, value.GetObj(path), cast);
      return true;
    case kPropRemove:
      mEntries.erase(at);
      return true;
    default:
      return false;
  }
}
