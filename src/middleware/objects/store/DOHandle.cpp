#include "middleware/objects/store/DOHandle.h"

#include "middleware/base/StringStream.h"
#include "middleware/objects/DuplicatedObject.h"
#include "middleware/objects/classes/DOClass.h"
#include "middleware/rmc/DDLDeclarations.h"

namespace Dideze {
namespace {

constexpr const char* kInvalidClass = "Invalid DOClass";

}  // namespace

bool DOHandle::IsAKindOf(uint32_t classID) const {
  const DOClass* description = DOClass::FindDOClass(GetDOClassID());
  return description && description->IsAKindOf(classID);
}

bool DOHandle::IsACoreDO() const { return GetDOClassID() < DDLDeclarations::s_uiFirstUserClassID; }

bool DOHandle::IsAWKHandle() const { return WKHandle::IsAWKHandle(*this); }

const char* DOHandle::GetClassNameString() const {
  const DOClass* description = DOClass::FindDOClass(GetDOClassID());
  return description ? description->GetClassNameString() : kInvalidClass;
}

const char* DOHandle::GetDatasetNameString(uint8_t index) const {
  const DOClass* description = DOClass::FindDOClass(GetDOClassID());
  return description ? description->GetDatasetNameString(index) : kInvalidClass;
}

StringStream& operator<<(StringStream& stream, DOHandle handle) {
  return stream << handle.GetClassNameString() << ' ' << hex << handle.GetValue() << dec;
}

void WKHandle::Init(uint32_t classID) {
  if (!std::exchange(mInitialized, true)) mNext = std::exchange(s_phFirst, this);
  SetDOClassID(classID);
  SetDOID(DOID{s_iCurrentID++});
}

void WKHandle::Cleanup() {
  for (; s_phFirst; s_phFirst = s_phFirst->mNext) {
    s_phFirst->mInitialized = false;
    s_phFirst->mCreated = false;
  }
  s_iCurrentID = 1;
}

bool WKHandle::IsAWKHandle(DOHandle handle) {
  for (const WKHandle* known = s_phFirst; known; known = known->mNext) {
    if (*known == handle) return true;
  }
  return false;
}

bool WKHandle::AtLeastOneCreated() {
  for (const WKHandle* known = s_phFirst; known; known = known->mNext) {
    if (DORef(*known)) return true;
  }
  return false;
}

bool WKHandle::AllInDOS() {
  for (const WKHandle* known = s_phFirst; known; known = known->mNext) {
    const DORef object(*known);
    if (!object || !object->HasEnteredStore()) return false;
  }
  return true;
}

}  // namespace Dideze
