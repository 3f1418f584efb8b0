#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/os/file/FilePath.h"
#include "engine/system/data/DataArray.h"

class File;
class FileLoader;

/// A set of files kept in memory within a byte budget; `NewFile` serves them from there. Its owner
/// names the files it will want between `StartSet` and `EndSet`. Main thread only, but for `Open`.
class FileCache {
 public:
  explicit FileCache(int budget);
  FileCache(const FileCache&) = delete;
  FileCache& operator=(const FileCache&) = delete;
  ~FileCache();

  /// Files held or being read stay, at this priority; those that could not be read are dropped.
  void StartSet(int priority);
  /// Holds the contents of `source`, or of `path` itself, under `path`. A path already in the cache
  /// only has its priority raised. `data` lives as long as the entry.
  void Add(const FilePath& path, int priority, const FilePath& source = FilePath::sNull,
           DataArray* data = nullptr);
  /// Starts reading, highest priority first; the lowest go when the budget is exceeded.
  void EndSet();
  /// Drops every file that is not being read.
  void Clear();

  bool DoneCaching();
  bool FileCached(std::string_view path) const;

  /// Takes in what has been read, for every cache.
  static void PollAll();
  /// The file from any cache that holds it, or null. It stays readable when the cache drops it.
  static std::unique_ptr<File> Open(std::string_view path);

 private:
  using Contents = std::shared_ptr<const std::vector<uint8_t>>;

  struct Entry {
    FilePath path;
    FilePath source;
    int priority = 0;
    DataArrayPtr data;
    std::unique_ptr<FileLoader> loader;
    Contents contents;
  };

  void Poll();
  void KeepWithinBudget();
  Contents Find(const FilePath& path) const;

  int mBudget = 0;
  std::vector<Entry> mEntries;
};
