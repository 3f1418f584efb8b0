// A long evening of friends at three or four machines, who meet, play and part as they like. After
// each step the machines are asked about each other. docs/menus.md says how to play one.

#include "e2e/menus/OnlinePlay.h"
#include "e2e/menus/RandomEvening.h"
#include "engine/system/Debug.h"
#include "game/band/users/DuviUserMgr.h"

namespace {

constexpr int kStepsOfAnEvening = 60;
constexpr int kMostSongSeconds = 100;  ///< From its loading to its results.
constexpr int kLongestDisputeSeconds = 20;
/// A dialog takes no input before it has been seen.
constexpr int kFramesPerPicture = 10;
constexpr TrackType kParts[] = {kTrackGuitar, kTrackGuitar, kTrackGuitar, kTrackDrum, kTrackVocals};
constexpr JoypadButton kMoves[] = {kPadDown, kPadDown, kPadUp, kPadLeft, kPadRight};
constexpr JoypadButton kButtons[] = {kPadGreen, kPadRed,  kPadYellow, kPadBlue,  kPadOrange,
                                     kPadUp,    kPadDown, kPadLeft,   kPadRight, kPadStart};

constexpr const char* kModes[] = {"online_coop", "online_coop", "online_duel", "online_tug_of_war"};

class OnlineEvening : public OnlinePlay, protected RandomEvening {
 protected:
  struct Step {
    /// How often it is picked, beside the others.
    int weight;
    const char* what;
    void (OnlineEvening::*take)();
  };
  static const Step kSteps[];

  void Open() {
    std::vector<TrackType> parts(3 + mSeed % 2);
    for (TrackType& part : parts) part = AnyOf(kParts);
    Log("Evening %d, %d machines\n", mSeed, static_cast<int>(parts.size()));
    Gather(parts);
    MeetAnew();
  }

  void Take(int number);
  /// All have a while to hear of what has happened.
  void CheckRules() {
    String fault = Fault();
    for (int left = kLongestDisputeSeconds; left > 0 && !fault.empty(); --left) {
      Live(App::kFramesPerSecond);
      fault = Fault();
    }
    EXPECT_EQ(fault, "");
  }

  // The steps

  void Confirm() { TapAt(Somebody(), kPadGreen); }
  void AllConfirm() {
    for (const Who who : Alive()) TapAt(who, kPadGreen);
  }
  void GoBack() { TapAt(Somebody(), kPadRed); }
  void Move() {
    const Who who = Somebody();
    for (int left = 1 + Pick(4); left > 0; --left) TapAt(who, AnyOf(kMoves));
  }
  void PressAnything() { TapAt(Somebody(), AnyOf(kButtons)); }
  void AllPressAtOnce() {
    for (const Who who : Alive()) Hit(who, Chance(2) ? kPadGreen : AnyOf(kButtons));
    Live(kFramesPerPicture);
  }
  void LookAround() { Live(App::kFramesPerSecond * Pick(10)); }

  void PlayToTheEnd() {
    const auto isPlaying = [this](Who who) {
      return Run(who, "{contains (loading_screen game_screen) {{ui current_screen} name}}") == "1";
    };
    for (int left = kMostSongSeconds; left > 0; --left) {
      if (std::ranges::none_of(Alive(), isPlaying)) return AllConfirm();
      Live(App::kFramesPerSecond);
    }
  }
  void PlayBadly() {
    PlayOrRest(false);
    Live(App::kFramesPerSecond * Pick(30));
  }

  void MeetAnew() {
    const char* mode = AnyOf(kModes);
    const Who host = Somebody();
    Open(host, "lobby_panel", mode);
    for (const Who who : Alive()) {
      if (who != host && !Chance(5)) Open(who, "finding_panel", mode);
    }
    TapAt(host, kPadGreen);
    Live(App::kFramesPerSecond * Pick(10));
    AllConfirm();
  }
  void GoHome() { GoHome(Somebody()); }

  void Come() {
    On(Somebody(), [this, part = AnyOf(kParts)] {
      if (mPlayers.size() < 2) Arrive(part);
    });
    Live(kFramesPerPicture);
  }
  void Leave() {
    On(Somebody(), [this] {
      if (mPlayers.size() > 1) mPlayers.pop_back();
    });
    Live(kFramesPerPicture);
  }
  void SwapInstruments() {
    On(Somebody(), [this, part = AnyOf(kParts)] {
      mPlayers.clear();
      Arrive(part);
    });
    Live(kFramesPerPicture);
  }
  void Vanish() {
    const Who who = Somebody();
    if (who == kAnn || Alive().size() == 2) return;
    Kill(who);
    Live(App::kFramesPerSecond * kLongestSilenceSeconds);
  }

 private:
  Who Somebody() { return AnyOf(Alive()); }

  void Live(int frames) {
    for (; frames > 0; frames -= kFramesPerPicture) {
      for (const Who who : Alive()) {
        On(who, [this] {
          Script(MakeString("{gamecfg set_song_limit %d}", kShortSongSeconds));
          Game().SetDrawing(Script("{duvi_ui has_event}").Bool());
        });
      }
      OnlinePlay::Step(1);
      for (const Who who : Alive()) On(who, [this] { Game().SetDrawing(false); });
      OnlinePlay::Step(kFramesPerPicture - 1);
    }
  }

