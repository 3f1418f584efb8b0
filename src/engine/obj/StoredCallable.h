#pragma once

#include <cstddef>
#include <cstring>
#include <type_traits>

/// Holds a pointer to a member, or a lambda without captures, with its type forgotten. It lets the
/// message and property tables keep their entries, and most of their code, free of templates.
class StoredCallable {
 public:
  StoredCallable() = default;
  template <class F>
  explicit StoredCallable(F callable) {
    static_assert(std::is_empty_v<F> || std::is_member_pointer_v<F>,
                  "A table entry is a pointer to a member or a lambda without captures");
    static_assert(sizeof callable <= sizeof mBytes);
    if constexpr (!std::is_empty_v<F>) std::memcpy(mBytes, &callable, sizeof callable);
  }

  /// F must be the type that was stored.
  template <class F>
  F As() const {
    F callable{};
    if constexpr (!std::is_empty_v<F>) std::memcpy(&callable, mBytes, sizeof callable);
    return callable;
  }

 private:
  std::byte mBytes[2 * sizeof(void*)]{};
};

/// std::invoke for those two kinds, at a fraction of its cost in compile time.
template <class F, class T, class... Args>
decltype(auto) InvokeOn(F callable, T& self, Args&&... args) {
  if constexpr (std::is_member_function_pointer_v<F>) {
    return (self.*callable)(static_cast<Args&&>(args)...);
  } else if constexpr (std::is_member_object_pointer_v<F>) {
    return (self.*callable);
  } else {
    return callable(self, static_cast<Args&&>(args)...);
  }
}
