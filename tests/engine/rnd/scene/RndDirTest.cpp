#include "SceneTest.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndGroup.h"

using testing::ElementsAre;

namespace {

class RndDirTest : public SceneTest {
 protected:
  RndDirTest()
      : SceneTest({.objects = R"((Set (types (drawn (editor (draw_order float)))))
 (EventTrigger (supported_events (hit miss))))"}) {}
};
using GroupTest = RndDirTest;
using SetTest = RndDirTest;

TEST_F(RndDirTest, DrawsWhatIsShowingAndInViewByOrderThenName) {
  LoadScene(R"((Cam "cam") (Probe "a" (draw_order 1)) (Probe "c" (sphere 0 10 0 1)) (Probe "b")
               (Probe "hidden" (showing FALSE)) (Probe "behind" (sphere 0 -10 0 1)))");
  Get<RndCam>("cam").Select();
  EXPECT_THAT(Drawn(), ElementsAre("b", "c", "a"));
  Run("{root show_objects (a b cam) FALSE}");
  EXPECT_THAT(Drawn(), ElementsAre("c"));
}

TEST_F(RndDirTest, AHiddenSceneIsEnteredButNeitherPolledNorAnimated) {
  LoadScene(R"((Probe "a"))").SetShowing(false);
  Run("{root enter} {root poll} {root set_frame 4}");
  EXPECT_THAT(TakeLog(), ElementsAre("enter a"));
  EXPECT_EQ(Get<Probe>("a").Frame(), 0);
  Get<Probe>("a").end = 9;
  EXPECT_EQ(Run("{root set_showing TRUE} {root set_frame 4} {root end_frame}"), DataNode(9));
  EXPECT_EQ(Get<Probe>("a").Frame(), 4);
}

TEST_F(RndDirTest, APollMayDeleteOthersWithoutAnyBeingSkipped) {
  LoadScene(R"((Probe "a") (Probe "b") (Probe "c") (Probe "d"))");
  Get<Probe>("b").onFrame = [&] {
    delete &Get<Probe>("a");
    delete &Get<Probe>("d");
  };
  Scene().Poll();
  EXPECT_THAT(TakeLog(), ElementsAre("a", "b", "c"));
}

TEST_F(RndDirTest, PollsCanBeEditedAndAddedFromOutside) {
  Probe outsider;
  LoadScene(R"((Probe "a") (Probe "b") (Cam "cam"))");
  Scene().AddCustomPoll(&outsider);
  Scene().AddCustomPoll(&outsider);
  EXPECT_EQ(Run("{root set (polls 0) cam} {root insert (polls 2) a} {root size (polls)}"),
            DataNode(3));
  Scene().Poll();
  EXPECT_THAT(TakeLog(), ElementsAre("b", "a", ""));
}

TEST_F(RndDirTest, TakesOverTheObjectsOfASubdirectoryWhileTheyLive) {
  mScenes.Write("shared.vesk", R"((RndDir "shared") (Probe "a") (Probe "b"))");
  const auto scene = mScenes.Load<RndDir>(R"((RndDir "top" (subdirs "shared.vesk")))");
  delete scene->FindObject("a");
  scene->Draw();
  EXPECT_THAT(TakeLog(), ElementsAre("b"));
}

TEST_F(RndDirTest, ANestedSceneKeepsWhatItsHolderSetAndIsHitAsAWhole) {
  mScenes.Write("part.vesk", R"((RndDir "part" (showing FALSE) (local (pos 9 9 9)))
                                (Probe "inner" (sphere 0 5 0 1)))");
  LoadScene(R"((Environ "env") (Probe "z")
               (RndDir "nested" (proxy_file "part.vesk") (local (pos 1 0 0)) (environ "env")))");
  RndDir& nested = Get<RndDir>("nested");
  TheRnd->DefaultEnv()->Select(nullptr);
  TheRnd->DefaultCam()->SetLocalXfm({});
  TheRnd->DefaultCam()->Select();
  EXPECT_THAT(Drawn(), ElementsAre("inner in env", "z"));
  EXPECT_THAT(nested.WorldXfm().v, Near(Vector3{1, 0, 0}));
  float distance = 0;
  Plane plane;
  EXPECT_EQ(nested.Collide({{}, {0, 10, 0}}, distance, plane), &nested);
  EXPECT_EQ(distance, 0.5f);
}

TEST_F(RndDirTest, BoundsAndCollidesItsObjectsAsOne) {
  LoadScene(
      R"((Probe "a" (sphere 0 8 0 1)) (Probe "b" (sphere 0 2 0 1)) (Probe "c" (sphere 0 5 0 1)))");
  const Segment ray{{}, {0, 10, 0}};
  float distance = 0;
  Plane plane;
  EXPECT_EQ(Scene().Collide(ray, distance, plane), &Get<Probe>("b"));
  EXPECT_FLOAT_EQ(distance, 0.2f);
  std::vector<RndDrawable::Collision> hits;
  Scene().CollideList(ray, hits);
  EXPECT_EQ(hits.size(), 3u);

  EXPECT_EQ(Scene().CollidePlane({0, 1, 0, -1}), RndDrawable::kInFrontOfPlane);
  EXPECT_EQ(Scene().CollidePlane({0, 1, 0, -3.5f}), RndDrawable::kAcrossPlane);
  EXPECT_EQ(Scene().CollidePlane({0, 1, 0, -9.5f}), RndDrawable::kBehindPlane);

  Scene().SetLocalPos({0, 1, 0});
  Scene().UpdateSphere();
  EXPECT_THAT(Scene().GetSphere().center, Near(Vector3{0, 4, 0}));
  EXPECT_FLOAT_EQ(Scene().GetSphere().radius, 4);
}

TEST_F(RndDirTest, ListsTheEventsOfItsTriggersOnce) {
  LoadScene(R"((EventTrigger "a") (EventTrigger "b"))");
  const DataArrayPtr events = Run("{root supported_events}").Array();
  EXPECT_THAT(events->Nodes(), ElementsAre(Symbol(), Symbol("hit"), Symbol("miss")));
}

TEST_F(RndDirTest, ReadsOldRecords) {
  const std::pair<int, const char*> kCases[] = {
      {0, ""},
      {2, "(base Trans) (ref)"},
      {4, "(base Trans) (ref) (symbol) (symbol) (symbol)"},
      {9, "(base Trans) (ref)"},
  };
  for (const auto& [rev, tail] : kCases) {
    EXPECT_TRUE(mScenes.Load<RndDir>(MakeString(
        R"((RndDir "old" (with_layout (revision %d) (base ObjectDir) (base Anim) (base Draw) %s)))",
        rev, tail)))
        << rev;
  }
}

TEST_F(RndDirTest, ADeferredDrawMovesAnObjectOfAnotherScene) {
  mScenes.Write("part.vesk", R"((RndDir "part") (Probe "glow") (Probe "body"))");
  LoadScene(R"((Environ "env") (RndDir "a" (proxy_file "part.vesk") (environ "env")) (Probe "b")
               (DeferDraw "c" (draw_name "glow") (objects "" "a" "root")))");
  TheRnd->DefaultEnv()->Select(nullptr);
  EXPECT_THAT(Drawn(), ElementsAre("body in env", "b", "glow in env"));
  Run("{a set_showing FALSE}");
  EXPECT_THAT(Drawn(), ElementsAre("b"));
  delete Scene().FindObject("c");
  EXPECT_TRUE(Get<Probe>("a/glow").Showing());
}

TEST_F(GroupTest, DrawsItsMembersInItsOwnOrderAndEnvironment) {
  LoadScene(R"((Environ "env") (Probe "a") (Probe "b") (Probe "z")
               (Group "g" (objects "b" "" "env" "a") (environ "env")))");
  TheRnd->DefaultEnv()->Select(nullptr);
  EXPECT_THAT(Drawn(), ElementsAre("b in env", "a in env", "z"));
  EXPECT_THAT(Names(Run("{g add_object g} {g add_object a} {g sort_draws} {g get_draws}")),
              ElementsAre("", "a", "b"));
  EXPECT_EQ(GroupOwner(&Get<Probe>("a")), &Get<RndGroup>("g"));
  EXPECT_EQ(GroupOwner(&Get<Probe>("z")), nullptr);
  EXPECT_TRUE(AnimContains(&Scene(), &Get<Probe>("a")));
}

TEST_F(GroupTest, FollowsTheReplacementAndDeathOfAMember) {
  LoadScene(R"((Probe "a") (Probe "b") (Probe "new" (showing FALSE))
               (Group "g" (objects "a" "b") (draw_only "a")))");
  EXPECT_THAT(Drawn(), ElementsAre("a"));
  Get<Probe>("a").ReplaceRefs(&Get<Probe>("new"));
  EXPECT_THAT(Names(Run("{g get_draws}")), ElementsAre("", "new", "b"));
  EXPECT_EQ(Get<RndGroup>("g").DrawOnly(), &Get<Probe>("new"));
  delete &Get<Probe>("new");
  EXPECT_THAT(Drawn(), ElementsAre("b"));
}

TEST_F(GroupTest, DrawsItsLowDetailWhenSmallOnScreen) {
  LoadScene(R"((Cam "cam" (y_fov 1.5707963)) (Probe "full") (Probe "low")
               (Group "g" (objects "full") (lod "low") (lod_screen_size 0.1) (sphere 0 0 0 1)))");
  Get<RndCam>("cam").Select();
  Run("{g set_local_pos 0 9 0}");
  EXPECT_THAT(Drawn(), ElementsAre("full"));
  Run("{g set_local_pos 0 11 0}");
  EXPECT_THAT(Drawn(), ElementsAre("low"));
}

TEST_F(GroupTest, OnlyADeepCopyTakesTheMembers) {
  LoadScene(R"((Probe "a") (Group "g" (objects "a")) (Group "copy"))");
  EXPECT_THAT(Names(Run("{copy copy g 1} {copy get_draws}")), ElementsAre(""));
  EXPECT_THAT(Names(Run("{copy copy g 0} {copy get_draws}")), ElementsAre("", "a"));
}

TEST_F(SetTest, PassesOnPropertiesAndMessagesToTheMembersItsTypeAllows) {
  LoadScene(R"((Group "a") (Group "b") (Light "lamp") (Set "s" (objects "a" "" "b" "lamp")))");
  EXPECT_EQ(Run("{s set_showing FALSE} {s set_type drawn} {s size (objects)}"), DataNode(2));
  Run("{s set draw_order 3}");
  EXPECT_FALSE(Get<RndGroup>("b").Showing());
  EXPECT_EQ(Get<RndGroup>("b").DrawOrder(), 3);
  EXPECT_THAT(Names(Run("{s allowed_objects}")), ElementsAre("a", "b", "root"));
}

}  // namespace
