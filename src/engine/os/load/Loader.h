#pragma once

#include "engine/os/file/FilePath.h"

/// Where a new loader enters the queue.
enum LoaderPos : int {
  /// Ahead of all others.
  kLoadFront,
  /// Behind the waiting loaders of this position and of `kLoadFront`.
  kLoadBack,
  /// The same place, but later `kLoadBack` loaders pass it.
  kLoadFrontStayBack,
  /// Behind all others.
  kLoadStayBack,
};

/// Loads something a step at a time. It enters the load manager's queue when made and is polled
/// until it is loaded. Whoever makes it owns it; destroying it, at any time, abandons the load.
class Loader {
 public:
  Loader(const FilePath& path, LoaderPos pos);
  Loader(const Loader&) = delete;
  Loader& operator=(const Loader&) = delete;
  virtual ~Loader();

  /// True once there is nothing more to do, whether or not the load succeeded.
  virtual bool IsLoaded() const = 0;

  const FilePath& Path() const { return mPath; }
  LoaderPos Pos() const { return mPos; }

 protected:
  /// Does a short piece of the work, or nothing while it waits for another loader. It may make,
  /// finish and destroy loaders, itself included.
  virtual void PollLoading() = 0;

 private:
  friend class LoadMgr;

  FilePath mPath;
  LoaderPos mPos;
};
