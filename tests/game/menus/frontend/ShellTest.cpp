#include <set>

#include "engine/os/input/Joypad.h"
#include "engine/os/input/JoypadMsgs.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/synth/Fader.h"
#include "engine/synth/Synth.h"
#include "engine/synth/sequence/Sfx.h"
#include "engine/ui/widgets/UILabel.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/menus/frontend/FrontEndTest.h"
#include "game/menus/overlays/HelpBarPanel.h"
#include "game/menus/shell/DuviUI.h"
#include "game/menus/shell/InputMgr.h"
#include "game/menus/shell/MetaPanel.h"
#include "game/menus/shell/MetaUtl.h"

namespace {

using BandEvents = FrontEndTest;

TEST_F(BandEvents, HoldTheInputUntilTheirDialogDismissesThem) {
  VirtualPad& pad = Plug("wii_guitar");
  Script("{duvi_ui trigger_event firm ('' init reason)}");
  EXPECT_EQ(Notes(), "firm reason");
  RunFrames(1);
  const auto type = [] { TheUI->Handle(KeyboardKeyMsg('a', false, false, false), false); };
  type();
  Tap(pad, kPadGreen);
  EXPECT_FALSE(TheDuviUI->HasEvent());
  EXPECT_EQ(Notes(), "");
  type();
  Tap(pad, kPadGreen);
  EXPECT_EQ(Notes(), "key 97 press 1");
}

TEST_F(BandEvents, GiveWayOnlyWhenTheirDefinitionAndTheScreenAllow) {
  for (const char* event : {"yielding", "firm", "yielding"}) TheDuviUI->TriggerEvent(event);
  EXPECT_EQ(TheDuviUI->CurrentEvent(), "firm");
  TheDuviUI->DismissEvent();

  Script("{new DuviScreen picky (allow_event ($event) {== $event yielding}) (show_event FALSE)}");
  Goto("picky");
  TheDuviUI->TriggerEvent("firm");
  EXPECT_FALSE(TheDuviUI->HasEvent());
  TheDuviUI->TriggerEvent("yielding");
  RunFrames(2);
  EXPECT_TRUE(TheDuviUI->HasEvent());
  EXPECT_FALSE(Named<UIPanel>("event_dialog_panel").IsUp());
}

TEST_F(BandEvents, LetThePageBeneathFollowItsFocus) {
  Script(R"({new UIPanel page (component_focus ($new) {note {$new name}} kDataUnhandled)}
            {page load TRUE}
            {new DuviScreen reading (panels page) (focus page)})");
  SetScene("page", R"((UIButton "a.btn") (UIButton "b.btn"))");
  Goto("reading");
  TheDuviUI->TriggerEvent("firm");
  RunFrames(1);
  Notes();
  Script("{with page {$this set_focus b.btn}}");
  EXPECT_EQ(Notes(), "b.btn");
}

TEST_F(FrontEndTest, AScreenCanSwitchTheScreenSaverOffWhileItIsUp) {
  Script("{new DuviScreen awake (disable_screen_saver TRUE)}");
  Goto("awake");
  EXPECT_FALSE(ThePlatformMgr->ScreenSaver());
  Goto("home");
  EXPECT_TRUE(ThePlatformMgr->ScreenSaver());
}

TEST_F(FrontEndTest, TheMusicKeepsItsVolumeWhileTheMenusAreGone) {
  Script("{profile_mgr set_background_volume 1} {new UIScreen song}");
  Goto("song");
  Goto("home");
  EXPECT_EQ(TheSynth->Find<Fader>("background_music_level.fade")->GetVal(),
            ProfileMgr::SliderIxToDb(1));
}

TEST_F(FrontEndTest, TheDistantCrowdIsBackSoonAfterASong) {
  Script("{new UIScreen song}");
  Goto("song");
  RunSeconds(300);
  Goto("home");
  Script("{{meta meta_music} start}");
  const auto& crowd = *TheSynth->Find<Sfx>("distant_crowd.cue");
  EXPECT_TRUE(RunUntil([&] { return crowd.IsPlaying(); }, 55));
}

TEST_F(FrontEndTest, MusicNeverRepeatsOneOfTheLastThreeTracks) {
  std::vector<int> picks;
  for (int i = 0; i < 40; ++i) picks.push_back(Named<MetaPanel>("meta").PickLoopIndex(5));
  for (auto from = picks.begin(); from + 4 <= picks.end(); ++from) {
    EXPECT_EQ(std::set(from, from + 4), std::set({1, 2, 3, 4}));
  }
}

using InputGate = FrontEndTest;

TEST_F(InputGate, LetsThroughOnlyThoseWhoMayDrive) {
  VirtualPad& leader = Join("wii_guitar");
  VirtualPad& member = Join("wii_drums");
  VirtualPad& bystander = Plug("wii_guitar");
  const auto whoGetsThrough = [&] {
    for (VirtualPad* pad : {&leader, &member, &bystander}) Tap(*pad, kPadGreen);
    return Notes();
  };
  EXPECT_EQ(whoGetsThrough(), "press 1 press 2 press 3");
  TheInputMgr->SetLimit(kInputLimitLocalParticipants);
  EXPECT_EQ(whoGetsThrough(), "press 1 press 2");
  TheInputMgr->SetUser(TheDuviUserMgr->GetDuviUser(1));
  EXPECT_EQ(whoGetsThrough(), "press 2");
}

TEST_F(InputGate, LetsAndTellsEverybodyLeaveTheJukebox) {
  Join("wii_guitar");
  VirtualPad& bystander = Plug("wii_drums");
  TheInputMgr->SetLimit(kInputLimitLocalParticipants);
  EXPECT_FALSE(TheInputMgr->IsActiveAndConnected(kControllerDrum));
  Script("{gamemode set_mode jukebox}");
  EXPECT_TRUE(TheInputMgr->IsActiveAndConnected(kControllerDrum));
  Tap(bystander, kPadGreen);
  EXPECT_EQ(Notes(), "press 2");
}

TEST_F(InputGate, SwallowsTheBounceOfAStrum) {
  VirtualPad& pad = Plug("wii_guitar");
  Tap(pad, kPadDown);
  Tap(pad, kPadUp);
  EXPECT_EQ(Notes(), "press 1");
  RunSeconds(0.05f);
  Tap(pad, kPadUp);
  EXPECT_EQ(Notes(), "press 1");
}

TEST_F(InputGate, APadThatHasNoUserTakesOverAnIdleOne) {
  VirtualPad& player = Join("wii_guitar");
  for (int i = 0; i < 3; ++i) Plug("wii_drums");
  Tap(Plug("wii_guitar"), kPadGreen);
  Tap(player, kPadGreen);
  EXPECT_EQ(Notes(), "press 2 press 1");
}

TEST_F(InputGate, MissesASingersPad) {
  VirtualPad& pad = Join("wii_remote");
  TheInputMgr->SetLimit(kInputLimitLocalParticipants);
  pad.Set({});
  RunFrames(2);
  EXPECT_EQ(Notes(), "lost vocals");
}

TEST_F(InputGate, ReportsALostPadBehindASingerAndTakesASpareInItsPlace) {
  Join("wii_remote");
  VirtualPad& drums = Join("wii_drums");
  const int spare = Plug("wii_drums").PadNum();
  TheInputMgr->SetLimit(kInputLimitLocalParticipants);
  drums.Set({});
  RunFrames(2);
  EXPECT_EQ(Notes(), "lost 1 drum");
  TheDuviUI->DismissEvent();
  EXPECT_FALSE(TheDuviUI->HasEvent());
  EXPECT_EQ(JoypadGetUsersPadNum(1), spare);
}

TEST_F(InputGate, StaysShutForTheBusyPanelsShortestTime) {
  VirtualPad& pad = Plug("wii_guitar");
  Script("{network_busy_panel set_busy TRUE} {network_busy_panel set_busy FALSE}");
  RunSeconds(0.4f);
  Tap(pad, kPadGreen);
  EXPECT_EQ(Notes(), "");
  RunSeconds(0.2f);
  Tap(pad, kPadGreen);
  EXPECT_EQ(Notes(), "press 1");
}

TEST_F(FrontEndTest, AHeldButtonIsEitherATapOrAHold) {
  VirtualPad& pad = Plug("wii_guitar");
  Script(R"({new HeldButtonPanel held
              (held_buttons (kActionOption 0.5))
              (button_down {note tap})
              (on_button_held {note hold})}
            {new DuviScreen holding (panels held) (focus held)})");
  Goto("holding");
  for (const auto& [seconds, expected] : {std::pair(0.3f, "tap"), std::pair(1.5f, "hold")}) {
    pad.Press(kPadYellow);
    RunSeconds(seconds);
    pad.Release(kPadYellow);
    RunFrames(3);
    EXPECT_EQ(Notes(), expected);
  }
}

