#include "engine/char/clips/CharDriver.h"
#include "engine/char/composite/DressingTest.h"
#include "engine/char/skeleton/CharServoBone.h"
#include "engine/obj/TaskMgr.h"
#include "engine/system/data/DataMacro.h"

namespace {

constexpr char kTypes[] = R"(
  (CompositeCharacter (types (drum) (paired (get_matching_dude $partner))))
  (OutfitLoader (types (clips
    (create_path ($outfit $category)
      {if_else {starts_with $category dircut} {$body get_dircut_file $category} $outfit})
    (category
      (realtime (outfits (none) (banger)))
      (tempo (outfits (none) (medium_banger)))
      (shell (outfits (none) (shell)))
      (finale (outfits (none) (banger)))
      (dircut (outfits (none) (cut)))
      (dircut1 (outfits (none) (cut)))))))
)";

constexpr char kClips[] = R"(
  (CharClipSet "clips")
  {template clip ($name $flags)
    (CharClipSamples $name (end_frame 8) (frames_per_second 3) (flags any_tempo $flags)
      (events (hit 2)) (channels bone_hihat_pos.pos) (num_samples 1) (samples 0 0 0))}
  {clip still (any_attitude)}
  {clip wait (any_attitude realtime_idle)}
  {clip sway (any_attitude idle)}
  {clip strum_a (banger playing)}
  {clip strum_b (banger playing)}
  {clip windmill (rocker playing)}
  {clip grin (first_face)}
  (CharClipSamples "bow" (end_frame 8) (flags -1) (play_flags no_loop))
  (CharClipGroup "stand" (clips sway strum_a strum_b windmill))
  (CharClipGroup "sit" (clips sway strum_a))
  (CharClipGroup "realtime_idle" (clips sway wait))
  (CharClipGroup "win" (clips bow))
  (CharClipGroup "happy" (clips still grin))
  (CharClipGroup "jump" (flags 1))
)";

class CompositeClipsTest : public DressingTest {
 protected:
  CompositeClipsTest() : DressingTest({.objects = kTypes}) { mScenes.Write("clips.vesk", kClips); }

  CompositeCharacter& Perform(std::string_view fields = "", std::string_view otherDriver = "") {
    String objects = R"((Trans "bone_hihat_pos.mesh") (CharServoBone "bone.servo")
                        (CharDriver "main.drv" (bones "bone.servo") (clips "clips.vesk")))";
    if (!otherDriver.empty()) {
      objects += MakeString(R"((CharDriver "%s" (clips "clips.vesk")))", otherDriver);
    }
    LoadBody(fields, objects).Enter();
    return *mBody;
  }

  /// The driver's newest clip once the script has run and a second has passed.
  String PlayingAfter(std::string_view script, std::string_view driver = "main.drv") {
    Script(script);
    for (int i = 0; i < 2; ++i) {
      mSeconds += 0.5f;
      TheTaskMgr->SetSeconds(mSeconds, false);
      TheTaskMgr->SetUISeconds(mSeconds, false);
      mBody->Poll();
    }
    const CharClip* clip = mBody->Find<CharDriver>(driver)->FirstPlayingClip();
    return clip ? clip->Name() : "";
  }

  float mSeconds = 0;
};

TEST(CharStateTest, FlagsAreNamedInOrderAndTheRestInHex) {
  EXPECT_EQ(FlagString(0), "0x0");
  EXPECT_EQ(FlagString(0x420), "BANG|MED");
  EXPECT_EQ(FlagString(0x80420), "BANG|MED|0x80000");
  EXPECT_EQ(FlagString(0x80210000), "P|BASS|USEINCOOP");
}

TEST_F(CompositeClipsTest, AClipPlaysOnUntilItNoLongerSuitsTheState) {
  Perform();
  EXPECT_EQ(PlayingAfter("{$body set_play 0x2000} {$body change_group stand}"), "sway");
  EXPECT_EQ(PlayingAfter("{$body set attitude 0x100}"), "sway");
  EXPECT_EQ(PlayingAfter("{$body set_play 0x10000}"), "windmill");
  EXPECT_THAT(PlayingAfter("{$body set attitude 0x400}"), testing::StartsWith("strum"));
  EXPECT_FALSE(mBody->ChangeGroup("stand", false, kPlayNow));
  EXPECT_TRUE(mBody->ChangeGroup("stand", true, kPlayNow));
  EXPECT_EQ(PlayingAfter("{$body change_group realtime_idle FALSE TRUE}"), "wait");
  EXPECT_EQ(PlayingAfter("{$body clear_group}"), "");
}

TEST_F(CompositeClipsTest, AOneShotMayBePlayedAgainAndAnOverrideBeatsEveryGroup) {
  Perform();
  EXPECT_EQ(PlayingAfter("{$body group_override win} {$body change_group stand}"), "bow");
  EXPECT_TRUE(mBody->ChangeGroup("stand", false, kPlayNow));
  EXPECT_FALSE(mBody->ChangeGroup("stand", false, kPlayNow));
}

TEST_F(CompositeClipsTest, AGroupMayBeginPartWayIntoItsClip) {
  CompositeCharacter& body = Perform();
  const auto frame = [&](TaskUnits units, Symbol event) {
    return body.ChangeGroup("stand", false, kPlayNow, {2, units, event})->Frame();
  };
  EXPECT_EQ(frame(kTaskBeats, {}), 2);
  EXPECT_EQ(frame(kTaskSeconds, {}), 6);
  EXPECT_EQ(frame(kTaskBeats, "hit"), 4);
  EXPECT_EQ(frame(kTaskBeats, "miss"), 2);
  EXPECT_EQ(mWarnings.Take("no event miss"), 1);
}

