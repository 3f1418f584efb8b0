// Loading the outfits that show, one after another.

#include <algorithm>

#include "engine/char/outfit/OutfitLoader.h"
#include "engine/obj/Message.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/load/LoadMgr.h"

namespace {

constexpr char kNoneFile[] = "none.vesk";

}  // namespace

/// Takes the empty outfit's turn in the load queue, and reads nothing.
class OutfitLoader::NoneLoader : public Loader {
 public:
  NoneLoader(const FilePath& path, LoaderPos pos, OutfitLoader& owner)
      : Loader(path, pos), mOwner(owner) {}

  bool IsLoaded() const override { return false; }

 protected:
  void PollLoading() override {
    const std::unique_ptr<NoneLoader> self(this);
    mOwner.NoneFinishedLoading();
  }

 private:
  OutfitLoader& mOwner;
};

FilePath OutfitLoader::CreatePath(const Category& category, Symbol outfit) {
  if (outfit != kNoneName) {
    const DataNode answer = HandleType(Message("create_path", outfit, category.Name()));
    if (!answer.IsUnhandled()) outfit = answer.ForceSym();
  }
  if (outfit == kNoneName) return {};
  const String& folder = category.mPath.empty() ? mDirectory.Str() : category.mPath;
  return {FileMakePath(FileRoot(), folder), MakeString("%s/%s.vesk", category.Name(), outfit)};
}

void OutfitLoader::StartLoadInternal(bool async, bool noSync) {
  HandleType(Message("change_outfit", async, noSync));
  for (int i = 0; i < std::ssize(mCategories); ++i) {
    if (mCategories[i].mDirty) MergeVeskFile(i);
  }
  if (mPending.empty() || mActiveLoader) return;
  mAsync = async;
  mNoSync = noSync;
  LaunchNextLoader();
  if (!async) WaitUntilLoaded();
}

void OutfitLoader::WaitUntilLoaded() {
  while (mActiveLoader) {
    const FilePath awaited = mPending.front().file;
    const int category = mPending.front().category;
    TheLoadMgr->PollUntilLoaded(mActiveLoader);
    // A request that is still there waits for this very call, or is made anew each time it ends.
    if (mActiveLoader && mPending.front().category == category &&
        mPending.front().file == awaited) {
      return;
    }
  }
}

/// Takes the place of the request that the category may already have.
void OutfitLoader::MergeVeskFile(int index) {
  Category& category = mCategories[index];
  category.mDirty = false;
  const auto earlier = std::ranges::find(mPending, index, &LoaderDesc::category);
  if (earlier != mPending.end()) {
    if (earlier == mPending.begin()) CancelLoader();
    mPending.erase(earlier);
  }
  FilePath file = CreatePath(category, category.OutfitName(category.mShown));
  if (file.Empty()) file.Set(FileSystemRoot(), MakeString("char/%s", kNoneFile));
  mPending.push_back({std::move(file), index, category.mShown});
}

void OutfitLoader::LaunchNextLoader() {
  const DirLoader* body = Dir() ? Dir()->ActiveLoader() : nullptr;
  const LoaderPos pos = body && body->Pos() == kLoadStayBack ? kLoadFrontStayBack : kLoadFront;
  const FilePath& file = mPending.front().file;
  if (file.Str().find(kNoneFile) != String::npos) {
    mActiveLoader = new NoneLoader(file, pos, *this);
  } else {
    mActiveLoader = new DirLoader(file, pos, this);
  }
}

void OutfitLoader::CancelLoader() { delete std::exchange(mActiveLoader, nullptr); }

void OutfitLoader::DropRequests() {
  CancelLoader();
  mPending.clear();
}

void OutfitLoader::Clear() {
  for (Category& category : mCategories) category.Clear(true);
  DropRequests();
}

OutfitLoader::LoaderDesc OutfitLoader::EndRequest() {
  mActiveLoader = nullptr;
  LoaderDesc request = std::move(mPending.front());
  mPending.pop_front();
  return request;
}

void OutfitLoader::FinishLoading(DirLoader* loader) {
  const LoaderDesc request = EndRequest();
  Category& category = mCategories[request.category];
  const Symbol name = category.Name();
  category.Clear(false);
  if (const std::unique_ptr<ObjectDir> outfit = loader->GetDir(); Dir() && !sDisableAll) {
    Merge(*outfit, category);
    category.mCurrent = request.outfit;
  }
  CheckDone();
  ApplyColors(name);
}

void OutfitLoader::NoneFinishedLoading() {
  const LoaderDesc request = EndRequest();
  Category& category = mCategories[request.category];
  category.Clear(false);
  if (!sDisableAll) category.mCurrent = request.outfit;
  CheckDone();
}

void OutfitLoader::FailedLoading(DirLoader*) {
  EndRequest();
  CheckDone();
}

void OutfitLoader::CheckDone() {
  if (mActiveLoader) return;
  // Frames are drawn between the loads of an asynchronous batch, so each takes effect at once.
  if (Dir() && !mNoSync && (mPending.empty() || mAsync)) Dir()->SyncObjects();
  // The directory's scripts may just have started another batch.
  if (!mPending.empty() && !mActiveLoader) LaunchNextLoader();
}