TEST_F(FrontEndTest, PlayersClaimSlotsAndGetReadyInThem) {
  VirtualPad& first = Plug("wii_guitar");
  VirtualPad& second = Plug("wii_drums");
  Script(R"({new UIPanel seats}
            {seats load TRUE}
            {new MultiFocusScreen lobby
              (panels seats)
              (player_panels
                (panel "seats")
                (slots left right)
                (type
                  (owner -1)
                  (player_num [owner])
                  (allow_button_msg TRUE)
                  (update TRUE)
                  (current_option {if_else {< [owner] 0} free taken}))
                (options
                  (free (button_down ($player) {set [owner] $player} {lobby update $this} TRUE))
                  (taken (init {note [slot] {+ [owner] 1}}) (is_ready TRUE))))})");
  SetScene("seats", "(PanelDir slot0) (PanelDir slot1)");
  Goto("lobby");
  Tap(second, kPadGreen);
  Tap(second, kPadGreen);
  EXPECT_EQ(Script("{lobby all_ready}"), 0);
  Tap(first, kPadGreen);
  EXPECT_EQ(Notes(), "left 2 right 1");
  EXPECT_EQ(Script("{lobby all_ready}"), 1);
}

TEST_F(FrontEndTest, HelpBarFollowsTheScreenAndYieldsToAnEvent) {
  Plug("wii_guitar");
  auto& bar = Named<HelpBarPanel>("helpbar");
  SetScene("helpbar", R"((Group "confirm.grp") (UILabel "confirm_text.lbl") (Trans "bar.trans")
    (TransAnim "rise.tnm" (trans "bar.trans") (trans_keys ((0 0 -64) 0) ((0 0 0) 100)))
    (Group "height.grp" (objects "rise.tnm")))");
  bar.Enter();
  const auto settledText = [&] {
    RunSeconds(0.5f);
    const bool showing = bar.FindInScene<RndGroup>("confirm.grp")->Showing();
    return showing ? bar.FindInScene<UILabel>("confirm_text.lbl")->TextToken() : Symbol();
  };
  EXPECT_EQ(settledText(), "");
  Script("{new DuviScreen tall (helpbar ((confirm play) (option sort)))}");
  Goto("tall");
  EXPECT_EQ(settledText(), "play");
  EXPECT_EQ(bar.GetHeightFrame(), 200);

  TheDuviUI->TriggerEvent("yielding");
  EXPECT_EQ(settledText(), "");
  TheDuviUI->TriggerEvent("firm");
  Script("{helpbar confirm later}");
  EXPECT_EQ(settledText(), "okay");
  EXPECT_EQ(bar.GetHeightFrame(), 100);
  TheDuviUI->DismissEvent();
  EXPECT_EQ(settledText(), "later");
  Script("{helpbar set_config ((min_height 0))}");
  EXPECT_EQ(settledText(), "");
  EXPECT_EQ(bar.FindInScene<RndTransformable>("bar.trans")->LocalXfm().v.z, -64);
}

