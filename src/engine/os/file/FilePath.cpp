#include "engine/os/file/FilePath.h"

#include <utility>

#include "engine/os/BinStream.h"

constinit FilePath FilePath::sRoot;
constinit const FilePath FilePath::sNull;

void FilePath::Set(std::string_view root, std::string_view path) {
  mPath = path.empty() ? String() : FileMakePath(root, path);
}

BinStream& operator>>(BinStream& in, FilePath& path) {
  path.Set(FilePath::sRoot, in.ReadString(BinStream::kMaxPathLength));
  return in;
}

BinStream& operator<<(BinStream& out, const FilePath& path) { return out << path.RelativeToRoot(); }

FileRootScope::FileRootScope(std::string_view folder)
    : mPrevious(std::exchange(FilePath::sRoot, FilePath(FileRoot(), folder))) {}

FileRootScope::~FileRootScope() { FilePath::sRoot = std::move(mPrevious); }
