#include "engine/char/clips/CharDriver.h"
#include "engine/char/composite/CompositeCharacter.h"
#include "game/hud/loading/LoadingPanelDir.h"
#include "support/world/WorldTest.h"

namespace {

class LoadingPanelDirTest : public WorldTest {
 protected:
  LoadingPanelDirTest() {
    CompositeCharacter::Init();
    Vtn::Object::Register<LoadingPanelDir>();
    mScenes.Write("own.vesk", R"((CharClipSet "own"))");
    mScenes.Write("poses.vesk", R"((CharClipSet "poses") (Trans "bone_pelvis.mesh")
      (CharClipSamples "frame_0" (channels bone_pelvis.pos) (num_samples 1) (samples 0 0 5))
      (CharClipSamples "frame_3" (channels bone_pelvis.pos) (num_samples 1) (samples 0 0 8)))");
    mScenes.Write("member.vesk", R"((CompositeCharacter "member") (CharServoBone "bone.servo")
      (CharDriver "main.drv" (bones "bone.servo") (clips "own.vesk")))");
  }

  void LoadScene(std::string_view objects, std::string_view fields = "") {
    mVenue = mScenes.Load<WorldDir>(MakeString(R"(
      (LoadingPanelDir "loading" (clip_file_path "poses.vesk") %s)
      {foreach $name (vocals drum guitar0 bass0) (CompositeCharacter $name (proxy_file "member.vesk"))}
      %s)",
                                               fields, objects));
  }
  CharDriver& DriverOf(std::string_view name) { return *Get<CompositeCharacter>(name).Driver(); }
  String ClipsOf(std::string_view name) { return DriverOf(name).Clips()->Name(); }
};

TEST_F(LoadingPanelDirTest, ThoseWhoHaveAPoseHoldItAndGetTheirOwnClipsBack) {
  LoadScene(R"({foreach $pose (drum_pose h2h_pose_0)
    (CharClipSamples $pose (channels bone_pelvis.pos) (num_samples 1) (samples 0 0 1))})",
            R"((h2h_char_type "bass"))");
  mVenue->Enter();
  mVenue->Enter();
  EXPECT_EQ(DriverOf("drum").LastClip()->Name(), "drum_pose");
  EXPECT_EQ(ClipsOf("bass0"), "poses");
  EXPECT_EQ(ClipsOf("guitar0"), "own");
  EXPECT_EQ(ClipsOf("vocals"), "own");
  mVenue->Exit();
  EXPECT_EQ(ClipsOf("drum"), "own");
  EXPECT_EQ(ClipsOf("bass0"), "own");
}

TEST_F(LoadingPanelDirTest, AnEditorImportsAPoseMovesItsBonesAndSavesIt) {
  LoadScene(R"((Mesh "bone_pelvis.mesh"))");
  auto& pelvis = Get<RndTransformable>("bone_pelvis.mesh");
  Run("{$this import_clip} {$this set edit_char {$this find drum}}");
  EXPECT_THAT(pelvis.LocalXfm().v, IsAt(0, 0, 8));
  EXPECT_FALSE(Get<CompositeCharacter>("drum").Showing());

  pelvis.SetLocalPos({1, 2, 3});
  Run("{$this save_pose}");
  EXPECT_TRUE(Get<CompositeCharacter>("drum").Showing());
  EXPECT_EQ(DriverOf("drum").LastClip(), &Get<CharClip>("drum_pose"));
  Run("{$this set edit_char {$this find vocals}}");
  EXPECT_THAT(pelvis.LocalXfm().v, IsAt(0, 0, 5));
  Run("{$this set edit_char {$this find drum}}");
  EXPECT_THAT(pelvis.LocalXfm().v, IsAt(1, 2, 3));

  Run("{$this import_clip} {$this restore_clips}");
  EXPECT_EQ(ClipsOf("drum"), "own");
}

}  // namespace
