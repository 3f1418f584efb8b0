#include "engine/synth/sequence/BankTest.h"
#include "engine/synth/sequence/FxSendKinds.h"

namespace {

using FxSendTest = BankTest;

TEST_F(FxSendTest, AChainMustRiseAndAChangeStopsTheSoundsThatFeedIt) {
  LoadBank(R"((FxSendDelay "first" (stage 1)) (FxSendReverb "second" (stage 1))
    (Sfx "wet" (sfxmaps ("a.wav")) (send "first")))");
  FxSend& first = Get<FxSend>("first");
  FxSend& second = Get<FxSend>("second");
  first.SetNextSend(&second);
  EXPECT_EQ(first.NextSend(), nullptr);
  second.SetStage(2);
  first.SetNextSend(&second);
  EXPECT_EQ(first.NextSend(), &second);

  Script("{synth play wet} {synth play b}");
  second.SetStage(1);
  second.SetNextSend(&first);
  EXPECT_EQ(second.Stage(), 2);
  EXPECT_EQ(second.NextSend(), nullptr);
  EXPECT_EQ(HeardAfter(100), "ab");
  second.SetProperty("channels", 0);
  EXPECT_EQ(HeardAfter(100), "b");

  delete &second;
  EXPECT_EQ(first.NextSend(), nullptr);
}

TEST_F(FxSendTest, ACycleInAFileHangsNothing) {
  LoadBank(R"((FxSendEQ "x" (next_send "y") (stage 5)) (FxSendEQ "y" (next_send "x"))
    (FxSendEQ "outside"))");
  Get<FxSend>("x").RebuildChain();
  EXPECT_TRUE(Get<FxSend>("outside").CheckChain(&Get<FxSend>("x"), 0));
}

TEST_F(FxSendTest, EveryRevisionFillsTheRightParameters) {
  struct Case {
    const char* object;
    const char* expected;
  };
  const Case cases[] = {
      {"FxSendWah s (lower_freq 1) (tempo 2) (sync_type half) (auto_wah 1) (frequency 3)",
       "lower_freq 1 upper_freq 5000 tempo 2 sync_type half auto_wah 1 frequency 3 beat_frac 0"},
      {"FxSendDelay s (ping_pong_pct 9) (bypass 1)", "ping_pong_pct 9 sync_type eighth bypass 1"},
      {"FxSendChorus s (with_layout (revision 1) (base FxSend) (vec3 v 1 2 3) (int 4) (int 5))",
       "dry_gain -3 depth 3 offset_pct 5 tempo 120"},
      {"FxSendFlanger s (with_layout (revision 3) (base FxSend) (vec3 v 1 2 3) (int 4) (int 5))",
       "wet_gain -3 rate 2 depth_pct 50 feedback_pct 4 offset_pct 5"},
      {"FxSendCompress s (with_layout (revision 1) (base FxSend) (array 6 float v 1 2 3 4 5 6))",
       "comp_ratio 2 output_level 0 release 5 exp_ratio 1"},
      {"FxSendReverb s (with_layout (revision 1) (int 3) (base Object) (ref) (int 4) (float 100)"
       " (bool 1) (symbol cave hall))",
       "stage 4 dry_gain -96 wet_gain 0 bypass 1 environment hall pre_delay_ms 50"},
  };
  for (const Case& test : cases) {
    SCOPED_TRACE(test.object);
    LoadBank(MakeString("(%s)", test.object));
    const DataArrayPtr expected = Data(test.expected);
    for (int i = 0; i < expected->Size(); i += 2) {
      EXPECT_EQ(Get<FxSend>("s").Property(expected->Sym(i)), expected->Node(i + 1))
          << expected->Str(i);
    }
  }
}

TEST_F(FxSendTest, ACopyTakesParametersOnlyFromItsOwnKind) {
  LoadBank(R"((FxSendWah "wah" (tempo 90) (stage 3)))");
  Get<FxSend>("wah").SetProperty("beat_frac", 0.5f);
  FxSendWah wah;
  FxSendDelay delay;
  wah.Copy(&Get<FxSend>("wah"), Vtn::Object::kCopyMerge);
  delay.Copy(&wah, Vtn::Object::kCopyDeep);
  EXPECT_EQ(wah.Parameters().tempo, 90);
  EXPECT_EQ(wah.Property("beat_frac").Float(), 0);
  EXPECT_EQ(delay.Stage(), 3);
  EXPECT_EQ(delay.Parameters().tempo, 120);
}

}  // namespace
