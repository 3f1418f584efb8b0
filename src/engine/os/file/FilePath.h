#pragma once

#include <compare>
#include <string_view>

#include "engine/os/file/Path.h"
#include "engine/system/String.h"

class BinStream;

/// A resolved path, so that two names of one file compare equal. Data names files from the folder
/// it was itself loaded from; while it loads, that folder is `sRoot`.
class FilePath {
 public:
  /// What a path given alone is relative to. Belongs to the main thread; see `FileRootScope`.
  static FilePath sRoot;
  /// What an unset path equals.
  static const FilePath sNull;

  constexpr FilePath() = default;
  explicit FilePath(std::string_view path) { Set(sRoot, path); }
  FilePath(std::string_view root, std::string_view path) { Set(root, path); }

  /// An empty `path` gives the empty path, whatever the root.
  void Set(std::string_view root, std::string_view path);

  bool Empty() const { return mPath.empty(); }
  const String& Str() const { return mPath; }
  operator std::string_view() const { return mPath; }
  /// The path as data in the folder `sRoot` would name it.
  String RelativeToRoot() const { return FileRelativePath(sRoot, mPath); }

  auto operator<=>(const FilePath&) const = default;

 private:
  String mPath;
};

/// Stored as text, relative to `FilePath::sRoot`.
BinStream& operator>>(BinStream& in, FilePath& path);
BinStream& operator<<(BinStream& out, const FilePath& path);

/// Makes a folder `FilePath::sRoot` until the end of the scope.
class FileRootScope {
 public:
  explicit FileRootScope(std::string_view folder);
  FileRootScope(const FileRootScope&) = delete;
  FileRootScope& operator=(const FileRootScope&) = delete;
  ~FileRootScope();

 private:
  FilePath mPrevious;
};
