#pragma once

#include <memory>

#include "engine/obj/ObjectDir.h"
#include "engine/os/load/Loader.h"

/// All of ObjDirPtr that does not depend on the directory's class.
class ObjDirPtrBase {
 public:
  ObjDirPtrBase(const ObjDirPtrBase& other);
  ObjDirPtrBase& operator=(const ObjDirPtrBase& other);
  ~ObjDirPtrBase();

  /// Lets go of what it held and loads the scene; unless `async`, at once. With `share`, all who
  /// ask to share the file get one directory. A scene that does not load is reported.
  void LoadFile(const FilePath& path, bool async = false, bool share = true,
                LoaderPos pos = kLoadFront);
  /// Waits for the scene.
  void Finish();
  /// Abandons a pending load.
  void Reset() { Set(nullptr); }

  // None of these waits.

  /// Whether it has taken a directory, which Finish and any use do.
  bool HasDir() const { return mDir != nullptr; }
  /// The loader whose directory it has not taken yet, or null.
  DirLoader* PendingLoader() const { return mLoader.get(); }
  /// Whether it can be used without waiting. It may still be empty.
  bool IsLoaded() const;
  /// The file that it loads or holds; empty when none.
  const FilePath& GetFile() const;

  /// As a property it is the path of its file.
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

 protected:
  explicit ObjDirPtrBase(ObjCast cast) : mCast(cast) {}

  ObjectDir* Dir() const;
  void Set(ObjectDir* dir);

 private:
  friend class ObjectDir;

  /// Does a step of the load, and returns whether that is over.
  bool Advance();
  void TakeFromLoader();

  ObjCast mCast = nullptr;
  ObjectDir* mDir = nullptr;
  std::shared_ptr<DirLoader> mLoader;
};

/// A share in a directory that may still be loading; using it finishes the load. The last one to
/// let go deletes the directory, and all become null if someone else deletes it first.
template <class T>
class ObjDirPtr : public ObjDirPtrBase {
 public:
  ObjDirPtr() : ObjDirPtrBase(&CastObject<T>) {}
  explicit ObjDirPtr(T* dir) : ObjDirPtr() { Set(dir); }

  ObjDirPtr& operator=(T* dir) {
    Set(dir);
    return *this;
  }

  T* Get() const { return static_cast<T*>(Dir()); }
  T* operator->() const { return Get(); }
  operator T*() const { return Get(); }
};

/// Reads a path and starts loading it, shared.
BinStream& operator>>(BinStream& in, ObjDirPtrBase& dir);
