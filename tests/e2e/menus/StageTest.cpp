// The band on the venue's stage.

#include "e2e/menus/MenuTest.h"
#include "engine/char/clips/CharClip.h"
#include "engine/char/clips/CharDriver.h"
#include "engine/char/composite/CompositeCharacter.h"
#include "engine/math/Matrix.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/file/FileCache.h"
#include "engine/rnd/effects/RndPostProc.h"
#include "engine/rnd/scene/RndTransformable.h"
#include "engine/world/venue/WorldDir.h"
#include "game/band/characters/CharCache.h"
#include "game/band/characters/PrefabChar.h"
#include "game/band/characters/TourCharRemote.h"
#include "game/band/users/DuviUserMgr.h"

namespace {

class StageTest : public MenuTest {
 protected:
  void BeginSong() {
    Press(Leader(), {kPadGreen});
    AcceptSetup();
    DrawPicture([this] { RunFrames(1); });  // From here on the venue is polled.
  }

  void PlayFor(float seconds) {
    for (int frame = 0; frame < seconds * App::kFramesPerSecond; ++frame) {
      for (size_t num = 0; num < mPlayers.size(); ++num) {
        mPlayers[num].Play(*TheDuviUserMgr->GetDuviUser(num)->GetPlayer());
      }
      RunFrames(1);
    }
  }

  static CompositeCharacter* Member(const char* part, int side = 0) {
    return TheWorld->Find<CompositeCharacter>(MakeString("player_%s%d", part, side), false);
  }
};

TEST_F(StageTest, AWholeBandPlaysBehindOnePlayerAndAgainInTheNextSong) {
  Start();
  Arrive(kTrackGuitar);
  GoToSongList();
  for (const char* shot : {"stage_first", "stage_second"}) {
    BeginSong();
    PlayFor(18);
    for (const char* part : {"guitar", "bass", "drum", "vocals"}) {
      const CompositeCharacter* member = Member(part);
      ASSERT_TRUE(TheCharCache->UsingCharacter(member)) << part;
      EXPECT_TRUE(member->StateFlags() & kCharPlayingMask) << part;
      const CharClip* clip = member->Driver()->FirstPlayingClip();
      EXPECT_THAT(clip ? clip->Name() : "", testing::ContainsRegex("_(mellow|playing|intense)$"))
          << part;
    }
    Look(shot);
    Press(Leader(), {kPadStart});
    Choose({"pause_quit"});
    EXPECT_TRUE(TheCharCache->Loaded());
  }
}

/// How far something that only notes move has moved.
struct Travel {
  const char* part;
  const char* bone;
  float low = kFar;
  float high = -kFar;

  void Watch(CompositeCharacter& member) {
    const Transform& xfm = member.Find<RndTransformable>(bone)->LocalXfm();
    const bool isMouth = std::string_view(bone) == "bone_mouth.mesh";
    const float height = isMouth ? MakeScale(xfm.m).z : xfm.v.z;
    low = std::min(low, height);
    high = std::max(high, height);
  }
  float Distance() const { return high - low; }

