#include "engine/os/file/File.h"
#include "engine/os/file/FileCache.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/widgets/UILabel.h"
#include "game/band/songs/SongMgr.h"
#include "game/menus/frontend/FrontEndTest.h"
#include "game/menus/overlays/ContentLoadingPanel.h"
#include "game/menus/panels/TexLoadPanel.h"

namespace {

using Panels = FrontEndTest;

TEST_F(Panels, PicturesReadAtRunTimeLandOnTheirMaterials) {
  Script("{new TexLoadPanel art} {new DuviScreen gallery (panels art)}");
  Goto("gallery");
  SetScene("art", R"((Mat "cover.mat"))");
  auto& panel = Named<TexLoadPanel>("art");
  const String file = TheSongMgr->GetAlbumArtPath("slowneon");
  panel.AddTex(file, "cover.mat", false);
  const DynamicTex* own = panel.AddTex(file, "own", true);
  ASSERT_TRUE(RunUntil([&] { return panel.TexturesLoaded(); }));
  panel.FinalizeTextures();

  for (const RndMat* mat : {panel.FindInScene<RndMat>("cover.mat"), own->Mat()}) {
    ASSERT_TRUE(mat->DiffuseTex());
    EXPECT_GT(mat->DiffuseTex()->Width(), 0);
  }
}

TEST_F(Panels, ASongWithoutArtKeepsItsPlaceholderAndHoldsUpNoOther) {
  Script(
      "{new TexLoadPanel art (register_for_content TRUE)} {new DuviScreen gallery (panels art)}");
  Goto("gallery");
  const auto placeholder = Vtn::Object::New<RndTex>();
  auto& panel = Named<TexLoadPanel>("art");
  const DLCTex* missing = panel.AddDLCTex("unknown", "first", placeholder.get(), nullptr);
  const DLCTex* cover = panel.AddDLCTex("slowneon", "second", placeholder.get(), nullptr);
  ASSERT_TRUE(RunUntil([&] { return cover->IsFinished(); }));
  EXPECT_EQ(missing->Mat()->DiffuseTex(), placeholder.get());
  EXPECT_GT(cover->Mat()->DiffuseTex()->Width(), 0);
}

TEST_F(Panels, TheNextSongsPanelStaysItsTime) {
  Script("{new NextSongPanel next (min_time 2.0)} {new DuviScreen between (panels next)}");
  Goto("between");
  Script("{ui goto_screen home}");
  RunSeconds(1.5f);
  EXPECT_TRUE(TheUI->InTransition());
  RunSeconds(0.7f);
  EXPECT_FALSE(TheUI->InTransition());
}

TEST_F(Panels, LoadingNamesTheBandAndLocksTheRendererUntilItUnloads) {
  Script(R"({new LoadingPanel wait} {gamemode set duvi_name "The Tests"} {wait load TRUE})");
  SetScene("wait", R"((DuviLabel "bandname.lbl"))");
  auto& panel = Named<UIPanel>("wait");
  panel.Enter();
  EXPECT_EQ(panel.FindInScene<UILabel>("bandname.lbl")->Text(), "The Tests");
  EXPECT_TRUE(TheRnd->ProcAndLock());
  panel.Exit();
  Script("{wait unload}");
  EXPECT_FALSE(TheRnd->ProcAndLock());
}

TEST_F(Panels, TheContentBarShowsWhenAllowedAndFollowsThePacks) {
  SetScene("content_loading_panel", R"((Group "progress.grp"))");
  auto& panel = Named<ContentLoadingPanel>("content_loading_panel");
  ContentMgr::Callback& listener = panel;
  const RndGroup& bar = *panel.FindInScene<RndGroup>("progress.grp");
  listener.ContentMountBegun(4);
  listener.ContentMounted("first", "");
  EXPECT_FALSE(panel.Showing());
  Script("{content_loading_panel allowed_to_show TRUE}");
  EXPECT_TRUE(panel.Showing());

  listener.ContentFailed("second");
  RunSeconds(10);
  EXPECT_NEAR(bar.Frame(), 55, 0.1) << "Half of the packs, and a tenth ahead";
  listener.ContentDone();
  EXPECT_FALSE(panel.Showing());
}

TEST_F(Panels, PreloadingKeepsTheChosenSongsChartInMemory) {
  Join("wii_guitar");
  Script(R"({new PreloadPanel preload} {new DuviScreen loading (panels preload)}
            {meta_performer set_song slowneon} {meta_performer finalize_setlist})");
  const FilePath chart(FileRoot(),
                       TheSongMgr->SongAudioData("slowneon")->Find<String>("midi_file"));
  EXPECT_FALSE(FileCache::Open(chart));
  Goto("loading");
  EXPECT_TRUE(Script("{preload get preload_ok}").Bool());
  EXPECT_TRUE(FileCache::Open(chart));
  Script("{preload clear_cache}");
  EXPECT_FALSE(FileCache::Open(chart));
}

}  // namespace
