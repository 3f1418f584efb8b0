#pragma once

#include <iterator>

#include "engine/obj/ObjectDir.h"

/// All of ObjDirItr that does not depend on the class.
class ObjDirItrBase {
 public:
  explicit operator bool() const { return mTyped != nullptr; }
  bool operator==(std::default_sentinel_t) const { return mTyped == nullptr; }

 protected:
  ObjDirItrBase(ObjectDir* dir, bool subdirs, ObjCast cast);

  void Advance();
  void* Typed() const { return mTyped; }

 private:
  ObjectDir* mTop = nullptr;
  ObjectDir* mDir = nullptr;
  bool mSubDirs = false;
  int mSubDirCursor = 0;
  ObjCast mCast = nullptr;
  String mName;
  void* mTyped = nullptr;
};

/// Walks a directory's objects of class T, and then with `subdirs` those of its subdirectories.
/// Each directory is walked in the order of its objects' names, so every machine agrees however the
/// objects got there. Objects may be added, renamed and deleted on the way.
///
///   for (RndMesh* mesh : ObjDirItr<RndMesh>(dir, true)) ...
template <class T>
class ObjDirItr : public ObjDirItrBase {
 public:
  /// A null directory has no objects.
  ObjDirItr(ObjectDir* dir, bool subdirs) : ObjDirItrBase(dir, subdirs, &CastObject<T>) {}

  T* operator*() const { return static_cast<T*>(Typed()); }
  T* operator->() const { return **this; }
  ObjDirItr& operator++() {
    Advance();
    return *this;
  }

  ObjDirItr begin() const { return *this; }
  std::default_sentinel_t end() const { return {}; }
};
