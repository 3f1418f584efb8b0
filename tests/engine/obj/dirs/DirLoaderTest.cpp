#include "DirTest.h"
#include "engine/math/Transform.h"
#include "engine/obj/DirLoader.h"
#include "engine/obj/ObjDirPtr.h"
#include "engine/obj/ObjUtil.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/os/stream/BufStream.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class DirLoaderTest : public DirTest {
 protected:
  static void RunLoaders() {
    while (!TheLoadMgr->IsIdle()) TheLoadMgr->Poll();
  }

  const FilePath mStar = mScenes.Write("hud/star.vesk", R"(
    (Stage star (type plain) (props size 1 glow 1) (position 99) (favourite point))
    (Token point (link star)))");
};

TEST_F(DirLoaderTest, LoadsInTheBackgroundAndResolvesNamesFurtherDown) {
  const FilePath path = mScenes.Write("a.vesk", R"(
    (Stage a (type plain) (favourite last) (viewports () ((pos 1 2 3))) (cur_viewport 1))
    (Token first (link last)) (Token last (value 7)))");
  const auto loader = TheLoadMgr->AddLoader<DirLoader>(path, kLoadBack);
  EXPECT_EQ(loader->GetDir(), nullptr);
  RunLoaders();

  const std::unique_ptr<ObjectDir> dir = loader->GetDir();
  const auto& stage = dynamic_cast<Stage&>(*dir);
  EXPECT_FALSE(stage.IsProxy() || stage.IsLoading());
  EXPECT_EQ(stage.favourite->value, 7);
  EXPECT_EQ(dir->Find<Token>("first")->link.Get(), stage.favourite.Get());
  EXPECT_EQ(stage.CurViewport().v, (Vector3{1, 2, 3}));
  EXPECT_EQ(stage.syncs, 1);
  EXPECT_EQ(stage.Property("synced"), 1);
  EXPECT_EQ(DirLoader::GetDirClass(path), "Stage");
}

