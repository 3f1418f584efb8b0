#pragma once

#include <atomic>
#include <concepts>
#include <cstdint>
#include <cstdlib>
#include <utility>

#include "middleware/base/RootObject.h"

namespace Dideze {

/// An object that lives as long as its references. Create it with MakeRef and hold it in a Ref.
/// It may also be a local or a member: its first reference is then never released, and it must
/// outlive every Ref to it.
class RefCountedObject : public RootObject {
 public:
  RefCountedObject() = default;
  /// References belong to an object, not to its value, so copying leaves the counts alone.
  RefCountedObject(const RefCountedObject&) : RootObject() {}
  RefCountedObject& operator=(const RefCountedObject&) { return *this; }
  virtual ~RefCountedObject() = default;

  void AcquireRef() const { mRefCount.fetch_add(1, std::memory_order_relaxed); }
  void ReleaseRef() const;
  uint32_t GetRefCount() const { return mRefCount; }

 private:
  mutable std::atomic<uint32_t> mRefCount = 1;
};

/// One reference to a RefCountedObject, or null.
template <class T>
class Ref {
 public:
  Ref() = default;
  /// Takes a reference of its own, so any live object may be given: `this`, an argument, a member.
  Ref(T* object) : mObject(object) {
    if (mObject) mObject->AcquireRef();
  }
  Ref(const Ref& other) : Ref(other.mObject) {}
  Ref(Ref&& other) noexcept : mObject(other.Detach()) {}
  template <class U>
    requires std::convertible_to<U*, T*>
  Ref(Ref<U> other) : mObject(other.Detach()) {}
  ~Ref() {
    if (mObject) mObject->ReleaseRef();
  }

  Ref& operator=(Ref other) noexcept {
    std::swap(mObject, other.mObject);
    return *this;
  }

  /// Takes over a reference that the caller holds.
  static Ref Adopt(T* object) {
    Ref ref;
    ref.mObject = object;
    return ref;
  }
  /// Hands the reference to the caller, for objects that release themselves.
  T* Detach() { return std::exchange(mObject, nullptr); }
  void Reset() { *this = Ref(); }

  T* Get() const { return mObject; }
  T* operator->() const { return &**this; }
  T& operator*() const {
    if (!mObject) std::abort();
    return *mObject;
  }
  explicit operator bool() const { return mObject != nullptr; }
  bool operator==(const Ref&) const = default;
  bool operator==(const T* object) const { return mObject == object; }

 private:
  T* mObject = nullptr;
};

template <class T, class... Args>
Ref<T> MakeRef(Args&&... args) {
  return Ref<T>::Adopt(new T(std::forward<Args>(args)...));
}

}  // namespace Dideze
