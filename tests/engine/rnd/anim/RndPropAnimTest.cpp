#include "AnimTest.h"
#include "engine/os/stream/MemStream.h"
#include "engine/rnd/anim/RndPropAnim.h"
#include "engine/system/data/DataContext.h"

namespace {

class PropAnimTest : public AnimTest {
 protected:
  PropAnimTest()
      : AnimTest({.objects = R"((EventTrigger (types
            (log (trigger {set $log {sprint $log {$this name}}}))
            (kill (trigger {delete {{$this dir} find "box"}})))))"}) {}

  RndPropAnim& LoadTracks(std::string_view tracks, std::string_view others = "") {
    LoadScene(MakeString(R"(#include common/ease.inc
        (Object "box" (props x -1)) (Trans "joint") (PropAnim "anim" (tracks %s)) %s)",
                         tracks, others));
    return Get<RndPropAnim>("anim");
  }
  DataNode X() { return Object("box").Property("x"); }
  String EventsUpTo(float frame) {
    DataVariable("log") = "";
    Play(frame);
    return DataVariable("log").Str();
  }
};

TEST_F(PropAnimTest, SetsAPropertyByTypeAndInterpolation) {
  const struct {
    const char* track;
    DataNode atFrame5;
  } kCases[] = {
      {R"(float "box" x (keys (0 0) (8 10)))", 4},
      {R"(float "box" x (keys {ease in 0 0 8 10}))", 2},
      {R"(float "box" x step (keys (2 0) (8 10)))", 2},
      {R"(float "box" x spline (keys (0 0) (8 10)))", 4},
      {R"(float "box" x spline (keys (0 0) (8 10) (0 20)))", 4.5f},
      {R"(float "box" x slerp (keys (3 0)))", 0},
      {R"(float "box" x)", 0},
      {R"(float "box" x step)", -1},
      {R"(color "box" x (keys ((1 0 0) 0) ((1 0 1) 10)))", 0x7F00FF},
      {R"(color "box" x (keys ((1.2 0 0) 0)))", 50},
      {R"(color "box" x spline (keys ((1 1 1) 0)))", 0},
      {R"(bool "box" x (keys (FALSE 0) (TRUE 6)))", 0},
      {R"(bool "box" x (keys (FALSE 0) (TRUE 5)))", 1},
      {R"(object "box" x (keys ("joint" 0) ("box" 6)))", "joint"},
      {R"(vec3 "box" x (keys ((1 2 3) 0)))", -1},
  };
  for (const auto& test : kCases) {
    LoadTracks(MakeString("(%s)", test.track));
    Play(5);
    EXPECT_EQ(X(), test.atFrame5) << test.track;
  }
}

TEST_F(PropAnimTest, MovesTurnsAndScalesATransformable) {
  LoadTracks(R"((vec3 "joint" scale (keys ((2 3 4) 0)))
                (quat "joint" rotation spline (keys ((0 0 90) 0)))
                (vec3 "joint" position (keys ((0 0 0) 0) ((0 0 10) 10))))");
  Play(5);
  Play(5);
  EXPECT_THAT(Xfm().v, IsVector(0, 0, 5));
  EXPECT_THAT(Xfm().m.x, IsVector(0, 2, 0));
  EXPECT_THAT(MakeScale(Xfm().m), IsVector(2, 3, 4));
  EXPECT_EQ(Anim().EndFrame(), 10);
}

TEST_F(PropAnimTest, TracksWithoutAValueWriteNothing) {
  LoadTracks(R"((vec3 "joint" scale) (quat "joint" rotation) (float "root" event (keys (1 0))))");
  Play(5);
  EXPECT_EQ(Xfm().m, Vtn::Matrix3());
}

TEST_F(PropAnimTest, FiresEventsOnTheWayForward) {
  LoadTracks(R"((object "root" event (keys ("a" -1) ("a" 0) ("box" 2) ("b" 10) ("c" 20))))",
             R"({foreach $name ("a" "b" "c") (EventTrigger $name (type log))})");
  EXPECT_EQ(EventsUpTo(10), "ab");
  EXPECT_EQ(EventsUpTo(20), "bc");
  EXPECT_EQ(EventsUpTo(20), "");
  EXPECT_EQ(EventsUpTo(5), "");
  EXPECT_EQ(EventsUpTo(12), "b");
}