TEST_F(DirLoaderTest, EachProxyGetsItsOwnObjectsAndKeepsWhatItsHolderSet) {
  const auto hud = DirLoader::LoadObjects(mScenes.Write("hud/hud.vesk", R"(
    (Stage hud)
    (Stage left (proxy_file star.vesk) (position 1))
    (Stage right (proxy_file "/hud/star.vesk") (type fancy) (props size 2))
    (Token pointer (link right/point)))"));
  Stage* left = hud->Find<Stage>("left");
  Stage* right = hud->Find<Stage>("right");

  EXPECT_EQ(left->Dir(), hud.get());
  EXPECT_EQ(left->position, 1);
  EXPECT_EQ(left->favourite->link.Get(), left);
  EXPECT_FALSE(left->favourite->sawProxyFlag);
  EXPECT_EQ(right->favourite->link.Get(), right);
  EXPECT_EQ(hud->Find<Token>("pointer")->link.Get(), right->favourite.Get());
  EXPECT_EQ(left->Type(), "plain");
  EXPECT_EQ(right->Type(), "fancy");
  EXPECT_EQ(right->Property("size"), 2);
  EXPECT_EQ(right->Property("glow"), 1);
  EXPECT_THAT(dynamic_cast<Stage&>(*hud).changes,
              ElementsAre("+hud", "+left", "+right", "+pointer"));

  const auto clone = CloneObject(left, true);
  EXPECT_THAT(TokenNames(dynamic_cast<Stage*>(clone.get()), true), ElementsAre("point"));
}

TEST_F(DirLoaderTest, SetProxyFileReplacesTheObjectsOfAProxyOnly) {
  const auto root = mScenes.LoadObjects("(Stage proxy) (Token own)");
  Stage* proxy = root->Find<Stage>("proxy");
  proxy->New<Token>("old");
  proxy->SetProperty("proxy_file", "hud/star.vesk");
  EXPECT_THAT(TokenNames(proxy, true), ElementsAre("point"));
  proxy->SetProxyFile({}, true);
  EXPECT_THAT(TokenNames(proxy, true), ElementsAre("point"));
  proxy->SetProxyFile({}, false);
  EXPECT_THAT(TokenNames(proxy, true), IsEmpty());
  root->SetProxyFile(mStar, false);
  EXPECT_THAT(TokenNames(root.get(), true), ElementsAre("own"));
}

TEST_F(DirLoaderTest, SaysWhyASceneDoesNotLoad) {
  mScenes.Write("back.vesk", "(ObjectDir back (subdirs bad.vesk))");
  const std::pair<const char*, const char*> kCases[] = {
      {"(ObjectDir a) (Token t (with_layout (int) (ref) (byte)))", "Token \"t\": only 8 of its 9"},
      {"(ObjectDir a) (Token t (with_layout (int)))", "Token \"t\""},
      {"(ObjectDir a) (Alien t (with_layout))", "unknown class Alien"},
      {"(Token a (with_layout))", "no class of directory"},
      {"(ObjectDir a (subdirs missing.vesk))", "missing.vesk: the file cannot be read"},
      {"(ObjectDir a (subdirs back.vesk))", "contains itself"},
      {"(ObjectDir a) (ObjectDir p (proxy_file bad.vesk))", "contains itself"},
      {"(ObjectDir a) (ObjectDir p (proxy_file hud/star.vesk))", "a Stage, not a ObjectDir"},
      {"(Stage a (type faulty))", "oops"},
  };
  for (const auto& [source, why] : kCases) {
    ObjDirPtr<ObjectDir> dir;
    dir.LoadFile(mScenes.Write("bad.vesk", source));
    EXPECT_EQ(dir.Get(), nullptr) << source;
    EXPECT_THAT(mWarnings.Take(), Contains(HasSubstr(why)));
  }
}

TEST_F(DirLoaderTest, SurvivesAFileCutShortOrChangedAnywhere) {
  String file = mDisc.Read("hud/star.vesk");
  for (size_t i = 0; i < file.size(); ++i) {
    BufStream cut(file.data(), i);
    EXPECT_EQ(DirLoader::LoadObjects(mStar, &cut), nullptr);
    EXPECT_EQ(mWarnings.Take("Couldn't load hud/star.vesk"), 1);

    file[i] ^= 0x7f;
    BufStream changed(file.data(), file.size());
    const bool loaded = DirLoader::LoadObjects(mStar, &changed) != nullptr;
    EXPECT_EQ(mWarnings.Take("Couldn't load hud/star.vesk"), !loaded);
    mWarnings.Take();
    file[i] ^= 0x7f;
  }
}

TEST_F(DirLoaderTest, TellsItsCallbackAndThenDestroysItself) {
  struct : DirLoader::Callback {
    void FinishLoading(DirLoader* loader) override { dir = loader->GetDir(); }
    void FailedLoading(DirLoader*) override { ++failures; }
    std::unique_ptr<ObjectDir> dir;
    int failures = 0;
  } callback;
  new DirLoader(mStar, kLoadFront, &callback);
  new DirLoader(FilePath("missing.vesk"), kLoadFront, &callback);
  RunLoaders();
  EXPECT_EQ(callback.dir->Name(), "star");
  EXPECT_EQ(callback.failures, mWarnings.Take("missing.vesk"));
  EXPECT_EQ(callback.failures, 1);
  EXPECT_EQ(TheLoadMgr->GetLoader(mStar), nullptr);
}

TEST_F(DirLoaderTest, ALoadAbandonedHalfWayLeavesNothing) {
  ObjDirPtr<ObjectDir> dir;
  dir.LoadFile(mScenes.Write("big.vesk", R"((ObjectDir big (subdirs hud/star.vesk))
    {foreach_int $i 0 500 (Stage {sprintf "s%d" $i} (proxy_file hud/star.vesk))})"),
               true);
  TheLoadMgr->Poll();
  ASSERT_FALSE(dir.IsLoaded());
  dir.Reset();
  EXPECT_EQ(TheLoadMgr->GetLoader(mStar), nullptr);
}

TEST_F(DirLoaderTest, ReferencesShareASceneUntilTheLastLetsGo) {
  ObjDirPtr<Stage> first, pending, late, apart;
  first.LoadFile(mStar, true);
  pending.LoadFile(mStar, true);
  EXPECT_FALSE(first.HasDir());
  const ObjPtr<Stage> watch(nullptr, first.Get());
  late.LoadFile(mStar, true);
  apart.LoadFile(mStar, false, false);

  EXPECT_TRUE(late.HasDir());
  EXPECT_EQ(late.Get(), watch.Get());
  EXPECT_EQ(pending.Get(), watch.Get());
  EXPECT_NE(apart.Get(), watch.Get());
  first = nullptr;
  pending.Reset();
  EXPECT_TRUE(watch && DirLoader::Find(mStar));
  late = apart;
  EXPECT_FALSE(watch || DirLoader::Find(mStar));

  delete apart.Get();
  EXPECT_EQ(late.Get(), nullptr);
}

TEST_F(DirLoaderTest, AWaitingReferenceStillGetsASceneThatAnotherHasDropped) {
  ObjDirPtr<Stage> waiting, quick;
  waiting.LoadFile(mStar, true);
  quick.LoadFile(mStar);
  quick.Reset();
  EXPECT_EQ(waiting->Name(), "star");
}

TEST_F(DirLoaderTest, AReferenceRefusesASceneOfAnotherClass) {
  ObjDirPtr<Stage> stage;
  stage.LoadFile(mScenes.Write("plain.vesk", "(ObjectDir plain)"));
  EXPECT_EQ(stage.Get(), nullptr);
  EXPECT_EQ(mWarnings.Take("Couldn't load plain.vesk"), 1);
}

TEST_F(DirLoaderTest, ScenesThatWaitForEachOtherBothFail) {
  ObjDirPtr<ObjectDir> a, b;
  a.LoadFile(mScenes.Write("a.vesk", "(ObjectDir a (subdirs b.vesk))"), true);
  b.LoadFile(mScenes.Write("b.vesk", "(ObjectDir b (subdirs a.vesk))"), true);
  RunLoaders();
  EXPECT_FALSE(a.Get() || b.Get());
  EXPECT_THAT(mWarnings.Take(), Contains(HasSubstr("contains itself")));
}

}  // namespace
