// A long evening with friends who press whatever they like. Each step of it is picked at random
// from a table, and after each a list of rules must hold. docs/menus.md says how to play one.

#include <map>
#include <set>

#include "backend/BackEndServer.h"
#include "backend/settings/BattleSettings.h"
#include "e2e/menus/MenuTest.h"
#include "e2e/menus/PageRules.h"
#include "e2e/menus/RandomEvening.h"
#include "engine/obj/TaskMgr.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/system/data/DataFile.h"
#include "engine/ui/UIManager.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/overlays/HelpBarPanel.h"
#include "game/menus/save/SaveScreen.h"
#include "game/menus/shell/InputMgr.h"
#include "game/net/support/LocalBackEnd.h"
#include "game/play/player/Player.h"
#include "game/play/session/Game.h"
#include "game/play/session/GamePanel.h"
#include "platform/input/VirtualDevice.h"
#include "support/audio/Singer.h"
#include "support/backend/OwnPorts.h"

namespace {

constexpr int kMaxPlayers = 4;
/// Dialogs need to be seen now and then, since they take no input before.
constexpr int kFramesPerPicture = 10;
constexpr TrackType kParts[] = {kTrackGuitar, kTrackGuitar, kTrackBass, kTrackDrum, kTrackVocals};
constexpr JoypadButton kMoves[] = {kPadDown, kPadDown, kPadDown, kPadUp, kPadLeft, kPadRight};
constexpr JoypadButton kButtons[] = {kPadGreen, kPadRed,  kPadYellow, kPadBlue,  kPadOrange,
                                     kPadUp,    kPadDown, kPadLeft,   kPadRight, kPadStart};

/// What the players have won, bought and made, by name.
using Belongings = std::map<String, int>;

class Evening : public MenuTest, protected RandomEvening {
 protected:
  struct Step {
    /// How often it is picked, beside the others.
    int weight;
    const char* what;
    void (Evening::*take)();
  };
  struct Rule {
    const char* what;
    bool (Evening::*holds)();
  };
  static const Step kSteps[];
  static const Rule kRules[];

  ~Evening() override {
    mBackEnd.reset();
    mBand.clear();
  }

  void Open() {
    Log("Evening %d\n", mSeed);
    Launch({"--width", "64", "--height", "36", "--seed", std::to_string(mSeed)}, HasKeyboard());
    Game().SetDrawing(false);
    if (mSeed % 3 == 0) StartService();
    mBelongings = Count();
  }

  /// Its battles are for a band, so they have one.
  void StartService() {
    mBackEnd.emplace();
    OpenBattles(*mBackEnd->operator->(), *DataReadFile("config/battles.dta"));
    if (Owner().NumBands() > 0) return;
    Owner().AddNewDuvi(std::make_unique<TourDuviLocal>("The Testers", "neonvale"));
    TheTour->ChooseDuvi(Owner().GetDuvi(0));
  }

  void Take(int number);
  void CheckRules();

  // The steps. In a song, those that only move through the menus play on.

  void Confirm() {
    if (IsInSong()) return Play(60);
    Tap(Somebody(), kPadGreen);
  }
  void GoBack() { Tap(Somebody(), kPadRed); }
  void Move() {
    if (IsInSong()) return Play(60);
    VirtualPad& pad = Somebody();
    for (int left = 1 + Pick(6); left > 0; --left) TapAndLook(pad, AnyOf(kMoves));
  }
  void PressAnything() { Tap(Somebody(), AnyOf(kButtons)); }
  void PressStart() { Tap(Somebody(), kPadStart); }
  void AllConfirm() {
    if (IsInSong()) return Play(60);
    for (const auto& player : mBand) TapAndLook(player->Pad(), kPadGreen);
  }
  void LookAround() { Live(60 * Pick(15)); }

