#include "e2e/menus/MenuTest.h"
#include "engine/char/clips/CharClip.h"
#include "engine/char/clips/CharDriver.h"
#include "engine/char/composite/CompositeCharacter.h"
#include "engine/char/outfit/OutfitConfig.h"
#include "engine/char/outfit/OutfitLoader.h"
#include "engine/system/SystemConfig.h"
#include "engine/ui/UIManager.h"
#include "engine/world/camera/CamShot.h"
#include "engine/world/camera/CameraManager.h"
#include "engine/world/venue/WorldDir.h"
#include "game/band/characters/CharCache.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/users/DuviUserMgr.h"

namespace {

class Characters : public MenuTest {
 protected:
  static TourCharLocal& Own() { return *Owner().GetAllChars().front(); }

  /// What the first user's loaded character has on.
  static String Worn(Symbol category) {
    const auto* found = TheCharCache->Loaded(0)->GetOutfitLoader()->FindCategory(category);
    return found->OutfitName(found->Current()).Str();
  }

  /// A picture of the fitting room takes several frames.
  void Look(std::string_view name) {
    RunSeconds(0.4f);
    Game().SetDrawing(true);
    RunFrames(6);
    Game().SetDrawing(false);
    Screenshot(MakeString("menus/%s", name));
  }
  static bool ShowsSleeves() {
    return Script(R"({with {fitting character}
                      {|| {exists "sleeve_L.mesh"} {exists "torso_sleeve_L.mesh"}}})")
        .Bool();
  }
  /// Moves down the open list.
  void TryOn(Symbol outfit) {
    const auto underCursor = [] { return Script("{$outfit_panel focus_outfit}").Sym(); };
    for (int i = 0; i < 8 && underCursor() != outfit; ++i) {
      mPlayers.empty() ? Key("Down") : Press(Leader(), {kPadDown});
    }
    ASSERT_EQ(underCursor(), outfit);
  }
  /// Ends in the new character's menu.
  void CreateByPad() {
    Choose({"main_band", "main_char_create", "char_female", "char_finish"});
    Press(Leader(), {kPadGreen});
    ASSERT_EQ(Screen(), "char_menu_screen");
  }
};

TEST_F(Characters, OneIsMadeAndShopsOnTheKeyboard) {
  Start(true);
  Choose({"main_band", "main_characters"});
  ASSERT_EQ(Screen(), "charcreator_gender_screen");
  Key("F2");
  EXPECT_FALSE(Script("{duvi_ui has_event}").Bool()) << "The keyboard stays what it is";
  Look("creator_gender");
  Choose({"char_male"});
  Look("creator_menu");
  Choose({"char_clothes"});
  Look("creator_categories");
  Choose({"category_facehair"});
  TryOn("beard");
  Keys({"Return", "Right"});
  Look("creator_color");
  Keys({"Return", "Escape"});
  EXPECT_EQ(Worn("facehair"), "beard");

  Choose({"char_looks", "height"});
  Keys({"Right", "Down", "Left"});
  Look("creator_looks");
  Key("Escape");
  Choose({"char_ink"});
  Keys({"Down", "Down"});
  EXPECT_EQ(Text("ink.lbl"), "Stars");
  Look("creator_ink");
  EXPECT_FALSE(ShowsSleeves());
  Key("Return");
  EXPECT_EQ(ShowsSleeves(), Worn("torso") != "tank");
  Choose({"char_finish"});
  Keys({"B", "O", "Return"});

  ASSERT_EQ(Owner().NumChars(), 1);
  EXPECT_EQ(Own().CharName(), "bo");
  EXPECT_EQ(Own().Height(), 1);
  EXPECT_EQ(Own().Weight(), 0.25f);
  EXPECT_EQ(Own().TattooPrefab(), "torso_tattoo_stars");
  EXPECT_TRUE(Own().HasOutfit("facehair", "beard"));
  Look("char_menu");

  Choose({"char_shop", "category_torso"});
  TryOn("jacket");
  Key("Return");
  EXPECT_EQ(Screen(), "shop_screen");
  Look("shop_too_dear");
  Keys({"Up", "Return", "Return", "Return"});
  Look("shop_confirm");
  Key("Return");
  EXPECT_EQ(Own().Money(), 50);
  EXPECT_EQ(Own().SelectedOutfit("torso"), "waistcoat");
  EXPECT_EQ(Script("{with shop_panel {{DuviHighlight.hlit trans_parent} name}}").Str(),
            "torso.btn");
  Choose({"category_bass"});
  Key("X");
  Look("shop_bass");
  Keys({"Escape", "Escape"});

  Choose({"char_closet", "category_torso"});
  EXPECT_EQ(Worn("torso"), "waistcoat") << "What was bought hangs in the closet";
  Look("closet_bought");
  Keys({"Escape", "Escape"});

  Choose({"char_rename"});
  Script("{text_entry_panel offer \"BO\" 16} {text_entry_panel submit}");
  Settle();
  EXPECT_EQ(Own().CharName(), "BO") << "Its own name is not taken";
  Choose({"char_rename"});
  Keys({"A", "L", "Return", "Escape"});
  EXPECT_EQ(Text("who.lbl"), "al");
  Look("char_list");
  Key("Return");
  Choose({"char_delete", "char_retire"});
  EXPECT_EQ(Screen(), "main_screen");
  EXPECT_EQ(Owner().NumChars(), 0);
}