TEST_F(FrontEndTest, NoticesShowInTurnAndTheFifthWaitingIsDropped) {
  SetScene("passive_messages_panel", R"((Group "appear.anim") (UILabel "message.lbl"))");
  Script("{foreach $text (a b c d e) {passive_messages_panel queue_message $text}}");
  const auto& panel = Named<UIPanel>("passive_messages_panel");
  String shown;
  for (RunSeconds(0.5f); panel.IsUp(); RunSeconds(1)) {
    shown += panel.FindInScene<UILabel>("message.lbl")->Text();
  }
  EXPECT_EQ(shown, "abcd");
}

using Utilities = FrontEndTest;

TEST_F(Utilities, AlphabeticalOrderIgnoresArticlesBracketsCaseAndAccents) {
  EXPECT_EQ(AlphaKeyStrCmp("The Wolves", "Tide", true), 1);
  EXPECT_EQ(AlphaKeyStrCmp("The Wolves", "Tide", false), -1);
  EXPECT_EQ(AlphaKeyStrCmp("\xC9t\xE9", "(ete", true), 0);
  EXPECT_EQ(CalculateAlphaKey("Them", true), "Them");
  EXPECT_EQ(CalculateAlphaKey("(The) \xC9", true), "The) E");
}

TEST_F(Utilities, AnswerScripts) {
  const std::pair<const char*, DataNode> kCases[] = {
      {"{fmt_money -5000}", "$-5,000"},
      {"{cnv_instrumenttoicon kazoo}", "_"},
      {"{get_font_char_from_controller_type 3}", ""},
      {"{gamemode set venues (blank_01 barn)} {random_venue}", "barn"},
      {"{gamemode set venues (blank_01)} {random_venue}", "blank_01"},
      {"{gamemode set venues ()} {random_venue}", ""},
      {"{get_coop_camera_flags 1 1 1 0 0 0 0 0 $shot $flags}", 0x3000},
      {"{sprint $shot $flags}", "NORMAL1010108"},
      {"{get_coop_camera_flags 0 0 1 0 0 0 1 0 $shot $flags} $flags", 0x20},
      {"{get_h2h_camera_flags 0 0 0 0 0 0 0 h2h_vocals $shot $flags} $shot", "NORMAL1001"},
      {"{get_h2h_camera_flags 1 0 0 1 0 0 0 h2h_drum $shot $flags} $shot", "NORMAL0100"},
      {"{get_h2h_camera_flags 1 1 0 1 1 0 0 h2h_guitar $shot $flags} $shot", "NORMAL0100"},
      {"{random_context ((a (weight 0)) (b (city x)) (c (not (mode_property is_solo 1))))}", "c"},
      {"{random_context ((a (and (or (song x)))))}", ""},
  };
  for (const auto& [script, answer] : kCases) EXPECT_EQ(Script(script), answer) << script;
}

TEST_F(Utilities, TipsAreDrawnByWeight) {
  Script("{seed_random_context 7} {set $tips ((light) (heavy (weight 30)))}");
  const int heavy =
      Script("{size {filter $i {range 0 1000} {== {random_context $tips} heavy}}}").Int();
  EXPECT_NEAR(heavy, 750, 50);
}

}  // namespace