  void ChooseFromTheMainMenu() {
    GoHome();
    for (int menu = 0; menu < 2; ++menu) {
      VirtualPad& pad = Somebody();
      for (int rows = Chance(2) ? 0 : Pick(8); rows > 0; --rows) TapAndLook(pad, kPadDown);
      TapAndLook(pad, kPadGreen);
    }
  }
  void PickASetList() {
    if (Screen() != "song_select_screen") return AllConfirm();
    for (const JoypadButton button : {kPadUp, kPadUp, kPadGreen, kPadGreen, kPadDown, kPadGreen}) {
      TapAndLook(Somebody(), button);
    }
  }
  void Type() {
    if (!HasKeyboard()) return Move();
    constexpr const char* kKeys[] = {"Return", "Escape", "Backspace", "Up", "Down",
                                     "A",      "M",      "F2",        "F3", "Space"};
    for (int left = 1 + Pick(4); left > 0; --left) TapKey(AnyOf(kKeys));
  }

  void SetOut() {
    if (IsHome()) ChooseFromTheMainMenu();
    for (int rounds = 10; rounds > 0 && !IsInSong() && !IsHome(); --rounds) AllConfirm();
  }
  void PauseAndChoose() {
    if (!IsInSong()) return SetOut();
    VirtualPad& pad = Somebody();
    TapAndLook(pad, kPadStart);
    for (int rows = Pick(5); rows > 0; --rows) TapAndLook(pad, kPadDown);
    TapAndLook(pad, kPadGreen);
  }

  void PlayToTheEnd() { IsInSong() ? Play(400) : AllConfirm(); }
  void FailAndTryAgain() {
    if (!IsInSong()) return SetOut();
    for (const auto& player : mBand) player->SetIdle(true);
    Play(120);
    for (const auto& player : mBand) player->SetIdle(false);
    AllConfirm();
  }
  void PlayBadly() {
    if (!IsInSong()) return AllConfirm();
    for (const auto& player : mBand) player->SetIdle(!Chance(3));
    Play(60);
    for (const auto& player : mBand) player->SetIdle(false);
  }

  void Come() {
    if (mBand.size() < kMaxPlayers) mBand.push_back(std::make_unique<Bot>(AnyOf(kParts)));
    Live(1);
  }
  void Leave() {
    if (!mBand.empty()) mBand.erase(mBand.begin() + Pick(mBand.size()));
    Live(1);
  }
  void AllLeave() {
    mBand.clear();
    Live(1);
  }
  void SwapInstruments() {
    Leave();
    Come();
  }
  void PullMicrophone() {
    for (const auto& player : mBand) player->UnplugMicrophone();
  }

  void PressSeveralAtOnce() {
    VirtualPad& pad = Somebody();
    const JoypadButton buttons[] = {AnyOf(kButtons), AnyOf(kButtons), AnyOf(kButtons)};
    for (const JoypadButton button : buttons) pad.Press(button);
    Live(1 + Pick(3));
    for (const JoypadButton button : buttons) pad.Release(button);
    Live(1);
  }
  void AllPressAtOnce() {
    for (const auto& player : mBand) player->Pad().Tap(Chance(2) ? kPadGreen : AnyOf(kButtons));
    Live(1);
  }
  void ConfirmAndGoBackAtOnce() {
    Tap(Somebody(), kPadGreen);
    Live(Pick(8));
    Tap(Somebody(), kPadRed);
  }
  void ConfirmAndLeaveAtOnce() {
    Tap(Somebody(), kPadGreen);
    Live(Pick(40));
    Leave();
  }
  void HoldAButton() {
    VirtualPad& pad = Somebody();
    const JoypadButton button = AnyOf(kButtons);
    pad.Press(button);
    Live(120);
    pad.Release(button);
    Live(1);
  }
  void Drum() {
    for (int left = 30; left > 0; --left) Tap(Somebody(), AnyOf(kButtons));
  }

