#include "VocalSongTest.h"
#include "engine/rnd/mesh/RndLine.h"
#include "engine/rnd/mesh/RndMultiMesh.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/rnd/text/RndText.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/trigger/EventTrigger.h"
#include "engine/ui/widgets/UISlider.h"
#include "game/band/users/DuviUser.h"
#include "game/vocals/lane/VocalTrack.h"

namespace {

class LaneTest : public VocalSongTest {
 protected:
  // Of a lone singer's lane, as fractions of the screen.
  static constexpr float kNowX = 0.211f;
  static constexpr Picture::Region kTuneAhead{0.25f, 0.688f, 0.65f, 0.2f};
  static constexpr Picture::Region kArrow{0.17f, 0.688f, 0.04f, 0.2f};
  /// The lane is 25.6 wide, and shows 2300 ms in 16.8.
  static constexpr float kScreensPerMs = 16.8f / 25.6f / 2300;

  static VocalTrack& TheTrack() { return dynamic_cast<VocalTrack&>(*Vocalist().GetTrack()); }
  static VocalTrackDir& Lane() { return *TheTrack().Lane(); }

  /// The syllables that show, from left to right in each row, and the upper row first.
  static String Words() {
    std::vector<RndText*> texts;
    for (Vtn::Object* member : Lane().Find<RndGroup>("lyrics.grp")->Objects()) {
      auto* text = dynamic_cast<RndText*>(member);
      if (text->Showing() && text->GetColor().a > 0) texts.push_back(text);
    }
    std::ranges::sort(texts, {}, [](const RndText* text) {
      return std::pair(-text->LocalXfm().v.z, text->LocalXfm().v.x);
    });
    String words;
    for (const RndText* text : texts) words += text->Text();
    return words;
  }

  static int NumTubes() {
    return std::ranges::count_if(Lane().Find<RndGroup>("guide.grp")->Objects(),
                                 [](const Vtn::Object* member) {
                                   const auto* tube = dynamic_cast<const RndLine*>(member);
                                   return tube && tube->Showing();
                                 });
  }

