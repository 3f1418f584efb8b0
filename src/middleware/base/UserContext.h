#pragma once

#include <cstdint>

namespace Dideze {

/// A number or a pointer that is kept for a caller, who alone knows which it is.
class UserContext {
 public:
  UserContext() = default;
  explicit UserContext(uintptr_t value) : mValue(value) {}
  template <class T>
  explicit UserContext(T* pointer) : mValue(reinterpret_cast<uintptr_t>(pointer)) {}

  uintptr_t GetValue() const { return mValue; }
  template <class T>
  T* GetPointer() const {
    return reinterpret_cast<T*>(mValue);
  }
  bool operator==(const UserContext&) const = default;

 private:
  uintptr_t mValue = 0;
};

}  // namespace Dideze
