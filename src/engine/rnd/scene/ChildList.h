#pragma once

#include <algorithm>
#include <vector>

#include "engine/obj/ObjPtr.h"

/// The objects of one kind that a scene or group visits in every frame, gathered beforehand so that
/// a walk costs no cast. An object that dies is passed over, and the list may change during a walk.
template <class T>
class ChildList {
 public:
  bool Empty() const { return std::ranges::none_of(mEntries, &Entry::Target); }
  bool Contains(const Vtn::Object* object) const {
    return std::ranges::find(mEntries, object, &Entry::Target) != mEntries.end();
  }
  std::vector<T*> Objects() const {
    std::vector<T*> objects;
    AppendTo(objects);
    return objects;
  }
  void AppendTo(std::vector<T*>& objects) const {
    ForEach([&](T& object) { objects.push_back(&object); });
  }

  template <class Visit>
  void ForEach(Visit visit) const {
    ++mWalks;
    for (size_t i = 0; i < mEntries.size(); ++i) {
      if (T* object = mEntries[i]) visit(*object);
    }
    --mWalks;
  }

  void Assign(const std::vector<T*>& objects) {
    mEntries.clear();
    mEntries.reserve(objects.size());
    for (T* object : objects) mEntries.emplace_back(object);
  }
  /// Appends the object if it is a T.
  void Offer(Vtn::Object* object) {
    if (T* typed = dynamic_cast<T*>(object)) mEntries.emplace_back(typed);
  }
  /// Safe on a dying object.
  void Remove(const Vtn::Object* object) {
    const auto isObject = [object](const Entry& entry) { return entry.Is(object); };
    std::replace_if(mEntries.begin(), mEntries.end(), isObject, Entry());
    if (mWalks == 0) std::erase_if(mEntries, [](const Entry& entry) { return !entry.Target(); });
  }
  void Clear() { mEntries.clear(); }

  /// The objects and the gaps between them.
  std::vector<T*> Slots() const { return {mEntries.begin(), mEntries.end()}; }

 private:
  /// Is emptied when its object dies and, as the list is derived data, follows no replacement.
  struct Entry final : ObjPtr<T> {
    explicit Entry(T* object = nullptr) : ObjPtr<T>(nullptr, object) {}
    void Replace(Vtn::Object* from, Vtn::Object* to) override {
      if (!to) ObjPtr<T>::Replace(from, to);
    }
  };

  std::vector<Entry> mEntries;
  mutable int mWalks =
      0;  ///< While above 0, a removal leaves a gap so that no walk skips anything.
};
