#include "engine/os/file/FileCache.h"

#include <algorithm>
#include <mutex>

#include "engine/os/file/BufFile.h"
#include "engine/os/load/FileLoader.h"

namespace {

/// Guards the list of caches and the entries of each against `Open` on another thread. The main
/// thread, which alone changes them, reads them without it.
constinit std::mutex sMutex;
constinit std::vector<FileCache*> sCaches;

class CachedFile : public BufFile {
 public:
  explicit CachedFile(std::shared_ptr<const std::vector<uint8_t>> contents)
      : BufFile(*contents), mContents(std::move(contents)) {}

  int Seek(int offset, SeekMode mode) override { return BufFile::Seek(SeekTarget(offset, mode)); }

 private:
  std::shared_ptr<const std::vector<uint8_t>> mContents;
};

}  // namespace

FileCache::FileCache(int budget) : mBudget(budget) {
  const std::lock_guard lock(sMutex);
  sCaches.push_back(this);
}

FileCache::~FileCache() {
  const std::lock_guard lock(sMutex);
  std::erase(sCaches, this);
}

void FileCache::StartSet(int priority) {
  Poll();
  const std::lock_guard lock(sMutex);
  std::erase_if(mEntries, [](const Entry& entry) { return !entry.loader && !entry.contents; });
  for (Entry& entry : mEntries) entry.priority = priority;
}

void FileCache::Add(const FilePath& path, int priority, const FilePath& source, DataArray* data) {
  const std::lock_guard lock(sMutex);
  const auto known = std::find_if(mEntries.begin(), mEntries.end(),
                                  [&](const Entry& entry) { return entry.path == path; });
  if (known != mEntries.end()) {
    known->priority = std::max(known->priority, priority);
  } else {
    mEntries.push_back({path, source.Empty() ? path : source, priority, DataArrayPtr(data)});
  }
}

void FileCache::EndSet() {
  const std::lock_guard lock(sMutex);
  std::stable_sort(mEntries.begin(), mEntries.end(),
                   [](const Entry& a, const Entry& b) { return a.priority > b.priority; });
  for (Entry& entry : mEntries) {
    if (entry.loader || entry.contents) continue;
    // Under no path, so that nobody who looks for the file's loader is handed this one.
    entry.loader = std::make_unique<FileLoader>(FilePath::sNull, entry.source, kLoadStayBack);
  }
}

void FileCache::Clear() {
  Poll();
  const std::lock_guard lock(sMutex);
  std::erase_if(mEntries, [](const Entry& entry) { return !entry.loader; });
}

bool FileCache::DoneCaching() {
  Poll();
  return std::none_of(mEntries.begin(), mEntries.end(),
                      [](const Entry& entry) { return entry.loader != nullptr; });
}

bool FileCache::FileCached(std::string_view path) const {
  return Find(FilePath(FileRoot(), path)) != nullptr;
}

void FileCache::PollAll() {
  for (FileCache* cache : sCaches) cache->Poll();
}

std::unique_ptr<File> FileCache::Open(std::string_view path) {
  const FilePath resolved(FileRoot(), path);
  const std::lock_guard lock(sMutex);
  for (const FileCache* cache : sCaches) {
    if (Contents contents = cache->Find(resolved)) return std::make_unique<CachedFile>(contents);
  }
  return nullptr;
}

void FileCache::Poll() {
  const std::lock_guard lock(sMutex);
  bool grew = false;
  for (Entry& entry : mEntries) {
    if (!entry.loader || !entry.loader->IsLoaded()) continue;
    if (!entry.loader->Failed()) {
      entry.contents = std::make_shared<std::vector<uint8_t>>(entry.loader->GetBuffer());
      grew = true;
    }
    entry.loader.reset();
  }
  if (grew) KeepWithinBudget();
}

void FileCache::KeepWithinBudget() {
  int64_t held = 0;
  for (const Entry& entry : mEntries) held += entry.contents ? std::ssize(*entry.contents) : 0;
  for (size_t i = mEntries.size(); held > mBudget && i-- > 0;) {
    if (!mEntries[i].contents) continue;
    held -= std::ssize(*mEntries[i].contents);
    mEntries.erase(mEntries.begin() + i);
  }
}

FileCache::Contents FileCache::Find(const FilePath& path) const {
  const auto found = std::find_if(mEntries.begin(), mEntries.end(),
                                  [&](const Entry& entry) { return entry.path == path; });
  return found == mEntries.end() ? nullptr : found->contents;
}
