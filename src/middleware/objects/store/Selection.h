#pragma once

#include <map>

#include "middleware/objects/store/DOHandle.h"

namespace Dideze {

class DOFilter;
class DuplicatedObject;

/// A set of duplicated objects in handle order. Used under the system lock.
class Selection {
 public:
  /// Membership counts as a reference, and as a hard one.
  static constexpr uint8_t kCounted = 1;
  static constexpr uint8_t kHard = 2;

  using Map = std::map<DOHandle, DuplicatedObject*>;

  explicit Selection(uint8_t flags = 0) : m_byFlags(flags) {}
  Selection(const Selection&) = delete;
  Selection& operator=(const Selection&) = delete;
  ~Selection() { Clear(); }

  /// For an empty selection.
  void SetFlags(uint8_t flags) { m_byFlags = flags; }

  /// False when the handle is already a member, or names no stored object.
  bool Add(DuplicatedObject* object);
  bool Add(DOHandle handle);
  /// False when it is no member.
  bool Remove(DOHandle handle);
  void Clear();
  /// Forgets the members without touching them.
  void ClearOnCorruption() { mObjects.clear(); }

  bool Contains(DOHandle handle) const { return mObjects.contains(handle); }
  /// Null when it is no member.
  DuplicatedObject* Find(DOHandle handle) const;
  /// The first member after that handle, or the invalid handle.
  DOHandle GetNext(DOHandle handle) const;
  /// In a selection that does not count, only the handles outlast the objects.
  Map::const_iterator begin() const { return mObjects.begin(); }
  Map::const_iterator end() const { return mObjects.end(); }

 private:
  Map mObjects;
  uint8_t m_byFlags;
};

/// The store: every object known here, and those of each role. Owned by the DOCore. Objects enter
/// and leave as their state changes, and the last reference takes them out.
class DOSelections {
 public:
  /// Null without a core.
  static DOSelections* GetInstance();

  Selection& GetAll() { return mAll; }
  Selection& GetMasters() { return mMasters; }
  Selection& GetDuplicas() { return mDuplicas; }

  bool IsInUse(DOHandle handle) const { return mAll.Contains(handle) || mMasters.Contains(handle); }
  void RemoveFromAllSelections(DuplicatedObject* object);
  void ClearOnCorruption();
  void Trace(uint32_t flags, const DOFilter* filter = nullptr);

 private:
  Selection mAll;
  Selection mMasters;
  Selection mDuplicas;
};

}  // namespace Dideze
