#include "engine/rnd/PostProcessor.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/rnd/scene/RndLight.h"
#include "support/rnd/RndTest.h"

using testing::ElementsAre;

namespace {

class Frame : public RndTest {
 protected:
  static std::vector<int> CommandsOfNext(int frames) {
    std::vector<int> commands;
    for (; frames > 0; --frames) {
      TheRnd->BeginDrawing();
      commands.push_back(TheRnd->ProcCommands());
      TheRnd->EndDrawing();
    }
    return commands;
  }
};

class LoggingPass : public PostProcessor {
 public:
  LoggingPass(char name, float priority, String& log)
      : mName(name), mPriority(priority), mLog(log) {
    TheRnd->RegisterPostProcessor(this);
  }
  ~LoggingPass() override { TheRnd->UnregisterPostProcessor(this); }

  void EndWorld() override { mLog += mName; }
  void DoPost() override { mLog += static_cast<char>(std::toupper(mName)); }
  float Priority() const override { return mPriority; }

 private:
  char mName;
  float mPriority;
  String& mLog;
};

TEST_F(Frame, BeginsWithTheDefaultCameraAndItsLight) {
  LoadScene(R"((Cam "other.cam") (Environ "other.env"))");
  Get<RndCam>("other.cam").Select();
  Get<RndEnviron>("other.env").Select(nullptr);
  TheRnd->BeginDrawing();
  EXPECT_EQ(RndCam::Current()->Name(), "[default cam]");
  EXPECT_EQ(Script("{rnd default_cam}").GetObj(), RndCam::Current());
  EXPECT_EQ(RndEnviron::sCurrent->Lights().front()->TransParent(), RndCam::Current());
}

TEST_F(Frame, RunsPostProcessorsOnceByPriorityThenByRegistration) {
  String log;
  const LoggingPass last('d', 10, log), first('a', 1, log), third('c', 1.2f, log),
      second('b', 1, log);
  TheRnd->BeginDrawing();
  TheRnd->EndWorld();
  TheRnd->EndWorld();
  TheRnd->EndDrawing();
  EXPECT_EQ(log, "abcdABCD");

  log.clear();
  CommandsOfNext(1);
  EXPECT_EQ(log, "abcdABCD") << "a frame without a world";
}

TEST_F(Frame, SpreadsTheWorldOverTwoOrThreeFrames) {
  EXPECT_THAT(CommandsOfNext(4), ElementsAre(1, 6, 1, 6));
  TheRnd->SetTriFrameRendering(true);
  EXPECT_THAT(CommandsOfNext(3), ElementsAre(1, 4, 2));
  EXPECT_EQ(Script("{rnd last_proc_cmds}"), 4);

  Script("{rnd proc_lock}");
  EXPECT_THAT(CommandsOfNext(3), ElementsAre(7, 0, 0));
  Script("{rnd proc_lock}");
  EXPECT_THAT(CommandsOfNext(3), ElementsAre(7, 1, 4));
  Script("{rnd hold_picture}");
  EXPECT_THAT(CommandsOfNext(2), ElementsAre(0, 0));
}

TEST_F(Frame, RestartsItsCycleOnlyWhileDrawing) {
  CommandsOfNext(3);
  TheRnd->ResetProcCounter();
  EXPECT_EQ(TheRnd->LastProcCommands(), 7);
  TheRnd->BeginDrawing();
  EXPECT_EQ(TheRnd->ProcCommands(), 6);
  TheRnd->ResetProcCounter();
  TheRnd->EndDrawing();
  EXPECT_THAT(CommandsOfNext(2), ElementsAre(7, 1));
}

TEST_F(Frame, TakesTheClearColourPackedOrInChannels) {
  Script("{rnd set_clear_color_packed 0x7F0000FF}");
  EXPECT_EQ(TheRnd->ClearColor(), (Vtn::Color{1, 0, 0, 1}));
  Script("{rnd set_clear_color 0.5 0.5 1}");
  EXPECT_EQ(Script("{rnd clear_color_packed}"), 0xFF7F7F);
}

TEST_F(Frame, CountsFourDistinctUsersAtMost) {
  for (const int number : {0, 0, 1, 2, 3, 4}) TheRnd->AddUserNumber(number);
  EXPECT_EQ(TheRnd->GetUserNumber(), 4);
  TheRnd->RemoveUserNumber(4);
  TheRnd->RemoveUserNumber(0);
  EXPECT_EQ(TheRnd->GetUserNumber(), 3);
}

class StrokeFont : public RndTest {
 protected:
  StrokeFont() : RndTest({.rnd = FontText()}) {}

  /// Blank glyphs up to a capital A of one stroke.
  static String FontText() {
    String text = "(font ";
    for (int code = 0; code < 'A'; ++code) text += "() ";
    return text + "((0.5 0 0.25 1)))";
  }
};

TEST_F(StrokeFont, SqueezesCapitalsIntoSmallLetters) {
  const DataArrayPtr small = TheRnd->Font()->Array('a' + 1)->Array(0);
  EXPECT_FLOAT_EQ(small->Float(0), 0.5f);
  EXPECT_FLOAT_EQ(small->Float(1), 0.3f);
  EXPECT_FLOAT_EQ(small->Float(3), 1);
  EXPECT_FLOAT_EQ(TheRnd->Font()->Array('A' + 1)->Array(0)->Float(1), 0);
}

}  // namespace