  void GoHome() {
    EXPECT_TRUE(CanGoHome()) << "Nobody gets back to the main menu";
    Live(60);  // The game may save.
    for (const auto& player : mBand) {
      const UIComponent* before = TheUI->FocusComponent();
      for (const JoypadButton way : {kPadDown, kPadUp}) {
        if (TheUI->FocusComponent() == before) TapAndLook(player->Pad(), way);
      }
      EXPECT_NE(TheUI->FocusComponent(), before) << "A controller has no effect";
    }
  }
  void Reopen() {
    const bool saves = SaveScreen::AutosaveIsEnabled();
    const Belongings before = Count();
    mBand.clear();
    mBackEnd.reset();
    Quit();
    Open();
    EXPECT_TRUE(RunUntil([] { return Screen() == "title_screen"; }));
    if (saves) {
      EXPECT_EQ(Count(), before);
    }
  }

  // The rules

  bool IsQuiet() {
    const std::vector<String> warnings = mWarnings.Take();
    for (const String& warning : warnings) Log("     %s\n", warning);
    return warnings.empty();
  }
  bool ComesToRest() {
    return RunUntil([] { return !TheUI->InTransition() && !Script("{session is_busy}").Bool(); });
  }
  bool AgreesWithItself() {
    constexpr float kLongestAnswerSeconds = 10;  // Of the service, for a page that waits for it.
    String fault;
    const auto isSo = [&] { return (fault = FaultOfPage()).empty(); };
    if (RunUntil(isSo, kLongestAnswerSeconds)) return true;
    Log("     %s\n", fault);
    return false;
  }
  /// Or else a dialog asks for it.
  bool HasEachPlayersController() {
    const auto isThere = [](const DuviUser* user) { return user->IsJoypadConnected(); };
    return Screen() != "game_screen" || !IsAtRest() ||
           std::ranges::all_of(TheDuviUserMgr->GetLocalParticipants(), isThere);
  }
  bool GoesOnWithTheSong() {
    const auto isPlaying = [] {
      return Screen() == "game_screen" && IsAtRest() && !TheGamePanel->IsGameOver();
    };
    if (!isPlaying()) return true;
    const float before = TheTaskMgr->VideoSeconds();
    Live(30);
    return !isPlaying() || TheTaskMgr->VideoSeconds() != before;
  }
  /// In demo mode there are none to keep, and after it they are loaded again.
  bool KeepsItsScores() {
    if (!SaveScreen::AutosaveIsEnabled() || Screen() == "save_screen") return true;
    const Belongings before = std::exchange(mBelongings, Count());
    return std::ranges::all_of(before, [&](const auto& item) {
      return !item.first.starts_with("Best") || mBelongings[item.first] >= item.second;
    });
  }
  /// A few pages change the help as they go.
  bool SaysWhichKeysWork() {
    static const std::set<String> kOwnHelp{
        "battle_screen",      "board_screen",   "calibration_screen", "login_screen",
        "matchmaking_screen", "options_screen", "save_screen"};
    const auto place = [] { return Screen() + Script("{duvi_ui current_event}").Str(); };
    const String before = place();
    Live(40);
    if (TheUI->InTransition() || place() != before || kOwnHelp.contains(Screen())) return true;
    Vtn::Object* dialog = ObjectDir::sMainDir->FindObject("event_dialog_panel");
    const bool hasEvent = Script("{duvi_ui has_event}").Bool();
    const DataArrayPtr help = HelpBarPanel::ConfigOf(
        hasEvent ? dialog : static_cast<Vtn::Object*>(TheUI->CurrentScreen()));
    const auto isShown = [&](Symbol key) {
      const auto* group = HelpBarPanel::sInstance->FindInScene<RndGroup>(MakeString("%s.grp", key));
      return group->Showing() == (help->FindArray(key, false) != nullptr);
    };
    return !help || !MayAnybodyDrive() || (isShown("confirm") && isShown("cancel"));
  }

