#include <numeric>

#include "engine/math/Rand.h"
#include "engine/obj/Message.h"
#include "engine/obj/TaskMgr.h"
#include "engine/synth/Fader.h"
#include "engine/synth/sequence/BankTest.h"
#include "engine/synth/sequence/GroupSeq.h"
#include "engine/synth/sequence/Sfx.h"
#include "engine/synth/sequence/SynthEmitter.h"

namespace {

using SequenceTest = BankTest;

float Energy(const std::vector<float>& side) {
  return std::inner_product(side.begin(), side.end(), side.begin(), 0.0f);
}

TEST_F(SequenceTest, ASoundPlaysByNameAndItsInstanceThenGoes) {
  LoadBank();
  TheSynth->Play("b");
  TheSynth->Play("a.wav");
  EXPECT_EQ(HeardAfter(200), "b");
  EXPECT_TRUE(Get<Sfx>("b").IsPlaying());
  EXPECT_EQ(HeardAfter(400), "");
  EXPECT_FALSE(Get("b").IsPolling());

  TheSynth->Play("b");
  mBank.reset();
  EXPECT_EQ(TheSynth->Find("b"), nullptr);
  EXPECT_EQ(HeardAfter(100), "");
}

TEST_F(SequenceTest, LevelsAndTranspositionsAddUpDownATreeAndFollowFaders) {
  LoadBank(R"((SynthFader "duck")
    (Sfx "leaf" (sfxmaps ("a.wav" -1 0 5) ("") ("b.wav" -96)) (avg_volume -2) (faders "duck"))
    (SerialGroupSeq "inner" (children "leaf") (avg_volume -3) (avg_transpose 4))
    (ParallelGroupSeq "outer" (children "inner") (avg_volume -4)))");
  Script("{synth play outer (volume -2) (transpose 3)}");
  mAudio.Run(80);
  EXPECT_NEAR(mAudio.ToneLevel(2 * kA, 50), kFull * DbToRatio(-12), 0.005);
  Get<Fader>("duck").SetVal(-3);
  TheSynth->SetMasterVolume(-3);
  mAudio.Run(100);
  EXPECT_NEAR(mAudio.ToneLevel(2 * kA, 50), kFull * DbToRatio(-18), 0.003);
}

TEST_F(SequenceTest, AllSoundsCanBePausedAndStopped) {
  LoadBank(R"((SerialGroupSeq "series" (children "a" "b")))");
  Script("{synth play series} {synth play c} {synth pause_all_sfx 1}");
  EXPECT_EQ(HeardAfter(1000), "");
  Script("{synth pause_all_sfx 0}");
  EXPECT_EQ(HeardAfter(100), "ac");
  Script("{synth stop_all_sfx}");
  EXPECT_EQ(HeardAfter(100), "");
  for (const char* name : {"series", "a", "b", "c"}) EXPECT_FALSE(Get(name).IsPolling()) << name;
}

TEST_F(SequenceTest, ASerialGroupWaitsOnTheSongClockAndPassesOverEmptySlots) {
  LoadBank(R"((WaitSeq "wait" (avg_wait_seconds 2))
    (SerialGroupSeq "series" (children "a" "" "series" "wait" "b")))");
  TheSynth->Play("series");
  EXPECT_EQ(HeardAfter(200), "a");
  EXPECT_EQ(HeardAfter(3000), "");
  TheTaskMgr->SetSeconds(2.1f, false);
  EXPECT_EQ(HeardAfter(200), "b");
  EXPECT_EQ(HeardAfter(400), "");
  EXPECT_FALSE(Get("series").IsPolling());
}

TEST_F(SequenceTest, AWaitStopsEvenBeforeTheSongStarts) {
  LoadBank(R"((WaitSeq "wait" (avg_wait_seconds 2)))");
  TheTaskMgr->SetSeconds(-3, true);
  Script("{synth play wait} {synth stop wait}");
  mAudio.Run(20);
  EXPECT_FALSE(Get("wait").IsPolling());
}

TEST_F(SequenceTest, ARandomGroupPlaysEverySubsetOfItsSize) {
  LoadBank(R"((RandomGroupSeq "pick" (children "a" "b" "c")))");
  const std::map<int, std::set<String>> cases{
      {-1, {""}}, {0, {""}}, {1, {"a", "b", "c"}}, {2, {"ab", "ac", "bc"}}, {9, {"abc"}}};
  SeedRand(1);
  for (const auto& [count, expected] : cases) {
    Get("pick").SetProperty("num_simul", count);
    std::set<String> heard;
    for (int i = 0; i < 25; ++i) {
      TheSynth->Play("pick");
      heard.insert(HeardAfter(100));
      Get("pick").Stop();
      mAudio.Run(40);
      ASSERT_FALSE(Get("pick").IsPolling() || Get("c").IsPolling());
    }
    EXPECT_EQ(heard, expected) << count;
  }
}

TEST_F(SequenceTest, OnlyASpreadDrawsANumberAndTheVolumeDrawsFirst) {
  LoadBank(R"((Sfx "loose" (sfxmaps ("a.wav")) (avg_volume -9) (volume_spread 6) (pan_spread 1)))");
  Rand expected(7);
  SeedRand(7);
  TheSynth->Play("b");
  TheSynth->Play("loose");
  mAudio.Run(200);
  EXPECT_NEAR(mAudio.ToneLevel(kA), kFull * DbToRatio(expected.Float(-15, -3)), 0.005);
  expected.Float();
  EXPECT_EQ(RandomInt(), expected.Int());
}

TEST_F(SequenceTest, ACopyPlaysAloneAndAMergeKeepsItsMaps) {
  LoadBank();
  Sfx copy;
  copy.Copy(&Get("a"), Vtn::Object::kCopyDeep);
  copy.Copy(&Get("b"), Vtn::Object::kCopyMerge);
  copy.Handle(Message("add_map"), true);
  copy.Handle(Message("add_fader", &Get("a")), true);
  copy.SetProperty(Data("sfxmaps 1 sample"), &Get<Vtn::Object>("c.wav"));
  copy.PlayTriggered();
  EXPECT_EQ(HeardAfter(100), "ac");
  EXPECT_EQ(Get<Sfx>("a").Maps().size(), 1u);
}

TEST_F(SequenceTest, OlderRecordsLoad) {
  LoadBank(R"(
    (Sfx "sfx2" (with_layout (revision 2) (base Object) (list ref samples "a.wav")))
    (Sfx "sfx7" (with_layout (revision 7) (base Sequence) (list SfxMap maps ("b.wav")) (ref) (int)))
    (WaitSeq "wait1" (with_layout (revision 1) (base Sequence) (float seconds 0)))
    (SfxSeq "seq2" (with_layout (revision 2) (base Object) (ref child "sfx2") (array 6 float v -6)))
    (SfxSeq "seq3" (with_layout (revision 3) (base Sequence) (ref child "sfx7")))
    (ParallelGroupSeq "group1"
      (with_layout (revision 1) (int 1) (list ref children "seq2" "gone" "seq3" "wait1"))))");
  EXPECT_EQ(mWarnings.Take("gone"), 1);
  EXPECT_EQ(Get<GroupSeq>("group1").Children().size(), 4);
  TheSynth->Play("group1");
  EXPECT_EQ(HeardAfter(200), "ab");
  EXPECT_NEAR(mAudio.ToneLevel(kA), kFull * DbToRatio(-6), 0.005);
}

TEST_F(SequenceTest, AnEmitterSoundsOnAndOnFromWhereItsListenerFindsIt) {
  LoadBank(R"((SynthEmitter "ear") (SynthEmitter "source" (sfx "a") (listener "ear")))");
  auto& source = Get<SynthEmitter>("source");
  const auto listenFrom = [&](const Vector3& position) {
    Get<SynthEmitter>("ear").SetWorldPos(position);
    mAudio.Run(500);
    source.Poll();
    mAudio.Clear();
    mAudio.Run(200);
    return mAudio.ToneLevel(kA);
  };
  EXPECT_NEAR(listenFrom({0, -5, 0}), kFull, 0.01);
  EXPECT_NEAR(Energy(mAudio.Left()) / Energy(mAudio.Right()), 1, 0.1);
  EXPECT_NEAR(listenFrom({-55, 0, 0}), kFull * DbToRatio(-20), 0.002);
  EXPECT_GT(Energy(mAudio.Right()), 100 * Energy(mAudio.Left()));
  EXPECT_EQ(listenFrom({101, 0, 0}), 0);

  listenFrom({3, 3, 0});
  EXPECT_GT(Energy(mAudio.Left()), 100 * Energy(mAudio.Right()));
  source.SetProperty("enabled", 0);
  source.Poll();
  EXPECT_EQ(HeardAfter(100), "");
}

}  // namespace
