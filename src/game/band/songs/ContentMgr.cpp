#include "game/band/songs/ContentMgr.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/system/data/DataLoader.h"
#include "platform/machine/Storage.h"

ContentMgr* TheContentMgr = nullptr;

namespace {

/// Also ends the search in a folder that a link has made circular.
constexpr int kMaxSearchDepth = 4;

bool IsFolder(std::string_view path) {
  const auto status = platform::StatusOf(FileQualifiedFilename(path));
  return status && status->isFolder;
}

std::vector<String> SubFolders(std::string_view folder) {
  std::vector<String> names = platform::ListFolder(FileQualifiedFilename(folder));
  std::erase_if(names, [folder](const String& name) {
    return !FileIsSafePath(name) || !IsFolder(FileMakePath(folder, name));
  });
  return names;
}

void FindFiles(std::string_view folder, std::string_view name, int depth,
               std::vector<String>& found) {
  const String path = FileMakePath(folder, name);
  if (platform::StatusOf(FileQualifiedFilename(path))) found.push_back(path);
  if (depth == kMaxSearchDepth) return;
  for (const String& inner : SubFolders(folder)) {
    FindFiles(FileMakePath(folder, inner), name, depth + 1, found);
  }
}

}  // namespace

void ContentMgr::Init() {
  TheContentMgr = new ContentMgr;
  TheContentMgr->SetName("content_mgr", ObjectDir::sMainDir);
}

void ContentMgr::Terminate() { delete std::exchange(TheContentMgr, nullptr); }

String ContentMgr::PacksFolder() { return FileMakePath(platform::UserFolder(), "packs"); }

ContentMgr::ContentMgr() = default;
ContentMgr::~ContentMgr() = default;

DataNode ContentMgr::Handle(DataArray* msg, bool warn) {
  static const MessageTable<ContentMgr> kMessages{
      {"start_refresh", &ContentMgr::StartRefresh},
      {"refresh_done", &ContentMgr::RefreshDone},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

void ContentMgr::RegisterCallback(Callback* callback) {
  UnregisterCallback(callback);
  mCallbacks.push_back(callback);
}

void ContentMgr::UnregisterCallback(Callback* callback) {
  std::erase(mCallbacks, callback);
  std::erase_if(mDeliveries, [callback](const Delivery& d) { return d.callback == callback; });
}

template <class Notify>
void ContentMgr::ForEachCallback(Notify notify) {
  for (Callback* callback : std::vector(mCallbacks)) {
    if (std::count(mCallbacks.begin(), mCallbacks.end(), callback)) notify(*callback);
  }
}

void ContentMgr::StartRefresh() {
  mDeliveries.clear();
  mRefreshing = true;
  ForEachCallback([](Callback& callback) { callback.ContentStarted(); });
  ForEachCallback([this](Callback& callback) { Search(callback, FileRoot(), {}); });

  const std::vector<String> packs = SubFolders(PacksFolder());
  ForEachCallback([&](Callback& callback) { callback.ContentMountBegun(packs.size()); });
  for (const String& pack : packs) {
    const String root = FileMakePath(PacksFolder(), pack);
    ForEachCallback([&](Callback& callback) {
      if (!callback.ContentDiscovered(pack)) return;
      Search(callback, root, pack);
      callback.ContentMounted(pack.c_str(), root.c_str());
    });
  }
  ForEachCallback([](Callback& callback) { callback.ContentAllMounted(); });
}

void ContentMgr::Search(Callback& callback, std::string_view root, Symbol pack) {
  const std::string_view name = callback.ContentPattern();
  if (name.empty()) return;
  std::vector<String> files;
  for (const char* folder : {callback.ContentDir(), callback.ContentDirAlt()}) {
    if (folder) FindFiles(FileMakePath(root, folder), name, 0, files);
  }
  const DataOrigin origin = pack.Null() ? DataOrigin::kTrusted : DataOrigin::kOutside;
  for (const String& file : files) {
    auto loader = std::make_unique<DataLoader>(FilePath(FileRoot(), file), kLoadBack, origin);
    mDeliveries.push_back({&callback, std::move(loader), pack});
  }
}

void ContentMgr::RefreshNow() {
  StartRefresh();
  for (Poll(); mRefreshing; Poll()) TheLoadMgr->PollUntilLoaded(mDeliveries.front().loader.get());
}

void ContentMgr::Poll() {
  while (!mDeliveries.empty() && mDeliveries.front().loader->IsLoaded()) {
    const Delivery delivery = std::move(mDeliveries.front());
    mDeliveries.pop_front();
    Deliver(delivery);
  }
  if (mRefreshing && mDeliveries.empty()) {
    mRefreshing = false;
    ForEachCallback([](Callback& callback) { callback.ContentDone(); });
  }
}

void ContentMgr::Deliver(const Delivery& delivery) {
  if (delivery.loader->Data()) {
    const ContentLocT location = delivery.pack.Null() ? kLocationDisc : kLocationPack;
    delivery.callback->ContentLoaded(delivery.loader.get(), location, delivery.pack);
  } else {
    ForEachCallback([&](Callback& callback) { callback.ContentFailed(delivery.pack.Str()); });
  }
}