  static int NumGems(std::string_view kind) {
    return std::ssize(Lane().Find<RndMultiMesh>(kind)->Instances());
  }
};

TEST_F(LaneTest, ATubeLiesAtItsTimeAndPitchAndTheArrowTellsHowCloseTheSingerIs) {
  Line(4);
  Begin({{kTrackVocals}}, 10);
  RunToBeat(5.3f);
  const Picture right = DrawnScreenshot("vocals_on_pitch");
  const auto isTube = IsColor(95, 227, 255, 12);
  const Picture::Region tubes = right.BoundsOf(isTube);
  const float msToEnd = Ms(7.5f) - Vocalist().PollMs();
  EXPECT_NEAR(tubes.x + tubes.width, kNowX + msToEnd * kScreensPerMs, 0.012f);
  EXPECT_GT(right.Share(isTube, {0.32f, 0.688f, 0.2f, 0.1f}), 0.02f) << "the second note is high";
  EXPECT_EQ(right.Share(isTube, {0.32f, 0.788f, 0.2f, 0.1f}), 0);
  EXPECT_GT(right.Share(IsColor(34, 224, 90, 12), kArrow), 0.02f);

  Band()[0].SetDetune(4);
  RunToBeat(7);
  EXPECT_GT(DrawnScreenshot("vocals_off_pitch").Share(IsColor(255, 46, 72, 12), kArrow), 0.02f);
}

TEST_F(LaneTest, EitherStyleShowsTheWordsOfNowAfterAChangeOrAJump) {
  Line(8);
  mVocals.Note(Tick(12), kFirstSingerNote, Tick(3.75f));
  mVocals.Sing(Tick(12), 60, Tick(1), "out").Sing(Tick(13.5f), 64, Tick(0.5f), "+");
  mVocals.Sing(Tick(14.5f), 60, Tick(1), "there#");
  Line(40);
  Begin({{kTrackVocals}}, 46);
  RunToBeat(9);
  EXPECT_EQ(Words(), "Hel- lo out there ");

  TheTrack().ToggleDisplayMode();
  RunToBeat(10.5f);
  EXPECT_EQ(Words(), "Hello out there ");
  DrawnScreenshot("vocals_static");
  RunToBeat(13);
  EXPECT_EQ(Words(), "out there ");

  TheTrack().ToggleDisplayMode();
  RunToBeat(13.4f);
  EXPECT_EQ(Words(), "lo out there ");
  DrawnScreenshot("vocals_spoken");

  JumpToBeat(38);
  RunToBeat(38.5f);
  EXPECT_EQ(Words(), "Hel- lo ");
}

TEST_F(LaneTest, EachSpokenWordHasItsOwnTubeAndAMarkerWhileItIsHeard) {
  SpokenLine(4);
  mVocals.Sing(Tick(7), 60, Tick(0.75f), "sung");
  Begin({{kTrackVocals}}, 12);
  RunToBeat(4.8f);
  DrawnScreenshot("vocals_spoken_words");
  TheTrack().SetStaticVocals(true);
  RunToBeat(5.8f);
  EXPECT_EQ(NumTubes(), 4);
  const auto isMarked = [] { return Lane().Property("arrow_visible").Bool(); };
  EXPECT_TRUE(isMarked());
  DrawnScreenshot("vocals_speaking");
  Band()[0].SetIdle(true);
  RunToBeat(6.8f);
  EXPECT_FALSE(isMarked());
}

TEST_F(LaneTest, AfterAJumpPastTheLastWordsTheStaticLaneMovesOn) {
  Line(4);
  Begin({{kTrackVocals}}, 30);
  TheTrack().SetStaticVocals(true);
  RunToBeat(5);
  JumpToBeat(12);
  const auto now = [] { return Lane().Place("now_bar.grp").x; };
  RunToBeat(13);
  const float before = now();
  RunToBeat(20);
  EXPECT_GT(now(), before);
}

TEST_F(LaneTest, AChartsTextsMayBeUtf8AndItsSectionsOfSeveralWords) {
  mEvents.Text(Tick(4), "[section Café Solo]");
  mVocals.Note(Tick(4), kFirstSingerNote, Tick(3.75f));
  mVocals.Sing(Tick(4), 57, Tick(1.5f), "Café’s");
  Begin({{kTrackVocals}}, 10);
  RunToBeat(4.5f);
  EXPECT_EQ(Words(), "Caf\xE9's ");
  Script("{practice_section_provider init_sections}");
  EXPECT_EQ(Script("{practice_section_provider section_name 0}").Sym(), "Caf\xE9 Solo");
}

TEST_F(LaneTest, AStruckGemGoesAndAMissedOnePasses) {
  Shake(4);
  Begin({{kTrackVocals}}, 10);
  RunToBeat(4.5f);
  Band()[0].SetIdle(true);
  RunToBeat(5.6f);
  EXPECT_EQ(NumGems("tambourine_gems.mm"), 2);
  EXPECT_EQ(NumGems("tambourine_missed.mm"), 1);
  EXPECT_GT(DrawnScreenshot("vocals_tambourine").Share(IsColor(255, 132, 28, 12), kTuneAhead),
            0.005f);
}

TEST_F(LaneTest, APitchOutsideTheRangeWrapsOrStopsAtTheEdge) {
  Line(4);
  Begin({{kTrackVocals}}, 10);
  RunToBeat(1);
  // The song's 57 to 62 are widened to 14 semitones.
  const auto z = [](float pitch, bool clamp) { return TheTrack().PitchToZ(pitch, true, clamp); };
  EXPECT_FLOAT_EQ(z(90, true), z(66.5f, true));
  EXPECT_FLOAT_EQ(z(66.5f + 7, false), z(59.5f, true));
  EXPECT_FLOAT_EQ(z(66.5f + 14, false), z(66.5f, true));
  EXPECT_FLOAT_EQ(z(std::numeric_limits<float>::infinity(), false), z(52.5f, true));
}

TEST_F(LaneTest, AHeldButtonShowsAVolumeThatTheDirectionsChange) {
  Line(4);
  Begin({{kTrackVocals}}, 10);
  RunToBeat(3);
  Band()[0].Pad().Press(kPadBlue);
  Band()[0].Pad().Tap(kPadRight);
  RunToBeat(3.5f);
  DrawnScreenshot("vocals_volume");
  EXPECT_EQ(Vocalist().GetUser()->GetGameplayOptions()->GetMicGain(), 5);
  EXPECT_EQ(Lane().Find<UISlider>("volume/slider.sld")->Current(), 5);

  Band()[0].Pad().Release(kPadBlue);
  Band()[0].Pad().Tap(kPadRight);
  RunToBeat(4);
  EXPECT_FALSE(Lane().Find<RndDir>("volume")->Showing());
  EXPECT_EQ(Vocalist().GetUser()->GetGameplayOptions()->GetMicGain(), 5);
}

TEST_F(LaneTest, ARemoteBandMateGetsOnlyTheWords) {
  Line(4);
  Begin({{kTrackVocals}}, 10);
  RunToBeat(1);
  Lane().SetProperty("simulated_net", true);
  Lane().SetPlayerLocal(1);
  RunToBeat(5);
  EXPECT_EQ(Words(), "Hello ");
  EXPECT_EQ(
      DrawnScreenshot("vocals_remote").Share(IsColor(95, 227, 255, 12), {0.3f, 0, 0.4f, 0.7f}), 0);
}

TEST_F(LaneTest, TheCardOfARemoteBandMateIsWhollyOnTheScreen) {
  Line(4);
  Begin({{kTrackVocals}, {kTrackGuitar}}, 12);
  RunToBeat(1);
  Lane().SetProperty("simulated_net", true);
  Lane().SetPlayerLocal(1);
  Vocalist().SetEnabledState(kPlayerFailed, 0);
  RunToBeat(5);
  const Picture picture = DrawnScreenshot("vocals_remote_failed");
  const auto isWhite = IsColor(255, 255, 255, 40);
  EXPECT_GT(picture.Share(isWhite, {0.45f, 0.04f, 0.1f, 0.08f}), 0.1f) << "the title";
  EXPECT_GT(picture.Share(isWhite, {0.4f, 0.14f, 0.2f, 0.08f}), 0.05f) << "the hint";
}

TEST_F(LaneTest, ASavedSingerSeesAndScoresNothingUntilTheNextPhrase) {
  for (const int beat : {4, 8, 12, 16}) Line(beat);
  Begin({{kTrackVocals}, {kTrackGuitar}}, 22);
  RunToBeat(2);
  Vocalist().SetEnabledState(kPlayerFailed, 0);
  RunToBeat(5);
  DrawnScreenshot("vocals_failed");
  Vocalist().Save(1);
  RunToBeat(9);
  EXPECT_EQ(Words(), "Hel- lo Hel- lo ") << "the lines at beats 12 and 16, and not the one at 8";
  Band().Finish();
  EXPECT_EQ(Vocalist().GetTotalHits(), 2);
}

TEST_F(LaneTest, ANewAttemptShowsNeitherTheArrowNorTheVerdictOfTheLast) {
  Line(4);
  Line(8);
  Begin({{kTrackVocals}}, 16);
  const auto isShown = [] {
    return Lane().Find<RndGroup>("arrow_body.grp")->Showing() ||
           Lane().Find<RndGroup>("feedback.grp")->Showing();
  };
  const auto restartsClean = [&] {
    EXPECT_TRUE(isShown());
    Script("{game_restart}");
    Band().RunFrame();
    return !Band().RunUntil(isShown, 1);
  };
  // The arrow has only just come.
  ASSERT_TRUE(Band().RunUntil(isShown));
  EXPECT_TRUE(restartsClean());
  RunToBeat(8.5f);
  EXPECT_TRUE(restartsClean());
}

TEST_F(LaneTest, TheFirstWordsAreThereInTheCountIn) {
  Line(1);
  Begin({{kTrackVocals}}, 8);
  Band().RunFrame();
  EXPECT_EQ(Words(), "Hel- lo ");
  TheTrack().SetStaticVocals(true);
  RunSeconds(1.5f);
  EXPECT_EQ(Words(), "Hello ");
  EXPECT_EQ(TheGamePanel->GetGameState(), GamePanel::kGameIntro);
}

TEST_F(LaneTest, WhoDropsOutInAnEnergyPhraseLosesItsLight) {
  EnergyLine(4);
  EnergyLine(8);
  Begin({{kTrackVocals}, {kTrackGuitar}}, 16);
  const auto light = [] { return Lane().Find<RndMat>("spotlight.mat")->GetColor().a; };
  RunToBeat(5);
  EXPECT_GT(light(), 0);
  Vocalist().SetEnabledState(kPlayerFailed, 0);
  for (const float beat : {6, 9}) {
    RunToBeat(beat);
    EXPECT_EQ(light(), 0) << beat;
  }
}

TEST_F(LaneTest, TheSoloCardIsThereForWhoPlaysTheTambourine) {
  for (const int beat : {4, 8, 12}) Shake(beat);
  Begin({{kTrackVocals}, {kTrackGuitar}}, 20);
  const auto* card = Lane().Find<RndGroup>("player_feedback/card.grp");
  RunToBeat(5);
  EXPECT_TRUE(card->Showing());
  Vocalist().SetEnabledState(kPlayerFailed, 0);
  RunToBeat(6);
  EXPECT_FALSE(card->Showing());
  Vocalist().Save(1);
  RunToBeat(13);
  EXPECT_TRUE(card->Showing());
  Vocalist().SetEnabledState(kPlayerFailed, 0);
  RunToBeat(17);
  EXPECT_FALSE(card->Showing()) << "no verdict on who has dropped out";
}

TEST_F(LaneTest, EverySectionThatIsLetPassExplainsTheTambourine) {
  for (const int beat : {4, 8, 12, 24, 28, 32}) Shake(beat);
  Line(16);
  Begin({{kTrackVocals, kDifficultyEasy}}, 40);
  Band()[0].SetIdle(true);
  const auto isExplained = [] {
    return Lane().PopupObject()->Property("topic") == DataNode(Symbol("tambourine"));
  };
  for (const float beat : {13, 33}) {
    RunToBeat(beat);
    EXPECT_TRUE(isExplained()) << beat;
    RunToBeat(beat + 5);
    EXPECT_FALSE(isExplained()) << beat;
  }
}

TEST_F(LaneTest, TheRailsStayGoldenWhenEnergyEndsTheWarningOfTheCrowd) {
  Line(4);
  Begin({{kTrackVocals}}, 10);
  for (const char* event : {"indv_player_warning", "deploy", "indv_player_warning_off"}) {
    Lane().Find<EventTrigger>(MakeString("%s.trig", event))->Trigger();
    Band().RunUntil([] { return false; }, 0.4f);
  }
  const Vtn::Color& glow = Lane().Find<RndMat>("rail_glow.mat")->GetColor();
  EXPECT_GT(glow.r, 2 * glow.b);
}

TEST_F(LaneTest, AMissingPartIsReportedOnceAndTheSongPlaysOn) {
  Line(4);
  Begin({{kTrackVocals}}, 10);
  RunToBeat(1);
  delete Lane().FindObject("scroller.trans");
  Band().Finish();
  EXPECT_THAT(mWarnings.Take(), testing::ElementsAre(testing::HasSubstr("scroller.trans")));
  EXPECT_EQ(TheGamePanel->GetResult(), kGameWon);
}

}  // namespace
