#pragma once

#include <type_traits>
#include <utility>

/// Gives a variable another value until the end of the scope.
template <class T>
class ScopedValue {
 public:
  ScopedValue(T& variable, std::type_identity_t<T> value)
      : mVariable(variable), mPrevious(std::exchange(variable, std::move(value))) {}
  ScopedValue(const ScopedValue&) = delete;
  ScopedValue& operator=(const ScopedValue&) = delete;
  ~ScopedValue() { mVariable = std::move(mPrevious); }

 private:
  T& mVariable;
  T mPrevious;
};