TEST_F(Characters, ADressedCharacterIsThereAfterARestartAndIsPaidForASong) {
  Start();
  Arrive(kTrackGuitar);
  CreateByPad();
  Choose({"char_shop", "category_glasses"});
  TryOn("shades");
  Press(Leader(), {kPadGreen, kPadDown, kPadDown});
  const int color = Own().OutfitColor("glasses", "shades", 0);
  EXPECT_EQ(color, 2);
  Press(Leader(), {kPadGreen, kPadGreen, kPadGreen, kPadRed});
  ASSERT_EQ(Screen(), "char_menu_screen");
  const String name = Own().CharName();

  mPlayers.clear();
  Quit();
  Start();
  Arrive(kTrackGuitar);
  ASSERT_EQ(Owner().NumChars(), 1);
  EXPECT_EQ(Own().CharName(), name);
  EXPECT_EQ(Own().Money(), 100);
  Choose({"main_play"});
  Press(Leader(), {kPadGreen});
  ASSERT_EQ(Screen(), "char_select_screen");
  Look("char_select_solo");
  Press(Leader(), {kPadGreen, kPadGreen});
  AcceptSetup();
  EXPECT_EQ(TheCharCache->Requested(0), &Own());
  EXPECT_EQ(Worn("glasses"), "shades");
  EXPECT_EQ(TheCharCache->Loaded(0)->FindOutfitConfig("glasses")->ColorIndex(0), color);
  Look("char_on_stage");
  PlayUntil("results_screen");
  Settle();
  Look("char_results");
  EXPECT_EQ(Own().Money(), 100 + 30 * Script("{results_panel get stars}").Int());
}

TEST_F(Characters, WhatIsNotConfirmedIsUndone) {
  Start();
  Arrive(kTrackDrum);
  CreateByPad();
  const Symbol top = Own().SelectedOutfit("torso");
  const int color = Own().OutfitColor("torso", top, 0);

  Choose({"char_closet", "category_torso"});
  Press(Leader(), {kPadGreen, kPadRight, kPadGreen, kPadRight});
  EXPECT_EQ(Own().OutfitColor("torso", top, 0), color + 1);
  Press(Leader(), {kPadRed, kPadRed});
  EXPECT_EQ(Screen(), "closet_screen");
  EXPECT_EQ(Own().OutfitColor("torso", top, 0), color);
  Press(Leader(), {kPadRed});
  Choose({"category_drum"});
  Look("closet_drums");
  Press(Leader(), {kPadRed, kPadRed});

  Choose({"char_shop", "category_torso"});
  TryOn("waistcoat");
  Press(Leader(), {kPadGreen, kPadGreen, kPadGreen, kPadRed});
  EXPECT_EQ(Worn("torso"), "waistcoat");
  Press(Leader(), {kPadRed});
  EXPECT_EQ(Worn("torso"), top.Str());
  EXPECT_EQ(Own().Money(), 300);

  // With nothing stored, undoing takes nothing off; the snapshot still has the last word.
  Choose({"category_torso"});
  TryOn("jacket");
  Script("{shop_panel clear_outfit} {shop_panel undo_outfit}");
  EXPECT_EQ(Own().SelectedOutfit("torso"), "jacket");
  Script("{ui reset_screen main_screen}");
  Settle();
  EXPECT_EQ(Own().SelectedOutfit("torso"), top);
}

