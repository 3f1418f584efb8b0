#include "mkdisc/song/Gems.h"
#include "mkdisc/song/Score.h"
#include "support/EngineTest.h"

using namespace mkdisc;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class ScoreTest : public EngineTest {
 protected:
  static Score Read(std::string_view patterns, std::string_view sections) {
    return ReadScore(Data(
        MakeString("%s (drum) (bass) (guitar) (vocals) (keys) (sections %s)", patterns, sections)));
  }

  /// Each gem as its eighth, then its lane.
  static String Tablature(const std::vector<Gem>& gems) {
    String text;
    for (const Gem& gem : gems) text += MakeString("%d:%d ", gem.tick / (kBeatTicks / 2), gem.lane);
    return text;
  }
};

TEST_F(ScoreTest, PatternsRepeatToFillASectionAndTimeFollowsTheTempo) {
  const Score score = Read(R"((guitar (a "C4 - - . Bb2:5 . . .")))",
                           "(one (tempo 120) (bars 1)) (two (tempo 60) (bars 2) (guitar a))");
  ASSERT_EQ(score.parts[kGuitar].figures.size(), 2u);
  const std::vector<Note>& notes = score.parts[kGuitar].figures[1].notes;
  EXPECT_EQ(notes[0].length, 720);
  EXPECT_THAT(notes[0].keys, ElementsAre(60));
  EXPECT_THAT(notes[1].keys, ElementsAre(46, 53, 58));
  EXPECT_DOUBLE_EQ(score.Seconds(notes[1].tick), 2 + 6);
}

TEST_F(ScoreTest, EachDifficultyAsksLessThanTheNext) {
  const Score score = Read(R"((guitar (a "E2:5 . G2 G2 A2 . . B2"))
                              (drum (a (kick "x.....x.x.......") (snare "....x.......x...")
                                       (hat "x.x.x.x.x.x.x.x."))))",
                           "(one (tempo 120) (bars 1) (guitar a) (drum a))");
  const PartScore& guitar = score.parts[kGuitar];
  EXPECT_EQ(Tablature(GuitarGems(guitar, kExpert)), "0:0 0:1 2:1 3:1 4:2 7:3 ");
  EXPECT_EQ(Tablature(GuitarGems(guitar, kHard)), "0:0 0:1 2:1 4:2 7:3 ");
  EXPECT_EQ(Tablature(GuitarGems(guitar, kMedium)), "0:0 2:1 4:2 7:3 ");
  EXPECT_EQ(Tablature(GuitarGems(guitar, kEasy)), "0:0 4:1 ");
  EXPECT_EQ(DrumGems(score.parts[kDrum], kExpert).size(), 13u);
  EXPECT_EQ(Tablature(DrumGems(score.parts[kDrum], kEasy)), "0:0 2:1 4:2 6:1 ");
}

TEST_F(ScoreTest, MistakesAreNamed) {
  const struct {
    const char* patterns;
    const char* section;
    const char* error;
  } kCases[] = {
      {R"((bass (a "E1 - - | - - - - -")))", "(bass a)", "is not full"},
      {R"((bass (a "H1 . . . . . . .")))", "(bass a)", "\"H1\" is no note"},
      {R"((bass (a ". . . . . . . . | . . . . . . . .")))", "(bass a)", "runs past"},
      {R"((drum (a)))", "(drum a)", "is empty"},
      {R"((vocals (a "C4 D4 . . . . . .")))", R"((vocals a) (words "la"))", "needs 2 syllables"},
      {"", "(keys nothing)", "nothing"},
  };
  for (const auto& [patterns, section, error] : kCases) {
    const DataErrorTrap trap;
    Read(patterns, MakeString("(one (tempo 100) (bars 1) %s)", section));
    EXPECT_THAT(trap.Error(), HasSubstr(error));
  }
}

}  // namespace
