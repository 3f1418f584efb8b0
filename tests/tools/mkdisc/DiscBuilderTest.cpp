#include "engine/obj/DirLoader.h"
#include "mkdisc/DiscBuilder.h"
#include "platform/machine/Storage.h"
#include "support/EngineTest.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

/// Writes the file that its source names in capitals.
void Shout(mkdisc::Job& job) {
  const String input = job.ReadData(job.Source())->Find<String>("input");
  job.Write(job.WithExtension(".dta"), ToUpper(job.Read(job.Beside(input)).value_or("")));
}

void WriteChart(mkdisc::Job& job) { job.Write(job.WithExtension(".mid"), "abc"); }

class DiscBuilderTest : public EngineTest {
 protected:
  DiscBuilderTest() {
    mWork.Write("program", "1");
    mWork.Write("code/shout/Shout.cpp", "1");
    Put("layouts/a.layout", "(class ObjectDir (byte size))");
    Put("config/a.dta", "(a 1) ; kept");
    Put("ui/a.scene", "#include sizes.inc\n(ObjectDir a (size SIZE))");
    Put("ui/sizes.inc", "#define SIZE (1)");
    Put("ui/b.shout", "(input words.txt)");
    Put("ui/words.txt", "hello");
    EXPECT_EQ(Converted(), 3);
  }

  void Put(const String& path, std::string_view text) { mWork.Write(mData + "/" + path, text); }
  String OnDisc(const String& path) { return mWork.Read("disc/" + path); }
  mkdisc::BuildReport Build(std::string_view disc = "disc") {
    return BuildDisc(
        {mWork.PathOf(mData), mWork.PathOf(disc), mWork.PathOf("code"), mWork.PathOf("program"), 3},
        mkdisc::Toolset{.converters = {{".shout", &Shout, "shout"}, {".chart", &WriteChart}}});
  }
  int Converted() {
    const mkdisc::BuildReport report = Build();
    EXPECT_THAT(report.errors, IsEmpty());
    return report.converted;
  }

  TempFolder mWork;
  String mData = "data";
};

TEST_F(DiscBuilderTest, CopiesScriptsCompilesScenesAndRunsConverters) {
  EXPECT_EQ(OnDisc("config/a.dta"), "(a 1) ; kept");
  EXPECT_EQ(OnDisc("ui/b.dta"), "HELLO");
  EXPECT_EQ(DirLoader::GetDirClass(FilePath(mWork.PathOf("disc/ui/a.vesk"))), "ObjectDir");
  EXPECT_THAT(platform::ListFolder(mWork.PathOf("disc/ui")), ElementsAre("a.vesk", "b.dta"));
}

TEST_F(DiscBuilderTest, OneSourceCanHoldSeveralScenes) {
  Put("band/all.scenes", "{foreach $path (\"a\" \"hats/b\") (scene $path (ObjectDir root))}");
  EXPECT_EQ(Converted(), 1);
  EXPECT_EQ(DirLoader::GetDirClass(FilePath(mWork.PathOf("disc/band/hats/b.vesk"))), "ObjectDir");
  EXPECT_EQ(OnDisc("band/a.vesk"), OnDisc("band/hats/b.vesk"));

  Put("band/all.scenes", "(scene a (ObjectDir root)) (scene a (ObjectDir root))");
  EXPECT_THAT(Build().errors, ElementsAre(HasSubstr("is there twice")));
}

TEST_F(DiscBuilderTest, ConvertsAgainOnlyWhatAChangeReaches) {
  const struct {
    const char* path;
    const char* text;
    int converted;
  } kChanges[] = {
      {"data/unrelated.txt", "", 0},
      {"data/ui/sizes.inc", "#define SIZE (20)", 1},
      {"data/layouts/b.layout", "(enum Unused a)", 1},
      {"data/ui/words.txt", "goodbye", 1},
      {"code/shout/Shout.cpp", "22", 1},
      {"program", "22", 2},
      {"disc.manifest", "damaged", 3},
  };
  for (const auto& [path, text, converted] : kChanges) {
    mWork.Write(path, text);
    EXPECT_EQ(Converted(), converted) << path;
  }
  EXPECT_EQ(OnDisc("ui/a.vesk").back(), 20);
  ASSERT_TRUE(platform::Remove(mWork.PathOf("disc/ui/b.dta")));
  EXPECT_EQ(Converted(), 1);
}

TEST_F(DiscBuilderTest, ADiscThatWasCopiedFollowsItsNewSources) {
  mData = "copy";
  Put("layouts/a.layout", "(class ObjectDir (byte size))");
  Put("config/a.dta", "(a 2)");
  EXPECT_EQ(Converted(), 1);
  EXPECT_EQ(OnDisc("config/a.dta"), "(a 2)");
}

TEST_F(DiscBuilderTest, WhatItMakesAmongItsSourcesIsNoSource) {
  EXPECT_EQ(Build("data/out").converted, 3);
  EXPECT_EQ(Build("data/out").converted, 0);
  EXPECT_THAT(Build("data").errors, ElementsAre(HasSubstr("needs another folder")));
}

TEST_F(DiscBuilderTest, ListsTheChecksumsOfCharts) {
  Put("songs/a.chart", "");
  EXPECT_EQ(Converted(), 1);
  EXPECT_EQ(OnDisc("checksums.sha1"), "a9993e364706816aba3e25717850c26c9cd0d89d  songs/a.mid\n");
}

TEST_F(DiscBuilderTest, RemovesWhatNoSourceMakesAnyMore) {
  ASSERT_TRUE(platform::Remove(mWork.PathOf("data/ui/b.shout")));
  EXPECT_EQ(Converted(), 0);
  EXPECT_THAT(platform::ListFolder(mWork.PathOf("disc/ui")), ElementsAre("a.vesk"));
}

TEST_F(DiscBuilderTest, ReportsEveryFailureOnEveryBuildAndLeavesNoStaleResult) {
  Put("ui/a.scene", "(ObjectDir a\n(colour red))");
  Put("ui/c.shout", "(input missing.txt)");
  Put("ui/b.dta", "");
  for (int build = 0; build < 2; ++build) {
    EXPECT_THAT(Build().errors, ElementsAre(HasSubstr("a.scene:2"), HasSubstr("ui/missing.txt"),
                                            HasSubstr("both make ui/b.dta")));
  }
  EXPECT_EQ(OnDisc("ui/a.vesk"), "");
}

}  // namespace
