#include "SceneTest.h"
#include "engine/obj/TaskMgr.h"
#include "engine/rnd/scene/AnimTask.h"

namespace {

class AnimTaskTest : public SceneTest {
 protected:
  AnimTaskTest() {
    LoadScene(R"((Probe "anim"))");
    Anim().end = 30;
  }

  Probe& Anim() { return Get<Probe>("anim"); }
  AnimTask* Animate(std::string_view keywords) {
    const DataThisScope scope(&Scene());
    return Anim()
        .RndAnimatable::Handle(Data("anim animate " + String(keywords)), true)
        .Obj<AnimTask>();
  }
  void Pass(float seconds) {
    mSeconds += seconds;
    TheTaskMgr->SetSecondsAndBeat(mSeconds, 0, false);
    TheTaskMgr->Poll();
  }

  float mSeconds = 0;
};

TEST_F(AnimTaskTest, KeywordsChooseTheFrames) {
  const struct {
    const char* keywords;
    float frameAfterHalfASecond;
    bool stillPlaying;
  } kCases[] = {
      {"", 15, true},
      {"(range 10 0)", 0, false},
      {"(range 20 0)", 5, true},
      {"(loop 0 12)", 3, true},
      {"(loop 12 0)", 9, true},
      {"(range 5 10) (dest 40)", 17, true},
      {"(period 2)", 7.5f, true},
      {"(period 0)", 15, true},
      {"(delay 0.25)", 7.5f, true},
      {"(units 2)", 0, true},
  };
  for (const auto& [keywords, frame, stillPlaying] : kCases) {
    Anim().SetFrame(2, 1);
    Animate(keywords);
    Pass(0.5f);
    EXPECT_FLOAT_EQ(Anim().Frame(), frame) << keywords;
    EXPECT_EQ(Anim().IsAnimating(), stillPlaying) << keywords;
    Anim().StopAnimation();
  }
}

TEST_F(AnimTaskTest, ABlendKeepsTheOlderTaskUntilItIsOver) {
  const ObjPtr<AnimTask> older(nullptr, Animate("(range 0 3)"));
  Animate("(blend 0.5)");
  Pass(0.25f);
  EXPECT_EQ(Anim().weight, 0.5f);
  EXPECT_TRUE(older);
  Pass(0.25f);
  EXPECT_EQ(Anim().weight, 1);
  EXPECT_FALSE(older);
}

TEST_F(AnimTaskTest, TheLastOfSeveralToBeStartedIsTheOneThatPlays) {
  for (const char* range : {"(range 0 30)", "(range 40 100)", "(range 5 6)"}) Animate(range);
  Pass(0.1f);
  Pass(0.1f);
  EXPECT_EQ(Anim().Frame(), 6);
  EXPECT_FALSE(Anim().IsAnimating());
}

TEST_F(AnimTaskTest, ABlendFromNothingCoversItsShareOfWhatIsLeft) {
  Anim().Animate(1, false, 0);
  Pass(0.5f);
  Pass(0.25f);
  EXPECT_EQ(Anim().weight, 0.5f);
}

TEST_F(AnimTaskTest, AWaitingTaskStartsWhenTheOlderHasPlayedOut) {
  Animate("");
  Animate("(range 100 130) (wait TRUE) (name \"second\")");
  Pass(0.5f);
  EXPECT_EQ(Anim().Frame(), 15);
  Pass(1);
  EXPECT_EQ(Anim().Frame(), 115);
  EXPECT_TRUE(Scene().FindObject("second"));
}

TEST_F(AnimTaskTest, EndsWithItsAnimatableOrWhenAFrameStopsIt) {
  ObjPtr<AnimTask> task(nullptr, Animate(""));
  Anim().onFrame = [&] { Anim().StopAnimation(); };
  Pass(0.1f);
  EXPECT_FALSE(task);

  const ObjPtr<AnimTask> older(nullptr, Animate(""));
  task = Animate("(blend 1)");
  delete &Anim();
  EXPECT_FALSE(older || task);
}

TEST_F(AnimTaskTest, TheTutorialClockPlaysThirtyFramesInASecond) {
  Anim().Animate(0, 60, kTaskTutorialSeconds, 0, 0);
  TheTaskMgr->SetTutorialSeconds(1, false);
  TheTaskMgr->Poll();
  EXPECT_EQ(Anim().Frame(), 30);
}

TEST_F(AnimTaskTest, TheRateConvertsFramesAndMustBeKnown) {
  EXPECT_EQ(Run("{root set rate 1} {set $n 960} {root convert_frames $n}"), DataNode(0));
  EXPECT_EQ(Run("$n"), DataNode(2));
  EXPECT_EQ(Run("{root set rate 5} {set $n 960} {root convert_frames $n}"), DataNode(1));
  EXPECT_EQ(Run("$n"), DataNode(32));
  EXPECT_EQ(mWarnings.Take("unknown rate"), 1);
}

}  // namespace