TEST_F(Characters, LookingThroughAListChangesNothingElse) {
  Start();
  Arrive(kTrackDrum);
  Choose({"main_band", "main_char_create", "char_male", "char_clothes", "category_facehair"});
  TryOn("goatee");
  Press(Leader(), {kPadGreen, kPadGreen});
  Script("{fitting set_look eyebrow_color_index 5}");
  const String head = Worn("heads");
  const String hair = Worn("hair");
  for (const char* category : {"category_heads", "category_hair"}) {
    Choose({category});
    Press(Leader(), {kPadDown, kPadDown});
    EXPECT_EQ(Worn("facehair") == "none", category == String("category_heads"));
    Press(Leader(), {kPadRed});
  }
  EXPECT_EQ(Worn("heads"), head);
  EXPECT_EQ(Worn("hair"), hair);
  EXPECT_EQ(Worn("facehair"), "goatee");
  EXPECT_EQ(Script("{fitting look eyebrow_color_index}"), 5);

  Choose({"category_hair"});
  TryOn("cloud");
  const auto swatches = [] {
    return Script("{{{outfit_color_panel loaded_dir} find color.lst} num_display}").Int();
  };
  Press(Leader(), {kPadGreen});
  const int hairColors = swatches();
  Press(Leader(), {kPadGreen});
  EXPECT_GT(swatches(), hairColors);
}

TEST_F(Characters, GoingHomeFromTheColourStepLeavesNothingBeneath) {
  Start();
  Arrive(kTrackDrum);
  CreateByPad();
  Choose({"char_closet", "category_torso"});
  Press(Leader(), {kPadGreen});
  ASSERT_EQ(Screen(), "outfit_color_screen");
  Script("{band go_home}");
  Settle();
  ASSERT_EQ(Screen(), "main_screen");
  EXPECT_EQ(TheUI->BottomScreen(), TheUI->CurrentScreen());
  Choose({"main_characters"});
  Press(Leader(), {kPadGreen});
  Choose({"char_closet", "category_torso"});
  EXPECT_EQ(Screen(), "closet_screen");
}

TEST_F(Characters, SomebodyElseCanLeaveWhenTheSingersControllerHasGone) {
  Start();
  Arrive(kTrackVocals);
  Arrive(kTrackDrum);
  Choose({"main_band", "main_char_create"});
  ASSERT_EQ(Screen(), "charcreator_gender_screen");
  mPlayers.pop_front();
  Settle();
  EXPECT_EQ(Script("{duvi_ui current_event}").Sym(), "pad_lost");
  Look("creator_pad_lost");
  Press(Leader(), {kPadRed});
  EXPECT_EQ(Screen(), "main_screen");
}

TEST_F(Characters, ClosingTheWindowAfterConfirmingAColourIsNoFault) {
  Start();
  Arrive(kTrackDrum);
  CreateByPad();
  Choose({"char_closet", "category_torso"});
  Press(Leader(), {kPadGreen, kPadGreen});
  ASSERT_EQ(Screen(), "outfit_color_screen");
  Tap(Leader(), kPadGreen);
  ASSERT_TRUE(RunUntil([] { return TheUI->InTransition(); }));
  mPlayers.clear();
  Quit();
}

TEST_F(Characters, WhatIsOnlyTriedOnIsNotKeptWhenTheWindowIsClosed) {
  for (const char* tried : {"waistcoat", "tattoo"}) {
    Start();
    Arrive(kTrackDrum);
    if (Owner().NumChars() == 0) CreateByPad();
    const Symbol top = Own().SelectedOutfit("torso");
    const Symbol tattoo = Own().TattooPrefab();
    if (Screen() != "char_menu_screen") {
      Choose({"main_band", "main_characters"});
      Press(Leader(), {kPadGreen});
    }
    if (tried == String("tattoo")) {
      Choose({"char_ink"});
      Press(Leader(), {kPadDown, kPadDown});
      EXPECT_NE(Own().TattooPrefab(), tattoo);
    } else {
      Choose({"char_shop", "category_torso"});
      TryOn(tried);
    }
    Own().Earn(1);

    mPlayers.clear();
    Quit();
    Start();
    EXPECT_EQ(Own().SelectedOutfit("torso"), top);
    EXPECT_EQ(Own().TattooPrefab(), tattoo);
    Quit();
  }
}