TEST_F(PropAnimTest, AnEventMayDeleteAnotherTracksTarget) {
  LoadTracks(R"((object "root" event (keys ("t" 1))) (float "box" x (keys (0 99))))",
             R"((EventTrigger "t" (type kill)))");
  Play(2);
  EXPECT_EQ(Anim().EndFrame(), 1);
}

TEST_F(PropAnimTest, AReplacementInheritsThePathsThatItHas) {
  RndPropAnim& anim = LoadTracks(
      R"((float "box" x (keys (7 0))) (float "box" y (keys (8 0)))
         (vec3 "joint" position (keys ((1 2 3) 0))))",
      R"((Trans "heir" (props x 0)))");
  Object("box").ReplaceRefs(&Object("heir"));
  Object("joint").ReplaceRefs(&Object("heir"));
  Play(0);
  EXPECT_EQ(Object("heir").Property("x"), 7);
  EXPECT_THAT(Xfm("heir").v, IsVector(1, 2, 3));
  EXPECT_FALSE(anim.GetKeys(&Object("heir"), Data("y")));
}

TEST_F(PropAnimTest, RecordsClonesAndCopiesKeys) {
  RndPropAnim& anim =
      LoadTracks(R"((float "box" x (keys (5 1))) (float "box" missing (keys (6 1))))");
  PropKeys* track = anim.AddKeys(&Object("box"), Data("x"), PropKeys::kColor);
  ASSERT_TRUE(track->AsFloatKeys());
  anim.SetKey(1.00005f);
  EXPECT_EQ(track->EndFrame(), 1);
  EXPECT_EQ(track->AsFloatKeys()->front().value, -1);
  EXPECT_EQ(anim.GetKeys(&Object("box"), Data("missing"))->AsFloatKeys()->front().value, 6);

  Object("box").SetProperty("x", 3);
  EXPECT_EQ(track->SetKey(3), 1);
  track->CloneKey(0);
  EXPECT_EQ(track->RemoveKey(0), 2);
  RndPropAnim copy;
  copy.Copy(&anim, Vtn::Object::kCopyDeep);
  copy.SetFrame(2, 1);
  EXPECT_EQ(X(), 1);
}

TEST_F(PropAnimTest, ATrackSavesItsKeys) {
  RndPropAnim& anim = LoadTracks(R"((float "box" x (keys (8 10)))
                                    (object "box" y (keys ("joint" 6))))");
  MemStream saved;
  for (const char* path : {"x", "y"}) anim.GetKeys(&Object("box"), Data(path))->Save(saved);

  MemStream expected;
  expected << 1 << 8.0f << 10.0f << 1 << anim.Dir()->Name() << "joint" << 6.0f;
  EXPECT_TRUE(std::ranges::equal(saved.Bytes(), expected.Bytes()));
}

TEST_F(PropAnimTest, ATrackAnswersValuesOfItsOwnTypeAndNeutralOnesOfOthers) {
  RndPropAnim& anim = LoadTracks(R"((float "box" x (keys (8 0) (4 10)))
                                    (object "box" y (keys ("joint" 0))))");
  const PropKeys& numbers = *anim.GetKeys(&Object("box"), Data("x"));
  const PropKeys& objects = *anim.GetKeys(&Object("box"), Data("y"));
  EXPECT_EQ(numbers.FloatAt(5), 6);
  EXPECT_EQ(objects.ObjectAt(5), &Object("joint"));
  EXPECT_EQ(numbers.ObjectAt(5), nullptr);
  EXPECT_EQ(objects.FloatAt(5), 0);
  EXPECT_EQ(objects.ColorAt(5), (Vtn::Color{0, 0, 0, 1}));
}

TEST_F(PropAnimTest, ReadsRevision7) {
  LoadScene(R"((Object "box")
      (PropAnim "anim" (with_layout (revision 7) (base Object) (base Anim) (int 1) (int 2) (int 2)
                                    (ref "box") (data prop x) (list RefKey keys ("anim" 0)))))");
  Play(0);
  EXPECT_EQ(X(), &Object("anim"));
  EXPECT_EQ(Get<RndPropAnim>("anim").GetKeys(&Object("box"), Data("x"))->GetInterpolation(),
            PropKeys::kStep);
}

TEST_F(PropAnimTest, RefusesUnknownTypesAndPathsThatRunScript) {
  for (const char* track : {R"(6 "root" x)", R"(float "root" (x {quote {exit}}))"}) {
    EXPECT_FALSE(mScenes.LoadObjects(MakeString(R"((PropAnim "anim" (tracks (%s))))", track)));
    ExpectWarning("anim");
  }
}

}  // namespace