 private:
  static bool MayAnybodyDrive() {
    constexpr ControllerType kTypes[] = {kControllerDrum, kControllerGuitar, kControllerVocals};
    return std::ranges::any_of(
        kTypes, [](ControllerType type) { return TheInputMgr->IsActiveAndConnected(type); });
  }
  static bool IsAtRest() { return !Script("{|| {ui in_transition} {duvi_ui has_event}}").Bool(); }
  static bool IsHome() { return Screen() == "main_screen" && IsAtRest(); }
  static bool IsInSong() { return TheGame && !TheGame->IsPaused(); }

  bool HasKeyboard() const { return mSeed % 2 == 1; }

  /// Somebody has to be there, and the first to come presses most.
  VirtualPad& Somebody() {
    if (mBand.empty()) Come();
    return mBand[Chance(2) ? Pick(mBand.size()) : 0]->Pad();
  }

  void Live(int frames) {
    for (; frames > 0 && !Game().ShouldExit(); --frames) {
      Game().SetDrawing(++mFrames % kFramesPerPicture == 0);
      RunFrames(1);
    }
    Game().SetDrawing(false);
  }
  void TapAndLook(VirtualPad& pad, JoypadButton button) {
    Tap(pad, button);
    Live(10);
    EXPECT_TRUE(ComesToRest());
  }

  void TapKey(const char* key) {
    for (const bool down : {true, false}) {
      platform::SimulateKey(key, down);
      Live(2);
    }
  }

  void Play(int seconds) {
    const String screen = Screen();
    for (int left = seconds * 60; left > 0 && Screen() == screen && TheGame; --left) {
      for (const Player* player : TheGame->GetActivePlayers()) {
        for (const auto& bot : mBand) {
          if (bot->Pad().PadNum() == player->GetUser()->GetPadNum()) bot->Play(*player);
        }
      }
      Live(1);
    }
  }

  /// They go back for as long as that leads anywhere, and else try the last row of a pause menu.
  bool CanGoHome() {
    constexpr int kMaxFrames = 60 * 60;
    const int start = mFrames;
    String place;
    for (int tries = 0; mFrames < start + kMaxFrames && !IsHome(); ++tries) {
      if (const String now = WhereTheyAre(); now != place) {
        place = now;
        tries = 0;
      }
      Somebody();
      for (const auto& player : mBand) {
        if (tries % 6 == 5 && !IsHome()) TapAndLook(player->Pad(), kPadStart);
        if (Screen().ends_with("pause_screen")) {
          for (const JoypadButton button : {kPadUp, kPadGreen}) TapAndLook(player->Pad(), button);
        }
        if (!IsHome()) TapAndLook(player->Pad(), kPadRed);
        // A band mate's way back would answer the host's question with no.
        if (Script("{duvi_ui current_event}").Sym() == "remote_exit") {
          TapAndLook(player->Pad(), kPadGreen);
        }
      }
      if (HasKeyboard()) GoHomeByKeyboard();
    }
    return IsHome();
  }
  void GoHomeByKeyboard() {
    if (Screen().ends_with("pause_screen")) {
      for (const char* key : {"Up", "Return"}) TapKey(key);
    }
    if (!IsHome()) TapKey("Escape");
  }

  static Belongings Count() {
    Belongings all;
    for (const Symbol song : {"papersatellites", "slowneon", "ironweather"}) {
      for (int part = 0; part <= kTrackNone; ++part) {
        all[MakeString("Best of %s, %d", song, part)] =
            Owner().GetSongHighScore(song, static_cast<TrackType>(part));
      }
    }
    for (const auto& character : Owner().GetAllChars()) {
      all["Money of " + character->CharName()] = character->Money();
    }
    for (int band = 0; band < Owner().NumBands(); ++band) {
      all["Fans of " + Owner().GetDuvi(band)->DuviName()] = Owner().GetDuvi(band)->Fans();
    }
    return all;
  }

