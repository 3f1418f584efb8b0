#include "engine/beatmatch/SongTest.h"
#include "engine/beatmatch/conductor/MasterAudio.h"
#include "engine/beatmatch/conductor/MidiParserMgr.h"
#include "engine/math/Rand.h"

using namespace std::literals;
using ChartTest = SongTest;

TEST_F(ChartTest, NotesBecomeChordsSustainsAndHammerOnsThatASecondGuitaristShares) {
  mGuitar.Gem(480, {0}).Gem(490, {2}).Gem(600, {1}, 161).Gem(1920, {3}).Note(1920, 101);
  for (const int slot : {0, 1}) mPlayers.AddConfig(0, "guitar", 3, slot, true);
  ASSERT_TRUE(Load(mChart.File()));
  const GameGemList& gems = *mSong->GetGemList(kGuitar);
  ASSERT_EQ(gems.NumGems(), 3);
  EXPECT_EQ(gems.GetGem(0).slots, 0b101);
  EXPECT_TRUE(gems.GetGem(1).noStrum && !gems.GetGem(1).ignoreDuration);
  EXPECT_TRUE(gems.GetGem(2).noStrum && gems.GetGem(2).ignoreDuration);
  EXPECT_EQ(mSong->GetGemList(mPlayers.GetConfig(1).track), &gems);
  EXPECT_FALSE(mMaster->GetAudio()->Fail());
}

TEST_F(ChartTest, ReadsAnyDivisionRunningStatusAndForeignEvents) {
  mChart.TempoTrack().Tempo(0, 60);
  mGuitar.Raw(0, "\xF0\x02\x01\xF7")
      .Raw(96, "\x90\x60\x40")
      .Meta(97, 0x7F, "x")
      .Raw(99, "\x60\0"sv);
  ASSERT_TRUE(Load(mChart.File(96)));
  ASSERT_EQ(mSong->GetGemListByDiff(kGuitar, 3)->NumGems(), 1);
  EXPECT_EQ(mSong->GetGemListByDiff(kGuitar, 3)->TimeAt(0), 1000);
}

TEST_F(ChartTest, VocalPhrasesLeaveNoGapsAndSlidesAreConnected) {
  mVocals.Note(3840, 105, 1920).Sing(3840, 60, 240, "la").Sing(4320, 64, 240, "+");
  mVocals.Note(9600, 105, 960).Note(9700, 96);
  ASSERT_TRUE(Load(mChart.File()));
  const VocalNoteList& vocals = *mSong->GetVocalNoteList();
  std::vector<int> ends;
  for (const VocalPhrase& phrase : vocals.GetPhrases()) ends.push_back(phrase.EndTick());
  EXPECT_THAT(ends, testing::ElementsAre(3200, 4560, 8960, 10560));
  EXPECT_FLOAT_EQ(vocals.PitchAt(4375), 62);
  EXPECT_EQ(TheMidiParserMgr->GetParser("tambourine")->Events()->Size(), 1);
  const DataEvent cue = TheMidiParserMgr->GetParser("play_tambourine")->Events()->Event(0);
  EXPECT_EQ(cue.message->Sym(2), "tambourine_gem");
}

TEST_F(ChartTest, OnlyPlainTextsBecomeEvents) {
  mChart.AddTrack("EVENTS")
      .Text(0, "[]")
      .Text(1, "[a {exit}]")
      .Text(2, "[#include x]")
      .Text(960, "[section verse]");
  ASSERT_TRUE(Load(mChart.File()));
  EXPECT_EQ(mWarnings.Take("plain values"), 3);
  ASSERT_EQ(TheMidiParserMgr->GetEventsList()->Size(), 1);
  const DataEvent event = TheMidiParserMgr->GetEventsList()->Event(0);
  EXPECT_EQ(event.start, 2);
  EXPECT_EQ(event.message->Sym(2), "verse");
}

TEST_F(ChartTest, AMissingPartFailsTheLoadAndAMissingPanFailsTheAudio) {
  mPlayers.AddConfig(0, "bass", 3, 0, true);
  EXPECT_FALSE(Load(mChart.File()));
  EXPECT_EQ(mWarnings.Take("lacks a player's part"), 1);
  mPlayers.Reset();
  NewSong();
  mRecord->FindArray("pans")->Array(1)->Resize(2);
  EXPECT_TRUE(Load(mChart.File()));
  EXPECT_TRUE(mMaster->GetAudio()->Fail());
  EXPECT_EQ(mWarnings.Take("Cannot play"), 1);
}

TEST_F(ChartTest, TruncatedChartsFailAndMutatedOnesDoNoHarm) {
  mChart.TempoTrack().Tempo(0, 100).Meta(0, 0x58, "\3\2\1\1");
  mGuitar.Gem(480, {0, 1}).Note(480, 116, 900);
  mDrums.Gem(480, {0}).Fill(960, 480).Text(0, "[mix 3 drums0]");
  mVocals.Note(960, 105, 960).Note(960, 116, 960).Sing(960, 60, 99, "a").Sing(1200, 62, 99, "+");
  const std::string whole = mChart.File();
  for (size_t size = 0; size < whole.size(); ++size) {
    NewSong();
    EXPECT_FALSE(Load(whole.substr(0, size))) << size;
  }
  for (int i = 0; i < 1500; ++i) {
    std::string file = whole;
    file[i % file.size()] = static_cast<char>(RandomInt(0, 256));
    NewSong();
    if (Load(file)) mMaster->Poll(3000);
  }
  mWarnings.Take();
}