TEST_F(Characters, LeavingBeforeTheDressingRoomHasLoadedChangesNothing) {
  Start();
  Arrive(kTrackVocals);
  CreateByPad();
  const String name = Own().CharName();
  Press(Leader(), {kPadRed});
  Script("{ui goto_screen char_menu_screen} {ui goto_screen main_screen}");
  Settle();
  EXPECT_EQ(Own().CharName(), name);
  EXPECT_TRUE(Own().Valid());
}

TEST_F(Characters, AGroupIsBoughtWholeAndRemembersItsVariant) {
  Start();
  Arrive(kTrackGuitar);
  const DataArrayPtr changes = Script(R"((
    (groups (lens (cost 100)))
    (outfits (none) (lens_b) (lens_a))
    (create_path ($outfit $category)
      {switch $outfit (lens_a owlish) (lens_b shades) ((anchor garage ball) none) $outfit})))")
                                   .Array();
  DataArray* wardrobe = SystemConfig("objects", "OutfitLoader", "types", "female");
  for (const int i : {0, 1})
    wardrobe->FindArray("category", "glasses")->Insert(1, changes->Node(i));
  wardrobe->Insert(1, changes->Node(2));
  CreateByPad();

  Choose({"char_shop", "category_glasses"});
  EXPECT_EQ(Worn("glasses"), "lens_b");
  Press(Leader(), {kPadGreen, kPadUp});
  ASSERT_EQ(Screen(), "group_select_screen");
  EXPECT_EQ(Worn("glasses"), "lens_a");
  Look("shop_variants");
  Press(Leader(), {kPadGreen, kPadRed});
  EXPECT_EQ(Screen(), "group_select_screen");
  Press(Leader(), {kPadGreen, kPadGreen, kPadGreen, kPadGreen});
  EXPECT_EQ(Own().Money(), 200);
  EXPECT_TRUE(Own().HasOutfit("glasses", "lens_b"));
  Own().SelectOutfit(nullptr, "glasses", "none");
  Own().SelectOutfitGroup(nullptr, "glasses", "lens");
  EXPECT_EQ(Own().SelectedOutfit("glasses"), "lens_a");
}

TEST_F(Characters, PlayersCannotChooseTheSameCharacter) {
  Start();
  Arrive(kTrackGuitar);
  CreateByPad();
  Press(Leader(), {kPadRed, kPadRed, kPadRed});
  for (const TrackType part : {kTrackDrum, kTrackGuitar, kTrackVocals}) Arrive(part);
  Choose({"main_play"});
  for (size_t i = 1; i < mPlayers.size(); ++i) Press(mPlayers[i].Pad(), {kPadGreen});
  Press(Leader(), {kPadGreen});
  ASSERT_EQ(Screen(), "char_select_screen");

  Press(mPlayers[1].Pad(), {kPadGreen});
  Look("char_select_band");
  for (const size_t i : {0, 2, 3}) Press(mPlayers[i].Pad(), {kPadGreen});
  EXPECT_EQ(Screen(), "song_select_screen");
  std::set<CharData*> cast;
  for (const DuviUser* user : TheDuviUserMgr->GetLocalParticipants()) cast.insert(user->GetChar());
  EXPECT_EQ(cast.size(), 4u);
  EXPECT_EQ(TheDuviUserMgr->GetDuviUser(1)->GetChar(), &Own());
}

TEST_F(Characters, OfTwoPlayersWhoConfirmTheSameOneTogetherTheSecondGoesOnChoosing) {
  Start();
  Arrive(kTrackGuitar);
  CreateByPad();
  Press(Leader(), {kPadRed, kPadRed});
  Choose({"main_char_create", "char_female"});
  EXPECT_EQ(Script("{creator_menu_panel focus_name}").Str(), "char_clothes.btn");
  Press(Leader(), {kPadRed, kPadRed, kPadRed});
  VirtualPad& friendly = Arrive(kTrackDrum).Pad();
  Choose({"main_play"});
  Press(friendly, {kPadGreen});
  Press(Leader(), {kPadGreen});
  ASSERT_EQ(Screen(), "char_select_screen");
  for (int row = 0; row < 12; ++row) {
    for (Bot& player : mPlayers) Tap(player.Pad(), kPadUp);
  }
  RunSeconds(1);

  for (Bot& player : mPlayers) player.Pad().Press(kPadGreen);
  RunFrames(1);
  for (Bot& player : mPlayers) player.Pad().Release(kPadGreen);
  Settle();
  EXPECT_EQ(Screen(), "char_select_screen");
  EXPECT_EQ(TheDuviUserMgr->GetDuviUser(0)->GetChar(), &Own());
  EXPECT_FALSE(TheDuviUserMgr->GetDuviUser(1)->HasChar());
  RunSeconds(1);
  Press(friendly, {kPadGreen});
  EXPECT_EQ(Screen(), "song_select_screen");
}

