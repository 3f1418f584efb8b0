#include "DirTest.h"
#include "engine/obj/MergeDirs.h"
#include "engine/system/data/DataContext.h"

namespace {

using testing::ElementsAre;
using ObjectDirTest = DirTest;

TEST_F(ObjectDirTest, FindsOwnObjectsThenSubdirectoriesThenParents) {
  mScenes.Write("sub.vesk", "(ObjectDir sub) (Token both (value 1)) (Token below)");
  const auto dir = mScenes.Load("(ObjectDir top (subdirs sub.vesk)) (Token both (value 2))");
  ObjectDir* inner = dir->New<ObjectDir>("inner");
  const Token* hidden = inner->New<Token>("hidden");
  const Token* global = ObjectDir::sMainDir->New<Token>("global");

  EXPECT_EQ(dir->Find<Token>("both")->value, 2);
  EXPECT_EQ(dir->FindObject("hidden"), nullptr);
  EXPECT_EQ(dir->FindObject("inner/hidden"), hidden);
  EXPECT_EQ(inner->FindObject("below"), nullptr);
  EXPECT_EQ(inner->FindObject("below", true), dir->Find<Token>("below"));
  EXPECT_EQ(inner->FindObject("global", true), global);

  EXPECT_EQ(dir->Find<Stage>("both", false), nullptr);
  EXPECT_EQ(dir->Find<Stage>("both"), nullptr);
  EXPECT_EQ(mWarnings.Take("Couldn't find both in test.vesk"), 1);
}

TEST_F(ObjectDirTest, WalksByNameAndVisitsASharedSubdirectoryOnce) {
  mScenes.Write("deep.vesk", "(ObjectDir deep) (Token a_deep)");
  mScenes.Write("one.vesk", "(ObjectDir one (subdirs deep.vesk)) (Token one_b)");
  mScenes.Write("two.vesk", "(ObjectDir two (subdirs deep.vesk)) (Token a_two)");
  const auto dir =
      mScenes.Load("(ObjectDir top (subdirs one.vesk two.vesk)) (Token z) (Object y) (Token x)");
  EXPECT_THAT(TokenNames(dir.get(), false), ElementsAre("x", "z"));
  EXPECT_THAT(TokenNames(dir.get(), true), ElementsAre("x", "z", "one_b", "a_deep", "a_two"));
}

TEST_F(ObjectDirTest, AWalkSurvivesChangesOnTheWay) {
  const auto dir = mScenes.LoadObjects("(Token a) (Token b) (Token c)");
  std::vector<String> seen;
  for (Token* token : ObjDirItr<Token>(dir.get(), true)) {
    seen.push_back(token->Name());
    if (token->Name() == "a") delete dir->FindObject("b");
    if (token->Name() == "c") dir->New<Token>("d");
    delete token;
  }
  EXPECT_THAT(seen, ElementsAre("a", "c", "d"));
}

TEST_F(ObjectDirTest, HearsOfItsObjectsAndDeletesThemEvenWhenTheirNameIsTaken) {
  auto stage = std::make_unique<Stage>();
  delete stage->New<Token>("a");
  EXPECT_THAT(stage->changes, ElementsAre("+a", "-a"));

  const ObjPtr<Token> first(nullptr, stage->New<Token>("b"));
  const Token* second = stage->New<Token>("b");
  EXPECT_EQ(mWarnings.Take("already exists"), 1);
  EXPECT_EQ(stage->FindObject("b"), second);
  stage.reset();
  EXPECT_EQ(first.Get(), nullptr);
}

TEST_F(ObjectDirTest, AnswersScripts) {
  mScenes.Write("sub.vesk", "(ObjectDir sub) (Token c)");
  const auto dir = mScenes.Load("(Stage top (subdirs sub.vesk)) (Token a) (Object b)");
  DataVariable("dir") = dir.get();
  EXPECT_EQ(Script("{$dir find c}").GetObj(), dir->FindObject("c"));
  EXPECT_EQ(Script("{$dir exists d}"), 0);
  EXPECT_EQ(Script("{$dir iterate Token $t {set $all {sprint $all {$t name}}}} $all"), "0ac");
  EXPECT_EQ(Script("{$dir iterate_self Token $t {set $last {$t name}}} $last"), "a");
}

TEST_F(ObjectDirTest, RefusesACycleOfSubdirectories) {
  ObjectDir top;
  auto* sub = new ObjectDir;
  top.AppendSubDir(sub);
  sub->AppendSubDir(&top);
  EXPECT_EQ(mWarnings.Take("subdirectory of itself"), 1);
  EXPECT_TRUE(sub->IsSubDir());
  EXPECT_FALSE(top.IsSubDir());
}

/// Takes the action from the value of the incoming token.
class FilterByValue : public MergeFilter {
  Action Filter(Vtn::Object* from, Vtn::Object*) override {
    const auto* token = dynamic_cast<Token*>(from);
    return token ? Action{token->value} : kKeep;
  }
};

TEST_F(ObjectDirTest, MergesCopiesMovesAndKeepsAsTheFilterSays) {
  mScenes.Write("sub.vesk", "(ObjectDir sub) (Token from_sub)");
  auto from = mScenes.Load(R"(
    (ObjectDir outfit (subdirs sub.vesk) (props worn TRUE))
    (Token merged (value 0)) (Token replaced (value 1)) (Token kept (value 2))
    (Token moved (link kept)) (Token rooted (link outfit)) (Token left (value 2)))");
  const auto to = mScenes.Load(
      "(ObjectDir body (props height 2)) (Token merged) (Token replaced) (Token kept)");
  FilterByValue filter;
  ReserveToFit(from.get(), to.get(), 0);
  MergeDirs(from.get(), to.get(), filter, true);
  from.reset();

  EXPECT_THAT(TokenNames(to.get(), true),
              ElementsAre("from_sub", "kept", "merged", "moved", "replaced", "rooted"));
  EXPECT_EQ(to->Find<Token>("merged")->copiedAs, Vtn::Object::kCopyMerge);
  EXPECT_EQ(to->Find<Token>("replaced")->copiedAs, Vtn::Object::kCopyDeep);
  EXPECT_EQ(to->Find<Token>("kept")->copiedAs, std::nullopt);
  EXPECT_EQ(to->Find<Token>("moved")->link.Get(), to->FindObject("kept"));
  EXPECT_EQ(to->Find<Token>("rooted")->link.Get(), to.get());
  EXPECT_EQ(to->Property("worn"), 1);
  EXPECT_EQ(to->Property("height"), 2);
}

}  // namespace
