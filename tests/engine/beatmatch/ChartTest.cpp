#include "engine/beatmatch/SongTest.h"
#include "engine/beatmatch/conductor/MasterAudio.h"
#include "engine/beatmatch/conductor/MidiParserMgr.h"
#include "engine/math/Rand.h"
#include "engine/os/load/LoadMgr.h"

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

TEST_F(ChartTest, ADrumIsNeverHeld) {
  mDrums.Gem(480, {0}, 960);
  mPlayers.AddConfig(0, "drum", 3, 0, true);
  ASSERT_TRUE(Load(mChart.File()));
  EXPECT_TRUE(mSong->GetGemListByDiff(kDrums, 3)->GetGem(0).ignoreDuration);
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

TEST_F(ChartTest, AChartThatCannotBePlayedFailsTheLoadWithItsReason) {
  mPlayers.AddConfig(0, "bass", 3, 0, true);
  const std::pair<std::string, const char*> cases[]{
      {mChart.File(), "lacks a player's part"},
      {mChart.File(0), "the division"},
      {ChartBuilder().File(), "a track for the tempo"},
      {"RIFF and so on", "not a MIDI file"},
  };
  for (const auto& [file, reason] : cases) {
    NewSong();
    EXPECT_FALSE(Load(file));
    EXPECT_TRUE(mMaster->LoadFailed());
    EXPECT_EQ(mWarnings.Take(reason), 1) << reason;
    mWarnings.Take();
  }
}

TEST_F(ChartTest, WhatMakesNoSenseIsLeftOutWithAWarning) {
  mChart.TempoTrack().Meta(0, 0x51, "\0\0\0"sv).Meta(0, 0x58, "\0\2\1\1"sv);
  mChart.TempoTrack().Meta(1, 0x58, "\4\xFF\1\1");
  mChart.AddTrack("PART");
  mChart.AddTrack("PART " + std::string(300, 'X'));
  mGuitar.Text(0, "[mix 4 drums0]").Gem(480, {0});
  mVocals.Raw(0, "\x80\x69\x40");
  ASSERT_TRUE(Load(mChart.File()));
  EXPECT_EQ(mSong->GetGemListByDiff(kGuitar, 3)->TimeAt(0), 500);
  for (const char* warning : {"a tempo of 0", "empty measures", "no known instrument",
                              "no difficulty", "without having started"}) {
    EXPECT_GT(mWarnings.Take(warning), 0) << warning;
  }
  mWarnings.Take("Double note-off");
}

TEST_F(ChartTest, ARecordThatDoesNotFitItsChannelsOrItsChartFailsTheAudio) {
  const std::pair<const char*, const char*> cases[]{
      {"pans", "0 0"},           {"cores", "-1"},        {"tracks", "(guitar 0) (drum 3)"},
      {"tracks", "(guitar -1)"}, {"tracks", "(guitar)"}, {"tracks", "(bass 1) (guitar 0)"},
  };
  mPlayers.AddConfig(0, "guitar", 3, 0, true);
  for (const auto& [key, value] : cases) {
    SCOPED_TRACE(value);
    NewSong();
    DataNode& entry = mRecord->FindArray(key)->Node(1);
    const DataNode sound = std::exchange(entry, Data(value));
    EXPECT_TRUE(Load(mChart.File()));
    EXPECT_TRUE(mMaster->GetAudio()->Fail());
    EXPECT_EQ(mWarnings.Take("Cannot play"), 1);
    entry = sound;
  }
}

TEST_F(ChartTest, ALoadInTheBackgroundCanBeGivenUpAndElseTakesAFewFrames) {
  constexpr int kGems = 2000;
  for (int gem = 0; gem < kGems; ++gem) mGuitar.Gem(120 * gem, {gem % 5});
  mDisc.Write("song.mid", mChart.File());
  for (int attempt = 0; attempt < 2; ++attempt) {
    NewSong();
    mMaster->Load(mRecord, 4, &mPlayers, false);
    EXPECT_FALSE(mMaster->IsLoaded());
  }
  for (int frame = 0; frame < 10; ++frame) TheLoadMgr->Poll();
  ASSERT_TRUE(mMaster->IsLoaded());
  EXPECT_EQ(mSong->GetGemListByDiff(kGuitar, 3)->NumGems(), kGems);
}

TEST_F(ChartTest, CopyGemsRepeatsAPatternOverLaterGemsAndStacksTheRestOnTheLast) {
  mDrums.Gem(0, {1}).Gem(240, {2}).Gem(480, {3});
  for (int beat = 1; beat <= 6; ++beat) mGuitar.Gem(480 * beat, {0});
  mPlayers.AddConfig(0, "guitar", 3, 0, true);
  ASSERT_TRUE(Load(mChart.File()));
  mSong->GetGemInfoList(kGuitar, 0)->SetPlayed(1, true);
  mSong->CopyGems(0, 480, 1920, 480, 2, 3, kGuitar, kDrums, 0);
  mSong->RecalculateGemTimes();

  String gems;
  for (const GameGem& gem : mSong->GetGemList(kGuitar)->Gems()) {
    gems += MakeString("%d@%g ", gem.LowestSlot(), gem.ms);
  }
  EXPECT_EQ(gems, "0@500 1@2000 2@2250 1@2500 2@2750 2@2750 ");
  EXPECT_FALSE(mSong->GetGemInfoList(kGuitar, 0)->IsPlayed(1));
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
