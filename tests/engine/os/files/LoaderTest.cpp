#include "engine/os/System.h"
#include "engine/os/file/File.h"
#include "engine/os/file/FileCache.h"
#include "engine/os/load/FileLoader.h"
#include "engine/os/load/LoadMgr.h"
#include "support/EngineTest.h"

using Loading = EngineTest;

namespace {

/// Runs `step` at each poll, until that answers true.
class StepLoader : public Loader {
 public:
  StepLoader(LoaderPos pos, std::function<bool()> step)
      : Loader(FilePath("steps"), pos), mStep(std::move(step)) {}
  bool IsLoaded() const override { return mLoaded; }

 private:
  void PollLoading() override { mLoaded = mStep(); }

  std::function<bool()> mStep;
  bool mLoaded = false;
};

String TextOf(const std::vector<uint8_t>& bytes) { return {bytes.begin(), bytes.end()}; }

void Fill(FileCache& cache) {
  cache.EndSet();
  EXPECT_FALSE(cache.DoneCaching());
  SystemPoll();
  EXPECT_TRUE(cache.DoneCaching());
}

}  // namespace

TEST_F(Loading, FollowsTheQueuePositions) {
  String order;
  std::list<StepLoader> loaders;
  const std::pair<char, LoaderPos> kAdded[] = {
      {'f', kLoadStayBack}, {'e', kLoadFrontStayBack}, {'b', kLoadBack}, {'g', kLoadStayBack},
      {'c', kLoadBack},     {'d', kLoadFrontStayBack}, {'a', kLoadFront}};
  for (const auto& added : kAdded) {
    loaders.emplace_back(added.second, [&] { return order += added.first, true; });
  }
  TheLoadMgr->Poll();
  EXPECT_EQ(order, "abcdefg");
}

TEST_F(Loading, TakesOnlyItsPeriodOfAFrame) {
  int polls = 0;
  StepLoader slow(kLoadFront, [&] {
    StepMs(4);
    return ++polls == 100;
  });
  TheLoadMgr->Poll();
  EXPECT_EQ(polls, 3);
  EXPECT_EQ(Script("{set_loader_period 20}"), DataNode(10.0f));
  TheLoadMgr->Poll();
  EXPECT_EQ(polls, 8);
}

TEST_F(Loading, IsNotStalledByALoaderThatWaits) {
  const StepLoader endless(kLoadFront, [] { return false; });
  std::optional<FileLoader> needed;
  StepLoader waiting(kLoadBack, [&] {
    if (!needed) needed.emplace(FilePath("missing"), kLoadStayBack);
    return needed->IsLoaded();
  });
  TheLoadMgr->PollUntilLoaded(&waiting);
  EXPECT_TRUE(needed->Failed());
  TheLoadMgr->Poll();
  EXPECT_FALSE(TheLoadMgr->IsIdle());
}

TEST_F(Loading, SurvivesLoadersThatDieOrWaitForThemselves) {
  struct SelfDeleting : Loader {
    using Loader::Loader;
    bool IsLoaded() const override { return false; }
    void PollLoading() override { delete this; }
  };
  TheLoadMgr->PollUntilLoaded(new SelfDeleting(FilePath("gone"), kLoadBack));
  EXPECT_EQ(TheLoadMgr->GetLoader(FilePath("gone")), nullptr);

  StepLoader circular(kLoadFront, [&] { return TheLoadMgr->PollUntilLoaded(&circular), true; });
  TheLoadMgr->Poll();
  EXPECT_EQ(mWarnings.Take("waits for itself"), 1);
}

TEST_F(Loading, PicksTheLoaderByExtensionAndHandsOverWholeFiles) {
  String big(600'000, 'x');
  big.back() = 'y';
  mDisc.Write("big.bin", big);
  mDisc.Write("gen/logo", "pixels");
  TheLoadMgr->RegisterFactory("png", [](const FilePath& path, LoaderPos pos) {
    return std::unique_ptr<Loader>(new FileLoader(path, "gen/logo", pos));
  });
  const auto plain = TheLoadMgr->AddLoader<FileLoader>(FilePath("big.bin"), kLoadBack);
  const auto picture = TheLoadMgr->AddLoader<FileLoader>(FilePath("logo.PNG"), kLoadBack);
  EXPECT_FALSE(TheLoadMgr->AddLoader(FilePath(""), kLoadBack));
  EXPECT_FALSE(plain->IsLoaded());

  SystemPoll();
  EXPECT_EQ(TheLoadMgr->GetLoader(FilePath("./logo.PNG")), picture.get());
  EXPECT_EQ(TextOf(picture->GetBuffer()), "pixels");
  EXPECT_TRUE(TextOf(plain->GetBuffer()) == big);
  EXPECT_TRUE(plain->GetBuffer().empty());
}

TEST_F(Loading, CachesFilesWithinABudgetByPriority) {
  for (const char* name : {"a", "b", "c"}) mDisc.Write(name, "1234");
  FileCache cache(8);
  cache.StartSet(0);
  cache.Add(FilePath("a"), 1);
  cache.Add(FilePath("b"), 2);
  cache.Add(FilePath("a"), 3);
  cache.Add(FilePath("a"), 0);
  Fill(cache);
  cache.StartSet(0);
  cache.Add(FilePath("c"), 1);
  Fill(cache);
  EXPECT_TRUE(cache.FileCached("a"));
  EXPECT_FALSE(cache.FileCached("b"));
  EXPECT_TRUE(cache.FileCached("c"));
}

TEST_F(Loading, ServesACachedSubstituteForAMissingFile) {
  mDisc.Write("generic", "stand-in");
  FileCache cache(100);
  cache.StartSet(0);
  cache.Add(FilePath("song/scene"), 1);
  Fill(cache);
  EXPECT_FALSE(cache.FileCached("song/scene"));

  cache.StartSet(1);
  cache.Add(FilePath("song/scene"), 1, FilePath("generic"));
  Fill(cache);
  EXPECT_EQ(TextOf(FileReadAll("./song/scene").value()), "stand-in");

  const std::unique_ptr<File> open = NewFile("song/scene");
  cache.Clear();
  EXPECT_FALSE(NewFile("song/scene"));
  char ending[2];
  open->Seek(-2, File::kSeekEnd);
  EXPECT_EQ(std::string_view(ending, open->Read(ending, 2)), "in");
}
