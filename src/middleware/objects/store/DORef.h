#pragma once

#include "middleware/objects/store/DOHandle.h"

namespace Dideze {

class DuplicatedObject;
class StationBase;

/// A handle, and a counted reference to its object if that was in the store when the handle was
/// given. An object lives for as long as it has references, hard or soft.
class DORef {
 public:
  DORef() = default;
  explicit DORef(DOHandle handle) : mHandle(handle) { Acquire(); }
  explicit DORef(DuplicatedObject* object) { *this = object; }
  /// The copy is hard, and looks the object up again if `other` has none.
  DORef(const DORef& other) { *this = other; }
  ~DORef() { Release(); }

  /// Assignments keep the reference hard or soft.
  DORef& operator=(const DORef& other);
  DORef& operator=(DOHandle handle);
  /// Null leaves the handle as it was.
  DORef& operator=(DuplicatedObject* object);

  /// Looks the handle up in the store.
  void Acquire();
  /// Lets go of the object and keeps the handle.
  void Release() { SetPointer(nullptr); }
  void SetSoft() { SetHardness(false); }
  void SetHard() { SetHardness(true); }

  DOHandle GetHandle() const { return mHandle; }
  DuplicatedObject* Get() const { return mObject; }
  DuplicatedObject* operator->() const { return mObject; }
  DuplicatedObject& operator*() const { return *mObject; }
  explicit operator bool() const { return mObject != nullptr; }

 protected:
  /// Signals why, when there is no object of that class.
  bool HoldsAKindOf(uint32_t classID) const;

 private:
  void SetPointer(DuplicatedObject* object);
  void SetHardness(bool hard);

  DuplicatedObject* mObject = nullptr;
  DOHandle mHandle;
  bool mHard = true;
};

/// A reference that gives its object only if that is a T.
template <class T>
class RefTemplate : public DORef {
 public:
  using DORef::DORef;
  using DORef::operator=;

  bool IsValid() const { return HoldsAKindOf(T::s_uiClassID); }
  explicit operator bool() const { return IsValid(); }
  T* Get() const { return IsValid() ? static_cast<T*>(DORef::Get()) : nullptr; }
  T* operator->() const { return Get(); }
  T& operator*() const { return *Get(); }
};

/// Counts an object's changes of master, so that stations agree on the latest.
using MasterVersion = LogicalClockTmpl<uint8_t>;

/// The station of an object's master, and the version of that fact.
class MasterStationRef : public DORef {
 public:
  MasterStationRef() = default;
  MasterStationRef(DOHandle station, MasterVersion version) : DORef(station), mVersion(version) {}

  /// Null while the reference is not resolved.
  StationBase* GetStation() const;
  MasterVersion GetVersion() const { return mVersion; }
  void SetVersion(MasterVersion version) { mVersion = version; }

 private:
  MasterVersion mVersion;
};

}  // namespace Dideze
