#include <gtest/gtest.h>

#include "engine/math/MeasureMap.h"
#include "engine/math/SongTime.h"

TEST(TempoMap, ConvertsAcrossChangesAndBeforeTheStart) {
  MultiTempoTempoMap map;
  map.AddTempoInfoPoint(0, 1'000'000);
  map.AddTempoInfoPoint(960, 250'000);
  const std::pair<float, float> cases[] = {{-240, -500}, {480, 1000}, {960, 2000}, {1920, 2500}};
  for (const auto& [tick, ms] : cases) {
    EXPECT_EQ(map.TickToTime(tick), ms);
    EXPECT_EQ(map.TimeToTick(ms), tick);
  }
  EXPECT_EQ(map.GetTempo(959), 1000);
  EXPECT_EQ(map.GetTempo(960), 250);
}

TEST(TempoMap, ReplacesRefusesAndWipesPoints) {
  MultiTempoTempoMap map;
  EXPECT_TRUE(map.AddTempoInfoPoint(480, 100'000));
  EXPECT_TRUE(map.AddTempoInfoPoint(480, 200'000));
  EXPECT_FALSE(map.AddTempoInfoPoint(479, 300'000));
  EXPECT_FALSE(map.AddTempoInfoPoint(960, 0));
  EXPECT_EQ(map.NumTempoInfoPoints(), 1);
  EXPECT_EQ(map.TickToTime(960), 700);
  map.WipeTempoInfoPoints(-1);
  EXPECT_EQ(map.TickToTime(960), 1000);
}

TEST(BeatMap, InterpolatesBetweenBeatsAndRunsOnBeyondThem) {
  BeatMap map;
  EXPECT_TRUE(map.IsDownbeat(8));
  map.AddBeat(0, 0);
  map.AddBeat(400, 1);
  map.AddBeat(600, 0);
  EXPECT_FALSE(map.AddBeat(600, 1));
  const std::pair<int, float> cases[] = {{-200, -0.5f}, {100, 0.25f}, {500, 1.5f}, {1000, 4}};
  for (const auto& [tick, beat] : cases) {
    EXPECT_EQ(map.Beat(tick), beat);
    EXPECT_EQ(map.BeatToTick(beat), tick);
  }
  EXPECT_TRUE(map.IsDownbeat(1));
  EXPECT_FALSE(map.IsDownbeat(0));
  EXPECT_FALSE(map.IsDownbeat(8));
}

TEST(MeasureMap, CountsQuarterNotesInAnySignature) {
  MeasureMap map;
  EXPECT_TRUE(map.AddTimeSignature(2, 7, 8));
  EXPECT_TRUE(map.AddTimeSignature(4, 3, 4));
  EXPECT_EQ(TickFormat(3839, map), "2:4:479");
  EXPECT_EQ(TickFormat(3840 + 1680 + 1445, map), "4:4:005");
  EXPECT_EQ(TickFormat(-1, map), "0:4:479");
  EXPECT_EQ(map.MeasureBeatTickToTick(5, 1, 2), 3840 + 2 * 1680 + 1440 + 482);

  int measure = 0, beat = 0, tick = 0, beats = 0;
  map.TickToMeasureBeatTick(7200, measure, beat, tick, beats);
  EXPECT_EQ(std::tuple(measure, beat, tick, beats), std::tuple(4, 0, 0, 3));
}

TEST(MeasureMap, RefusesImpossibleSignatures) {
  MeasureMap map;
  map.AddTimeSignature(2, 3, 4);
  EXPECT_FALSE(map.AddTimeSignature(1, 4, 4));
  EXPECT_FALSE(map.AddTimeSignature(3, 0, 4));
  EXPECT_FALSE(map.AddTimeSignature(3, 4, 0));
  EXPECT_FALSE(map.AddTimeSignature(3, 1, 4096));
  EXPECT_FALSE(map.AddTimeSignature(100'000'000, 4, 4));
}

TEST(SongTime, UsesTheSongsMapsForAsLongAsTheyLive) {
  {
    MultiTempoTempoMap tempo;
    tempo.AddTempoInfoPoint(0, 1'000'000);
    BeatMap beats;
    beats.AddBeat(0, 1);
    beats.AddBeat(720, 0);
    SetTheTempoMap(&tempo);
    SetTheBeatMap(&beats);
    EXPECT_EQ(BeatToSeconds(2), 3);
    EXPECT_EQ(MsToBeat(750), 0.5f);
  }
  EXPECT_EQ(BeatToSeconds(2), 1);
}
