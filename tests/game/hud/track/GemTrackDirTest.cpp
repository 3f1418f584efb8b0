#include "engine/math/Rotation.h"
#include "engine/obj/Message.h"
#include "engine/rnd/anim/RndPropAnim.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndGroup.h"
#include "game/hud/track/TrackSceneTest.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class GemTrackDirTest : public TrackSceneTest {
 protected:
  GemTrackDirTest() { Script("{set $game.play_mode coop}"); }

  template <class T>
  T& Part(std::string_view name) {
    return *mDir->Find<T>(name);
  }
  void Play(Symbol instrument) { mDir->SetProperty("instrument", instrument); }

  std::unique_ptr<GemTrackDir> mDir = Enter<GemTrackDir>(R"(
      (GemTrackDir "track" (rotater "rotater.grp") (game_cam "game.cam") (intro_trig "intro")
        (super_streak_on_trig "on") (super_streak_off_trig "off") (failed_feedback "feedback")
        (fill_hit_trigs "one" "two" "three") (drum_mash_anims "" "red.anim")
        (drum_mash_2nd_pass_activate_anim "pulse.anim") (drum_fill_reset_trig "one"))
      {foreach $name (intro on off one two three bfb_failed.trig bfb_saved.trig)
        (EventTrigger $name (type recorder))}
      (Group "rotater.grp") (Group "streak.grp") (Cam "game.cam")
      (PropAnim "red.anim") (PropAnim "pulse.anim" (rate beats))
      (RndDir "feedback" (type recorder)))");
};

TEST_F(GemTrackDirTest, ItsPlaceInTheRowMovesAndTurnsTheView) {
  const struct {
    int index, count;
    float places;
  } kCases[] = {{0, 1, 0}, {1, 2, 0.5f}, {0, 3, -1}, {3, 4, 1.5f}};
  for (const auto [index, count, places] : kCases) {
    mDir->SetPlace(index, count);
    mDir->SetTrackOffset(2);
    mDir->SetSideAngle(22.5f);
    mDir->SetScreenRectX(0.25f);
    const Transform& view = Part<RndGroup>("rotater.grp").LocalXfm();
    EXPECT_EQ(view.v.x, -2 * places);
    EXPECT_NEAR(MakeEuler(view.m).z * kDegreesPerRadian, 22.5f * places, 1.5f);
    EXPECT_EQ(Part<RndCam>("game.cam").ScreenRect().x, 0.25f * places);
  }
}

TEST_F(GemTrackDirTest, ThePitchPlacesTheStreakMeterUnlessItIsSeenEdgeOn) {
  const Vector3& place = Part<RndGroup>("streak.grp").LocalXfm().v;
  mDir->SetPitch(0);
  EXPECT_EQ(place.y, 0);
  mDir->SetPitch(60);
  EXPECT_FLOAT_EQ(place.y, 27.25f);
  mDir->SetPitch(-30);
  EXPECT_FLOAT_EQ(place.y, 27.25f);
}

TEST_F(GemTrackDirTest, ABandsTracksComeInOneAfterAnother) {
  mDir->SetPlace(1, 3);
  mDir->PlayIntro();
  SongAt(0.29f);
  EXPECT_THAT(Heard(), IsEmpty());
  SongAt(0.31f);
  EXPECT_THAT(Heard(), ElementsAre("intro:trigger"));
}

TEST_F(GemTrackDirTest, OnlyTheBassHasASuperStreakOfItsOwn) {
  Play("guitar");
  mDir->SetStreak(30, 4, 10);
  mDir->BreakStreak();
  EXPECT_THAT(Heard(), IsEmpty());

  Play("bass");
  mDir->SetMaxMultiplier(6);
  mDir->SetStreak(30, 4, 0);
  EXPECT_THAT(Heard(), IsEmpty());
  mDir->SetStreak(40, 5, 10);
  mDir->SetStreak(50, 6, 10);
  mDir->BreakStreak();
  EXPECT_THAT(Heard(), ElementsAre("on:trigger", "off:trigger"));
}

