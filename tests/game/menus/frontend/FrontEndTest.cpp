#include "game/menus/frontend/FrontEndTest.h"

#include "engine/system/data/DataFile.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIPanel.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/users/DuviUserMgr.h"
#include "support/scene/SceneFixture.h"

namespace {

constexpr char kConfig[] = R"(
  #define WITHOUT_MENUS (TRUE)
  (ui
    (duvi_ui
      (events
        (pad_lost (allow_override FALSE) (init ($name $pad $type) {note lost $pad $type}))
        (firm
          (allow_override FALSE)
          (helpbar ((confirm okay)))
          (init ($why) {note firm $why})
          (button_down {duvi_ui dismiss_event}))
        (yielding (allow_override TRUE))))
    (init
      {set $notes ""}
      {func note ($a $b $c)
        {foreach $word {array $a $b $c}
          {unless {== $word 0} {set $notes {sprint $notes " " $word}}}}}
      {func update_meta_performer TRUE}
      {new MetaPanel meta}
      {new GamePanel game}
      {foreach $overlay
        {array
          {new HelpBarPanel helpbar (fade_anim_speed 7)}
          {new UIPanel fx (is_faded_in TRUE)}
          {new EventDialogPanel event_dialog_panel}
          {new NetworkBusyPanel network_busy_panel (min_duration 500)}
          {new PassiveMessagesPanel passive_messages_panel (msg_duration 1000)}
          {new ContentLoadingPanel content_loading_panel}}
        {$overlay load TRUE}}
      {new DuviScreen home
        (panels meta)
        (helpbar ((confirm select)))
        (key ($key) {note key $key})
        (button_down ($number) {note press {+ $number 1}})}))
  #merge %s/config/duvi.dta)";

constexpr char kSongDefaults[] = R"(
  (name "Untitled") (artist "Nobody") (master TRUE) (format 2) (version 1)
  (bank "sfx/song_bank.vesk") (anim_tempo 32) (song_scroll_speed 2300)
  (rank (duvi 100) (guitar 100) (bass 100) (drum 100) (vocals 100))
  (song (name "songs/none") (midi_file "songs/none.mid") (tracks ())))";

}  // namespace

FrontEndTest::FrontEndTest() {
  mUserFolder.Write("test.dta", MakeString(kConfig, DUVI_DISC_DIR));
  Launch({"--config", mUserFolder.PathOf("test.dta"), "--width", "64", "--height", "36"});
  Script("{gamemode set_mode qp_coop}");
  Goto("home");
}

void FrontEndTest::Goto(std::string_view screen) {
  Script(MakeString("{ui goto_screen %s}", screen));
  EXPECT_TRUE(RunUntil([] { return !TheUI->InTransition(); }));
}

VirtualPad& FrontEndTest::Join(Symbol type) {
  VirtualPad& pad = Plug(type);
  DuviUser* user = TheDuviUserMgr->GetDuviUser(pad.PadNum());
  TheSessionMgr->AddLocalUser(user);
  RunFrames(5);
  Script("{gamecfg auto_assign_missing_slots}");
  EXPECT_TRUE(user->IsParticipating());
  if (!TheSessionMgr->GetLeaderUser()) TheSessionMgr->SetLeaderNum(user->UserNum());
  return pad;
}

void FrontEndTest::SetScene(std::string_view panel, std::string_view objects) {
  auto scene = SceneFixture().Load<PanelDir>(MakeString("(PanelDir scene) %s", objects));
  Named<UIPanel>(panel).SetLoadedDir(scene.release(), false);
}

void FrontEndTest::SetSongs(std::string_view records) {
  const DataArrayPtr file = EngineTest::Data(records);
  for (const DataNode& record : file->Nodes()) {
    DataMergeTags(record.Array(), EngineTest::Data(kSongDefaults));
  }
  TheSongMgr->ContentStarted();
  TheSongMgr->AddSongData(file, ".", kLocationDisc);
  TheSongMgr->ContentDone();
}

String FrontEndTest::Notes() {
  const String notes = Script("$notes").Str();
  Script(R"({set $notes ""})");
  return notes.empty() ? notes : notes.substr(1);
}