TEST_F(CompositeClipsTest, WhatCannotBePlayedIsReported) {
  Perform();
  Script("{$body change_group dance}");
  EXPECT_EQ(mWarnings.Take("no clip group dance"), 1);
  Script(
      "{$body change_group jump} {set $char.warn_missing_clips 1} {$body change_group jump TRUE}");
  EXPECT_EQ(mWarnings.Take("jump has no clip for BANG"), 1);
}

TEST_F(CompositeClipsTest, ASeatedPlayerPlaysOnTheAdditiveDriverEvenIfThatIsDeleted) {
  Perform("", "main_add.drv");
  EXPECT_EQ(PlayingAfter("{$body set_play 0x2000} {$body change_group sit}"), "sway");
  EXPECT_EQ(PlayingAfter("{$body set_play 0x10000}"), "still");
  EXPECT_EQ(PlayingAfter("", "main_add.drv"), "strum_a");
  delete mBody->FindObject("main_add.drv");
  EXPECT_EQ(PlayingAfter(""), "still");
}

TEST_F(CompositeClipsTest, AFaceGroupOpensWithItsMarkedClip) {
  Perform("", "expression.drv");
  EXPECT_EQ(PlayingAfter("{$body change_face_group happy}", "expression.drv"), "grin");
}

TEST_F(CompositeClipsTest, PartnersAvoidEachOthersClips) {
  Perform();
  const std::unique_ptr<CompositeCharacter> first = std::move(mBody);
  DataVariable("partner") = first.get();
  CompositeCharacter& second = Perform("(type paired)");
  const auto strum = [](CompositeCharacter& character) {
    return character.SetState("stand", kCharBanger | kCharPlayNormal, kPlayNow, true)
        ->Clip()
        ->Name();
  };
  const String firstChoice = strum(*first);
  EXPECT_NE(strum(second), firstChoice);
}

TEST_F(CompositeClipsTest, EnteringForgetsAllButTempoAndAttitude) {
  Perform();
  Script("{$body set_play 0x2000} {$body set_guitar_flags 0x200000} {$body set tempo 0x40}");
  Script("{$body set_h2h_location 1} {$body set_h2h_location 2} {$body set_h2h_mode FALSE}");
  EXPECT_EQ(Script("{$body get_play_flags}").Int(), static_cast<int>(0xC0202440));
  mBody->Enter();
  EXPECT_EQ(mBody->StateFlags(), 0x440u);
}

TEST_F(CompositeClipsTest, ADrummersHiHatStaysInItsPlace) {
  Perform("(type drum)").Poll();
  const CharBones::Bone kHiHat[] = {{"bone_hihat_pos.pos"}};
  mBody->BoneServo()->AddBones(kHiHat);
  mBody->Poll();
  EXPECT_EQ(mBody->Find<RndTransformable>("bone_hihat_pos.mesh")->LocalXfm().v.z, 36.100765f);
}

TEST_F(CompositeClipsTest, TheClipModeChoosesWhatTheClipSetLoads) {
  const String files[] = {"realtime/banger", "tempo/medium_banger", "shell/shell", "finale/banger"};
  for (const String& file : files) {
    mScenes.Write(file + ".vesk",
                  MakeString(R"((CharClipSet "more") (CharClipSamples "%s"))", FileGetPath(file)));
  }
  mScenes.Write("clips.vesk", MakeString("%s (OutfitLoader clips.outfit (type clips))", kClips));
  CharClipSet& clips = *Perform().Driver()->Clips();
  clips.Find<OutfitLoader>("clips.outfit")->WaitUntilLoaded();

  const std::pair<int, const char*> kCases[] = {
      {1, "shell "}, {3, "realtime "}, {4, "realtime tempo "}, {5, "realtime finale "}, {0, ""}};
  for (const auto& [mode, expected] : kCases) {
    Script(MakeString("{$body set clip_mode %d} {$body load_clips FALSE}", mode));
    String loaded;
    for (const String& file : files) {
      if (clips.FindObject(FileGetPath(file))) loaded += FileGetPath(file) + " ";
    }
    EXPECT_EQ(loaded, expected) << mode;
  }
  EXPECT_EQ(Script("{$body load_clips TRUE} {$body clips_loading}"), 1);
}

TEST_F(CompositeClipsTest, DircutsAreKeptSortedAndNameTheirFiles) {
  CompositeCharacter& body = Perform();
  DataSetMacro("REQUIRED_CLIP_GROUPS", Data("\"happy\""));
  for (const char* group : {"win", "happy", "jump", "win", "zany"})
    EXPECT_TRUE(body.AddDircut(group));
  const std::pair<const char*, const char*> kFiles[] = {
      {"dircut", "jump_banger"}, {"dircut1", "win"},   {"dircut2", "none"},
      {"dircut3", "none"},       {"dircut-1", "none"}, {"cut", "none"}};
  for (const auto& [category, file] : kFiles)
    EXPECT_EQ(body.DircutFile(category), file) << category;
  EXPECT_EQ(mWarnings.Take("zany"), 1);

  body.ClearDircuts();
  for (int i = 0; i <= 22; ++i) EXPECT_EQ(body.AddDircut(MakeString("cut%d", i)), i < 22);
}

}  // namespace
