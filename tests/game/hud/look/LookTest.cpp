#include "e2e/harness/AppTest.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/UIPanel.h"
#include "mkdisc/shapes/ShapeReader.h"
#include "support/scene/SceneFixture.h"

namespace {

constexpr char kMenu[] = R"(
  #include ui/look/page.inc
  #include ui/songs/cover.inc

  {page "sampler"}
  {shade 1}
  {heading main_options}
  {menu -540 170 (main_play main_versus main_modifiers main_quit)}
  {words main_play_desc text 26 dim left -540 -90}
  (UISlider "volume.sld" {at -540 -150 kTextLayer})
  (PlayerDiffIcon "band.icon" (type band) (num_players 3) (diff 2) {at -540 -210 kTextLayer})
  (DuviList "difficulty.lst" (type choices) (display_num 4) (spacing 44) {at 90 170 kTextLayer})
  {cover 430 105 200}
  (UIList "songs.lst" (type songs) (display_num 4) (spacing 50) {at -20 -90 kTextLayer}))";

using LookTest = AppTest;

TEST_F(LookTest, AMenuWithEveryWidgetShowsWhereTheFocusIs) {
  Launch();
  SceneFixture scenes;
  scenes.Writer().AddHook("Mesh.shape", mkdisc::SetMeshShape);
  Script("{new UIPanel sampler_panel} {new UIScreen sampler_screen (panels sampler_panel)}");
  UIPanel& panel = *ObjectDir::sMainDir->Find<UIPanel>("sampler_panel");
  panel.SetLoadedDir(scenes.Load<PanelDir>(kMenu).release(), false);
  Script("{ui goto_screen sampler_screen}");
  RunSeconds(2);
  EngineTest::Data(R"({$this set_focus main_versus.btn} {$this disable main_modifiers.btn}
                      {volume.sld set_frame 0.5} {difficulty.lst set_data (easy medium hard expert)}
                      {cover.pic set tex_file "songs/slowneon/slowneon_nomip_keep.bmp"})")
      ->ExecuteScript(0, &panel);
  RunSeconds(1);

  const Picture picture = Screenshot("every_widget");
  // The interface's units are the pixels of a 1280 by 720 window, from its middle.
  const auto at = [&](float x, float z) { return picture.At(0.5f + x / 1280, 0.5f - z / 720); };
  const auto isFocus = IsColor(0xff, 0xc5, 0x3d);
  const auto isAccent = IsColor(0x5f, 0xe3, 0xff);
  EXPECT_THAT(at(-550, 105), isFocus) << "the highlight, under the second button";
  EXPECT_THAT(at(-550, 170), testing::Not(isFocus));
  EXPECT_THAT(at(-440, -150), isAccent) << "the slider, half full";
  EXPECT_THAT(at(-400, -150), testing::Not(isAccent));
  EXPECT_THAT(at(-497, -210), isAccent) << "the third of the band's pips";
  EXPECT_THAT(at(-479, -210), testing::Not(isAccent));
  EXPECT_THAT(at(0, 170), isFocus) << "the animated list's first row";
  EXPECT_THAT(at(-30, -90), isFocus) << "the song list's";
  EXPECT_TRUE(panel.LoadedDir()->Find<RndDrawable>("cover.mesh")->Showing());
}

}  // namespace
