#include "engine/beatmatch/SongTest.h"
#include "engine/beatmatch/TrackType.h"

using TrackTypeTest = SongTest;

TEST_F(TrackTypeTest, TheConfigurationsNamesAgreeWithTheEnumerations) {
  struct Part {
    Symbol name;
    TrackType type;
    Symbol controller;
    int coopSlot;
  };
  const Part kParts[] = {{"drum", kTrackDrum, "drum", 1},
                         {"bass", kTrackBass, "guitar", 3},
                         {"guitar", kTrackGuitar, "guitar", 0},
                         {"vocals", kTrackVocals, "vocals", 2},
                         {"none", kTrackNone, "none", 4}};
  for (const auto& [name, type, controller, coopSlot] : kParts) {
    EXPECT_EQ(TrackTypeToSym(type), name);
    EXPECT_EQ(SymToTrackType(name), type);
    EXPECT_EQ(ControllerTypeToSym(TrackTypeToControllerType(type)), controller);
    EXPECT_EQ(ControllerTypeToTrackType(SymToControllerType(controller)),
              SymToTrackType(controller));
    EXPECT_EQ(TrackTypeToGameCoopSlot(type), coopSlot);
  }
  EXPECT_EQ(SymToDifficulty("easy"), kDifficultyEasy);
  EXPECT_EQ(SymToDifficulty("expert"), kDifficultyExpert);
}

TEST_F(TrackTypeTest, AnUnknownNameIsNone) {
  EXPECT_EQ(SymToTrackType("keys"), kTrackNone);
  EXPECT_EQ(SymToControllerType("bass"), kControllerNone);
  EXPECT_EQ(SymToDifficulty("brutal"), kNumDifficulties);
}

TEST(CensorStringTest, OnlySpacesAreLeft) {
  String name = " Ann B.";
  CensorString(name);
  EXPECT_EQ(name, " XXX XX");
}