  String WhereTheyAre() const {
    return MakeString("%s %s, %s, %d controllers, %d players", Screen(),
                      Script("{duvi_ui current_event}").Str(),
                      Script("{gamemode get game_mode}").Str(), static_cast<int>(mBand.size()),
                      Script("{gamecfg get_num_participants}").Int());
  }

  std::vector<std::unique_ptr<Bot>> mBand;
  std::optional<LocalBackEnd> mBackEnd;
  Belongings mBelongings;
  int mFrames = 0;
};

const Evening::Step Evening::kSteps[] = {
    {30, "Somebody confirms", &Evening::Confirm},
    {12, "All confirm in turn", &Evening::AllConfirm},
    {15, "Somebody looks through the rows", &Evening::Move},
    {8, "Somebody goes back", &Evening::GoBack},
    {5, "Somebody presses anything", &Evening::PressAnything},
    {4, "Somebody presses Start", &Evening::PressStart},
    {4, "They look around", &Evening::LookAround},

    {6, "Somebody chooses from the main menu", &Evening::ChooseFromTheMainMenu},
    {4, "They pick a set list", &Evening::PickASetList},
    {4, "Somebody types", &Evening::Type},

    {8, "They set out", &Evening::SetOut},
    {6, "Somebody pauses, and chooses", &Evening::PauseAndChoose},
    {12, "They play to the end", &Evening::PlayToTheEnd},
    {3, "They fail and try again", &Evening::FailAndTryAgain},
    {4, "They play badly", &Evening::PlayBadly},

    {8, "Somebody comes", &Evening::Come},
    {2, "Somebody leaves", &Evening::Leave},
    {1, "All leave", &Evening::AllLeave},
    {3, "Somebody swaps instruments", &Evening::SwapInstruments},
    {1, "Somebody pulls out the microphones", &Evening::PullMicrophone},

    {3, "Somebody presses three buttons at once", &Evening::PressSeveralAtOnce},
    {4, "All press at once", &Evening::AllPressAtOnce},
    {4, "Confirm, and back at once", &Evening::ConfirmAndGoBackAtOnce},
    {2, "Confirm, and somebody leaves", &Evening::ConfirmAndLeaveAtOnce},
    {1, "Somebody holds a button", &Evening::HoldAButton},
    {2, "They drum on the buttons", &Evening::Drum},

    {3, "They go back to the main menu", &Evening::GoHome},
    {2, "They close the game and open it again", &Evening::Reopen},
};

const Evening::Rule Evening::kRules[] = {
    {"Nothing is reported", &Evening::IsQuiet},
    {"No screen takes forever", &Evening::ComesToRest},
    {"What a page shows is so", &Evening::AgreesWithItself},
    {"Nobody plays without a controller", &Evening::HasEachPlayersController},
    {"A song goes on until somebody pauses it", &Evening::GoesOnWithTheSong},
    {"No score is lost", &Evening::KeepsItsScores},
    {"The help bar says which keys work", &Evening::SaysWhichKeysWork},
};

void Evening::Take(int number) {
  const Step& step = ChooseStep(number, kSteps);
  Log("%3d  %-40s %s\n", number, step.what, WhereTheyAre());
  (this->*step.take)();
  if (Game().ShouldExit()) Reopen();
  if (Chance(2)) Live(Pick(20));
}

void Evening::CheckRules() {
  for (const Rule& rule : kRules) EXPECT_TRUE((this->*rule.holds)()) << rule.what;
}

TEST_F(Evening, DISABLED_WithFriendsWhoPressAnything) {
  // They may type a back end's name, about which no name server is to be asked.
  setenv("RES_OPTIONS", "attempts:0", 1);
  UseOwnPorts();
  Open();
  for (const int step : Steps(kMostSteps)) {
    Take(step);
    CheckRules();
    ASSERT_FALSE(HasFailure()) << "In step " << step;
  }
}

}  // namespace
