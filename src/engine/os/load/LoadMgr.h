#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include "engine/os/load/Loader.h"

/// Knows which loader reads which kind of file, and shares a slice of each frame among the loaders
/// at work. It owns none of them. Main thread only.
class LoadMgr {
 public:
  using Factory = std::unique_ptr<Loader> (*)(const FilePath& path, LoaderPos pos);

  static void Init();
  static void Terminate();

  /// `extension` has no dot.
  void RegisterFactory(std::string_view extension, Factory factory);
  /// Starts the loader that the extension calls for, or else a `FileLoader`. Null for no path.
  std::unique_ptr<Loader> AddLoader(const FilePath& path, LoaderPos pos);
  /// The same, but null also when the loader is no `T`.
  template <class T>
  std::unique_ptr<T> AddLoader(const FilePath& path, LoaderPos pos) {
    std::unique_ptr<Loader> loader = AddLoader(path, pos);
    if (!dynamic_cast<T*>(loader.get())) return nullptr;
    return std::unique_ptr<T>(dynamic_cast<T*>(loader.release()));
  }
  /// The pending or finished loader of a path, or null.
  Loader* GetLoader(const FilePath& path) const;

  /// Works on the queue for at most the loader period.
  void Poll();
  /// Works until the loader has finished or has been destroyed.
  void PollUntilLoaded(Loader* loader);
  bool IsIdle() const;

  /// Sets the milliseconds that `Poll` may take, and returns the old value.
  float SetLoaderPeriod(float ms);
  /// In cache mode, scene records carry the data that is otherwise in files of its own.
  bool CacheMode() const { return mCacheMode; }
  void SetCacheMode(bool on) { mCacheMode = on; }
  bool EditMode() const { return mEditMode; }
  void SetEditMode(bool on);

 private:
  friend class Loader;

  /// Names a loader across a poll, which may destroy it and make another at the same address.
  using Ticket = uint64_t;

  struct Entry {
    Ticket ticket = 0;
    Loader* loader = nullptr;
    /// Its `PollLoading` is on the call stack.
    bool busy = false;
  };

  void Register(Loader& loader);
  void Unregister(Loader& loader);
  Entry* FindPending(Ticket ticket);
  void GiveTurn(Ticket ticket, int64_t deadline);
  void GiveEachATurn(int64_t deadline);

  std::map<String, Factory, std::less<>> mFactories;
  std::multimap<FilePath, Loader*> mLoaders;
  std::vector<Entry> mQueue;
  Ticket mLastTicket = 0;
  float mPeriodMs = 10;
  bool mCacheMode = false;
  bool mEditMode = false;
};

extern LoadMgr* TheLoadMgr;