  void Hit(Who who, JoypadButton button) {
    On(who, [this, button, player = Pick(kMaxUsers)] {
      VirtualPad& pad = mPlayers[player % mPlayers.size()].Pad();
      pad.Release(button);
      pad.Tap(button);
    });
  }
  void TapAt(Who who, JoypadButton button) {
    Hit(who, button);
    Live(1 + Pick(App::kFramesPerSecond));
  }

  /// As the rows of the main menu do.
  void Open(Who who, const char* panel, const char* mode) {
    GoHome(who);
    Run(who, MakeString("{login_panel open {array %s open %s {user_mgr get_duvi_user 0}}}", panel,
                        mode));
    Live(App::kFramesPerSecond);
  }

  void GoHome(Who who) {
    constexpr int kMaxTries = 100;
    const auto isHome = [&] { return Place(who) == "main_screen"; };
    for (int tries = 0; tries < kMaxTries && !isHome(); ++tries) {
      const String place = Place(who);
      const bool isAsked = Run(who, "{duvi_ui has_event}") == "1";
      if (place == "pause_screen") TapAt(who, kPadUp);  // To the last row.
      const bool confirms = place == "pause_screen" || Chance(isAsked ? 2 : 6);
      Hit(who, place == "game_screen" ? kPadStart : confirms ? kPadGreen : kPadRed);
      Live(App::kFramesPerSecond);
    }
    EXPECT_TRUE(isHome()) << kNames[who] << " does not get home from " << Place(who);
  }

  /// The screen, and the dialog over it.
  String Place(Who who) {
    return Run(who,
               "{sprint {{ui current_screen} name} {if_else {ui in_transition} '...' ''}"
               "  {if_else {duvi_ui has_event} {sprint ' ' {duvi_ui current_event}} ''}}");
  }

  /// Who leads, and each player's name, place, part, level and character.
  String Band(Who who) {
    return Run(who,
               "{sprint {session_mgr get_leader_num} ' of ' {session num_players}"
               "  {map $user {band members} {do ($num {$user get_player_num}) {array $num"
               "    {$user get_user_name} {gamecfg get_slot_num_from_player_num $num}"
               "    {$user get_track_sym} {$user get_difficulty_sym} {$user char_name}}}}}");
  }

  /// The first rule that does not hold, or nothing.
  String Fault() {
    const std::vector<Who> alive = Alive();
    for (const Who who : alive) {
      if (Run(who, "{|| {ui in_transition} {session is_busy}}") == "1") {
        return MakeString("%s does not come to rest on %s", kNames[who], Place(who));
      }
      const String panel = On(who, [] { return Line(WronglyHeldPanel()); }).chars;
      if (!panel.empty()) return MakeString("On %s of %s %s", Place(who), kNames[who], panel);
    }
    for (const Who who : alive) {
      const String band = Band(who);
      for (const Who other : {kAnn, kBob, kCat, kDan}) {
        if (other == who || !Contains(band, kNames[other])) continue;
        const String others = std::ranges::count(alive, other) ? Band(other) : "nothing";
        if (others != band) {
          return MakeString("%s sees %s, and %s %s", kNames[who], band, kNames[other], others);
        }
      }
    }
    return {};
  }
};

const OnlineEvening::Step OnlineEvening::kSteps[] = {
    {20, "Somebody confirms", &OnlineEvening::Confirm},
    {25, "All confirm in turn", &OnlineEvening::AllConfirm},
    {8, "Somebody looks through the rows", &OnlineEvening::Move},
    {8, "Somebody goes back", &OnlineEvening::GoBack},
    {6, "Somebody presses anything", &OnlineEvening::PressAnything},
    {6, "All press at once", &OnlineEvening::AllPressAtOnce},
    {4, "They look around", &OnlineEvening::LookAround},

    {10, "They play to the end", &OnlineEvening::PlayToTheEnd},
    {3, "They play badly", &OnlineEvening::PlayBadly},

    {8, "They meet anew", &OnlineEvening::MeetAnew},
    {3, "Somebody goes home", &OnlineEvening::GoHome},
    {4, "Somebody comes", &OnlineEvening::Come},
    {2, "Somebody leaves", &OnlineEvening::Leave},
    {2, "Somebody swaps instruments", &OnlineEvening::SwapInstruments},
    {1, "A machine vanishes", &OnlineEvening::Vanish},
};

void OnlineEvening::Take(int number) {
  const Step& step = ChooseStep(number, kSteps);
  Log("%3d  %s\n", number, step.what);
  for (const Who who : Alive()) Log("     %s on %s %s\n", kNames[who], Place(who), Band(who));
  PlayOrRest(true);
  (this->*step.take)();
}

TEST_F(OnlineEvening, DISABLED_WhereAllMachinesAgree) {
  Open();
  for (const int step : Steps(kStepsOfAnEvening)) {
    Take(step);
    CheckRules();
    ASSERT_FALSE(HasFailure()) << "In step " << step;
  }
}

}  // namespace