  static constexpr float kFar = 1e30f;
};

TEST_F(StageTest, HandsAndMouthsFollowTheNotesAndWhoeverMissesThemRests) {
  Start();
  Bot& guitarist = Arrive(kTrackGuitar);
  GoToSongList();
  BeginSong();
  PlayFor(12);
  for (const bool plays : {true, false, true}) {
    SCOPED_TRACE(plays);
    guitarist.SetIdle(!plays);
    PlayFor(4);
    Travel travels[] = {{"guitar", "bone_R-grip.mesh"},
                        {"bass", "bone_R-grip.mesh"},
                        {"drum", "bone_L-grip.mesh"},
                        {"vocals", "bone_mouth.mesh"}};
    for (int step = 0; step < 4 * App::kFramesPerSecond; ++step) {
      PlayFor(1.0f / App::kFramesPerSecond);
      for (Travel& travel : travels) travel.Watch(*Member(travel.part));
    }
    EXPECT_EQ(!!(Member("guitar")->StateFlags() & kCharPlayingMask), plays);
    for (const Travel& travel : travels) {
      const bool isResting = !plays && std::string_view(travel.part) == "guitar";
      const float stroke = std::string_view(travel.part) == "vocals" ? 0.4f : 2;
      EXPECT_EQ(travel.Distance() > stroke, !isResting) << travel.part << " " << travel.Distance();
    }
  }
}

TEST_F(StageTest, TheCrowdCheersOnBehindTheResultsAndTheBandPosesForTheNextSong) {
  Start();
  Arrive(kTrackDrum);
  GoToSongList();
  Script("{meta_performer set_songs (papersatellites slowneon)} {ui goto_screen setup_screen}");
  Settle();
  AcceptSetup();
  DrawPicture([this] { RunFrames(1); });
  RunSeconds(1.5f);
  auto* look = TheWorld->Find<RndPostProc>("shown.look");
  EXPECT_NEAR(look->GetNoise().intensity, 0.015f, 1e-4f) << "That of the opening";
  PlayUntil("results_screen");
  Settle();
  DrawPicture([this] { RunFrames(1); });
  EXPECT_EQ(RndPostProc::Current(), look);
  const CharDriver& fan = *TheWorld->Find<Character>("fan0")->Driver();
  const CharClip* move = fan.FirstPlayingClip();
  EXPECT_TRUE(RunUntil([&] { return fan.FirstPlayingClip() != move; }));

  Tap(Leader(), kPadGreen);
  ASSERT_TRUE(RunUntil([] { return Screen() == "loading_screen"; }));
  EXPECT_TRUE(Script("{photo_panel get has_band}").Bool());
  PlayUntil("game_screen");
  EXPECT_TRUE(TheCharCache->UsingCharacter(Member("vocals")));
}

TEST_F(StageTest, ADrummerIsSeenToPlayAFreeFill) {
  Start();
  Bot& drummer = Arrive(kTrackDrum);
  GoToSongList();
  BeginSong();
  PlayFor(10);
  drummer.SetIdle(true);
  Script("{player0 force_fill TRUE}");
  Travel stick{"drum", "bone_L-grip.mesh"};
  for (int beat = 0; beat < 8; ++beat) {
    drummer.Swing(2);
    for (int frame = 0; frame < 30; ++frame) {
      PlayFor(1.0f / App::kFramesPerSecond);
      stick.Watch(*Member("drum"));
    }
  }
  EXPECT_GT(stick.Distance(), 2);
}

TEST_F(StageTest, RivalsWhoTakeTurnsAreSeenToDoSo) {
  Start();
  Arrive(kTrackGuitar);
  Arrive(kTrackGuitar);
  Choose({"main_versus", "tug_of_war"});
  Press(mPlayers[1].Pad(), {kPadGreen, kPadGreen});
  BeAnybody();
  BeginSong();
  std::set<String> whoPlays;
  for (int second = 0; second < 40; ++second) {
    PlayFor(1);
    String playing;
    for (const int side : {0, 1}) {
      if (Member("guitar", side)->StateFlags() & kCharPlayingMask) playing += std::to_string(side);
    }
    whoPlays.insert(playing);
  }
  EXPECT_THAT(whoPlays, testing::IsSupersetOf({"0", "1"}));
}

TEST_F(StageTest, ALostBandSlumpsAndItsStageLivesOn) {
  Start();
  Arrive(kTrackGuitar).SetIdle(true);
  GoToSongList();
  BeginSong();
  PlayUntil("losing_screen");
  const float lostAt = TheTaskMgr->Beat();
  Look("losing_stage");
  PlayUntil("lose_screen");
  RunSeconds(2);
  EXPECT_GT(TheTaskMgr->Beat(), lostAt + 3);
  const CharClip* clip = Member("guitar")->Driver()->FirstPlayingClip();
  EXPECT_EQ(clip ? clip->Name() : "", "slump");
  Look("lose_stage");

  Press(Leader(), {kPadGreen});
  EXPECT_EQ(Screen(), "game_screen");
  EXPECT_LT(TheTaskMgr->Beat(), 0);
  RunSeconds(4);
  EXPECT_GT(TheTaskMgr->Beat(), 0);
}

TEST_F(StageTest, MissingFilesAndHostileDescriptionsLeaveTheSongPlayable) {
  Start();
  Arrive(kTrackGuitar);
  Arrive(kTrackBass);
  GoToSongList();

  FileCache spoiled(1'000'000);
  const DataArrayPtr description = PrefabChar::Find("juno")->GetCharData()->Clone();
  const Symbol top = description->FindArray("outfit", "torso")->Sym(1);
  for (const String& file :
       {String("char/male/male_drum.vesk"), String("char/female/female_drum.vesk"),
        MakeString("char/female/outfits/torso/%s.vesk", top)}) {
    spoiled.Add(FilePath(file), 0, FilePath("config/modes.dta"));
  }
  spoiled.EndSet();
  Script("{char_cache cache_enable FALSE} {char_cache cache_clear}");

  description->FindArray("height")->Node(1) = 1e30f;
  description->FindArray("attitude")->Node(1) = -1;
  description->FindArray("tattoo_prefab")->Node(1) = "../../config/duvi";
  description->FindArray("outfit")->Append(EngineTest::Data("wings angel"));
  TheDuviUserMgr->GetDuviUser(0)->SetChar(TourCharRemote::Create(description).get(), false);
  TheDuviUserMgr->GetDuviUser(1)->SetChar(
      TourCharRemote::Create(EngineTest::Data("(gender \"../..\") (outfit 7)")).get(), false);

  BeginSong();
  PlayFor(10);
  EXPECT_GT(Script("{{beatmatch main_performer} score}").Int(), 0);
  EXPECT_TRUE(Member("guitar") && Member("vocals"));
  EXPECT_FALSE(Member("bass") || Member("drum"));
  for (const char* warning : {"_drum.vesk", "outfits/torso", "tattoo", "wings", "has no body"}) {
    EXPECT_GT(mWarnings.Take(warning), 0) << warning;
  }
}

}  // namespace