TEST_F(Characters, AnybodyIsSomebodyElseInEachBandAndStaysThatWhenItComesBack) {
  Start();
  for (const TrackType part : {kTrackGuitar, kTrackDrum, kTrackVocals, kTrackBass}) Arrive(part);
  const auto faces = [] {
    std::vector<const CharData*> all;
    for (int user = 0; user < kMaxUsers; ++user) all.push_back(TheCharCache->Requested(user));
    return all;
  };
  std::set<const CharData*> leadersFaces;
  for (int band = 0; band < 4; ++band) {
    Script("{band go_home}");
    Settle();
    Choose({"main_play"});
    for (size_t i = 1; i < mPlayers.size(); ++i) Press(mPlayers[i].Pad(), {kPadGreen});
    Press(Leader(), {kPadGreen});
    ASSERT_EQ(Screen(), "char_select_screen");
    const auto shown = faces();
    EXPECT_EQ(std::set(shown.begin(), shown.end()).size(), 4u);
    leadersFaces.insert(shown.front());
  }
  EXPECT_GT(leadersFaces.size(), 1u);

  const auto chosen = faces();
  for (int time = 0; time < 2; ++time) {
    BeAnybody();
    ASSERT_EQ(Screen(), "song_select_screen");
    for (int user = 0; user < kMaxUsers; ++user) {
      EXPECT_EQ(TheDuviUserMgr->GetDuviUser(user)->GetChar(), chosen[user]);
    }
    Press(Leader(), {kPadRed});
    RunSeconds(0.5f);
    Press(Leader(), {kPadGreen});
  }
}

TEST_F(Characters, RivalsInADuelStandSideBySide) {
  Start();
  Arrive(kTrackDrum);
  CreateByPad();
  Press(Leader(), {kPadRed, kPadRed, kPadRed});
  VirtualPad& rival = Arrive(kTrackDrum).Pad();
  Choose({"main_versus", "score_duel"});
  Press(rival, {kPadGreen, kPadGreen, kPadDown});
  ASSERT_EQ(Screen(), "char_select_screen");
  Look("char_select_duel");
  for (const int slot : {0, 1}) {
    const DataNode shown =
        Script(MakeString("{with practice_space_panel {hth%d.pxy proxy_dir}}", slot));
    EXPECT_EQ(shown.Obj<CompositeCharacter>(),
              TheCharCache->Loaded(TheDuviUserMgr->GetPlayerFromSlot(slot)));
  }
  EXPECT_NE(TheCharCache->Requested(0), TheCharCache->Requested(1));
}

TEST_F(Characters, TurningGoesRoundTheViewsAndEachAttitudeCanBeShown) {
  Start();
  Arrive(kTrackVocals);
  CreateByPad();
  for (const char* view : {"body_1.shot", "body_2.shot", "body.shot"}) {
    Press(Leader(), {kPadYellow});
    Look("dressing_room_turned");
    EXPECT_EQ(TheWorld->GetCameraManager().CurrentShot()->Name(), view);
  }
  Choose({"char_looks", "attitude"});
  Press(Leader(), {kPadRight, kPadRed, kPadRed});
  EXPECT_EQ(Own().GetAttitude(), kCharBanger);

  Press(Leader(), {kPadRed});
  Choose({"main_char_create", "char_male", "char_looks", "attitude"});
  EXPECT_EQ(TheCharCache->Loaded(0)->GetAttitude(), kCharDramatic);
  EXPECT_THAT(TheCharCache->Loaded(0)->Driver()->FirstPlayingClip()->Name(),
              testing::HasSubstr("attitude"));
}

}  // namespace
