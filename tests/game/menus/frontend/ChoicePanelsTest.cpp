#include "engine/os/user/PlatformMgr.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/ui/list/UIList.h"
#include "game/hud/widgets/WorldMapDir.h"
#include "game/menus/frontend/FrontEndTest.h"
#include "game/menus/panels/MultiSelectListPanel.h"
#include "game/menus/panels/TextEntryPanel.h"
#include "support/scene/SceneFixture.h"

namespace {

using ChoicePanels = FrontEndTest;

TEST_F(ChoicePanels, ARunOfRowsStretchesDownAndEndsAboveItsFirstRow) {
  Script("{new MultiSelectListPanel runs} {new DuviScreen page (panels runs)}");
  Goto("page");

  SetScene("runs", R"(
      (UIList "sel_section.lst" (type choices) (display_num 8) (num_data 12) (spacing 10) (min_display 0))
      (Mesh "full_selection.mesh" (mutable all)))");
  auto& panel = Named<MultiSelectListPanel>("runs");
  panel.FinishLoad();
  UIList& list = *panel.FindInScene<UIList>("sel_section.lst");
  RndMesh& rect = *panel.FindInScene<RndMesh>("full_selection.mesh");
  rect.Verts().resize(4);
  const auto at = [&](int row, const char* message, int firstShowing = 0) {
    list.SetSelected(row, firstShowing);
    panel.Handle(Message(message), false);
  };

  at(3, "component_select");
  at(4, "component_scroll");
  at(5, "component_scroll");
  EXPECT_TRUE(rect.Showing());
  EXPECT_EQ(rect.LocalXfm().v.z, -30);
  EXPECT_EQ(rect.Verts()[0].pos.z - rect.Verts()[3].pos.z, 30);
  at(10, "component_scroll", 4);
  EXPECT_EQ(rect.LocalXfm().v.z, 0);
  EXPECT_EQ(rect.Verts()[0].pos.z - rect.Verts()[3].pos.z, 70);
  at(5, "component_scroll", 2);
  EXPECT_EQ(rect.LocalXfm().v.z, -10);
  EXPECT_EQ(rect.Verts()[0].pos.z - rect.Verts()[3].pos.z, 30);
  panel.UnChoose();
  EXPECT_EQ(list.Selected(), 3);

  at(3, "component_select");
  at(2, "component_scroll");
  EXPECT_FALSE(rect.Showing());
  at(0, "component_select");
  at(4, "component_select");
  EXPECT_FALSE(rect.Showing());
}

TEST_F(ChoicePanels, ATextIsSpeltWithCapitalsToBeginItsWordsAndKeepsToItsLength) {
  TextEntryPanel entry;
  entry.Offer("Z", 3);
  entry.AddLetter();
  entry.Turn(-16);
  entry.AddLetter();
  entry.Turn(1);
  EXPECT_FALSE(entry.AddLetter() || entry.Type('\n'));
  EXPECT_EQ(entry.Text(), "Z B");
}

TEST_F(ChoicePanels, ASigninScreenHearsOfItsPlayersOnlyWhileItIsUp) {
  Join("wii_roguitar");
  Plug("wii_rodrums");
  Script("{new SigninScreen gate (panels meta) (on_signed_in {note in})}");
  Goto("gate");
  ThePlatformMgr->SetSigninMask(0b10001);
  EXPECT_EQ(Notes(), "");
  ThePlatformMgr->SetSigninMask(0b10011);
  EXPECT_EQ(Notes(), "in");
  ThePlatformMgr->SetSigninMask(0b10001);
  Goto("home");
  ThePlatformMgr->SetSigninMask(0b10011);
  EXPECT_EQ(Notes(), "");
}

TEST_F(ChoicePanels, TheGlobeSnapsToItsFirstTownAndEasesToTheNext) {
  const auto map = SceneFixture().Load<WorldMapDir>(R"(
      (WorldMapDir map (town harborlight))
      (Trans "world_all.trans")
      (Mesh "marker_harborlight.mesh" (parent "world_all.trans") (local (pos 0 0 5)))
      (Mesh "marker_neonvale.mesh" (parent "world_all.trans") (local (pos 0 5 0))))");
  const auto depthOf = [&](std::string_view town) {
    return map->Find<RndMesh>(MakeString("marker_%s.mesh", town))->WorldXfm().v.y;
  };
  EXPECT_EQ(WorldMapDir::GetTownList()->Sym(0), "harborlight");
  EXPECT_NEAR(depthOf("harborlight"), -5, 1e-4);

  map->Poll();
  map->Sync("neonvale", {}, false);
  EXPECT_NEAR(depthOf("harborlight"), -5, 1e-4);
  for (int frame = 0; frame < 240; ++frame) {
    RunFrames(1);
    map->Poll();
  }
  EXPECT_NEAR(depthOf("neonvale"), -5, 0.01);
}

}  // namespace
