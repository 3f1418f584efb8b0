#pragma once

// What the sources of VocalTrack share.

#include <algorithm>
#include <limits>
#include <memory>
#include <vector>

/// A time after everything on the lane.
inline constexpr float kLaneForever = std::numeric_limits<float>::infinity();

/// Hides an object and keeps it for later.
template <class T>
void ReturnToPool(std::vector<std::unique_ptr<T>>& pool, std::unique_ptr<T> object) {
  object->SetShowing(false);
  pool.push_back(std::move(object));
}

/// Null when the pool is empty.
template <class T>
std::unique_ptr<T> TakeFromPool(std::vector<std::unique_ptr<T>>& pool) {
  if (pool.empty()) return nullptr;
  std::unique_ptr<T> object = std::move(pool.back());
  pool.pop_back();
  return object;
}

/// How many elements of a sorted list come before the value.
template <class List, class Value, class Key = std::identity>
int CountBefore(const List& list, Value value, Key key = {}) {
  return static_cast<int>(std::ranges::lower_bound(list, value, {}, key) - list.begin());
}