TEST_F(GemTrackDirTest, AFailureIsAnnouncedOnceAndASecondLater) {
  mDir->SavePlayer();
  mDir->DisablePlayer(1);
  mDir->DisablePlayer(1);
  EXPECT_THAT(Heard(), ElementsAre("bfb_failed.trig:trigger"));
  SongAt(1.1f);
  EXPECT_THAT(Heard(), ElementsAre("feedback:failed"));
}

TEST_F(GemTrackDirTest, APlayerWhoIsSavedAtOnceIsNeverToldOfFailing) {
  mDir->DisablePlayer(1);
  mDir->SavePlayer();
  SongAt(2);
  EXPECT_THAT(Heard(),
              ElementsAre("bfb_failed.trig:trigger", "bfb_saved.trig:trigger", "feedback:saved"));
  EXPECT_TRUE(mDir->IsDisabled());
  mDir->EnablePlayer();
  EXPECT_FALSE(mDir->IsDisabled());
}

TEST_F(GemTrackDirTest, FillsIgnoreCountsAndLanesThatDoNotExist) {
  Play("drum");
  for (const int count : {0, 4, -1, 2}) mDir->FillHit(count);
  EXPECT_FALSE(mDir->GetCrashAppeared());
  mDir->FillHit(3);
  EXPECT_TRUE(mDir->GetCrashAppeared());
  EXPECT_THAT(Heard(), ElementsAre("two:trigger", "three:trigger"));

  for (const int slot : {-1, 5, 1000}) mDir->FillNote(slot, 1);
  for (const int slot : {-1, 0, 5, 1000}) mDir->Mash(slot);
  EXPECT_FALSE(Part<RndPropAnim>("red.anim").IsAnimating());
  mDir->Mash(2);
  EXPECT_TRUE(Part<RndPropAnim>("red.anim").IsAnimating());
}

TEST_F(GemTrackDirTest, AFillStartsToPulseJustBeforeTheNextBeat) {
  SongAt(7.9f / 2);
  mDir->ResetDrumFill();
  SongAt(9.0f / 2);
  EXPECT_NEAR(Part<RndPropAnim>("pulse.anim").Frame(), 0.2f, 0.001f);
}

TEST_F(GemTrackDirTest, WhatTheSceneLacksIsReportedOnceAndSkipped) {
  for (int i = 0; i < 3; ++i) {
    mDir->KickHit();
    mDir->Handle(Message("reset"), true);
  }
  EXPECT_THAT(mWarnings.Take(),
              ElementsAre(HasSubstr("kick_drummer_trig"), HasSubstr("smasher_plate_guitar")));
}

TEST_F(GemTrackDirTest, AProxyKeepsWhatItsHolderSetsAndTakesTheRestFromItsFile) {
  mScenes.Write("road.vesk", R"(
      (GemTrackDir "road" (instrument guitar) (streak_meter_offset 1) (streak_meter_tilt 7)))");
  LoadScene(R"(
      (GemTrackDir "bass" (proxy_file "road.vesk") (instrument bass) (streak_meter_offset 4)))");
  GemTrackDir& bass = Get<GemTrackDir>("bass");
  EXPECT_EQ(bass.Instrument(), Symbol("bass"));
  EXPECT_EQ(bass.StreakMeterOffset(), 4);
  EXPECT_EQ(bass.Property("streak_meter_tilt").Float(), 7);
}

TEST_F(GemTrackDirTest, ReadsItsFirstRecord) {
  LoadScene(R"(
      (Tex "road.tex")
      (GemTrackDir "old"
        (with_layout (int 0) (int 3) (ref) (ref "road.tex")
          (int 0) (bool TRUE) (symbol drum) (array 6 ref)
          (base TrackDir))))");
  GemTrackDir& old = Get<GemTrackDir>("old");
  EXPECT_EQ(old.Property("multiplier").Int(), 3);
  EXPECT_EQ(old.Property("surface_texture"), DataNode(Symbol("road.tex")));
  EXPECT_TRUE(old.IsRemote());
}

}  // namespace
