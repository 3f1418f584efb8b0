// A long evening of friends at three or four machines, who meet, play and part as they like. After
// each step the machines are asked about each other. docs/menus.md says how to play one.

#include "backend/BackEndServer.h"
#include "backend/settings/BattleSettings.h"
#include "e2e/menus/OnlinePlay.h"
#include "e2e/menus/PageRules.h"
#include "e2e/menus/RandomEvening.h"
#include "engine/rnd/scene/RndDrawable.h"
#include "engine/synth/SynthWii.h"
#include "engine/system/Debug.h"
#include "engine/system/data/DataFile.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIPanel.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/band/users/DuviUserMgr.h"
#include "platform/audio/Mixer.h"
#include "platform/input/VirtualDevice.h"
#include "platform/machine/Clock.h"

namespace {

constexpr int kStepsOfAnEvening = 60;
constexpr int kMostSongSeconds = 100;  ///< From its loading to its results.
constexpr int kLongestDisputeSeconds = 20;
constexpr float kMostLagMs = 1100;  ///< A smaller one is not made good.
/// A dialog takes no input before it has been seen.
constexpr int kFramesPerPicture = 10;
constexpr TrackType kParts[] = {kTrackGuitar, kTrackGuitar, kTrackGuitar, kTrackDrum, kTrackVocals};
constexpr JoypadButton kMoves[] = {kPadDown, kPadDown, kPadUp, kPadLeft, kPadRight};
constexpr JoypadButton kButtons[] = {kPadGreen, kPadRed,  kPadYellow, kPadBlue,  kPadOrange,
                                     kPadUp,    kPadDown, kPadLeft,   kPadRight, kPadStart};

constexpr const char* kKeys[] = {"Return", "Return", "Return", "Escape", "Up", "Down",
                                 "Left",   "A",      "M",      "X",      "F1", "F3"};

/// The places of a band.
constexpr TrackType kSeats[] = {kTrackGuitar, kTrackDrum, kTrackVocals, kTrackGuitar};
struct Mode {
  const char* name;
  bool isDuel = false;
};
constexpr Mode kModes[] = {{"online_coop"},
                           {"online_coop"},
                           {"online_battle"},
                           {"online_duel", true},
                           {"online_tug_of_war", true}};

/// What the machines of a band must agree on, beside who is in it.
struct Matter {
  const char* name;
  const char* script;
};
constexpr Matter kMatters[] = {
    {"mode", "{gamemode get game_mode}"},
    {"set",
     "{array {meta_performer num_songs} {meta_performer num_completed}"
     "  {meta_performer song}}"},
    {"state", "{session state}"},
    {"venue", "{array {gamecfg get_venue} {gamecfg get net_random_seed}}"},
    {"row",
     "{if {song_select_panel is_up}"
     "  {array {song_select_panel get last_song} {song_select_panel in_set_list}}}"},
    {"players' state",
     "{if {game is_up} {map $user"
     "  {filter $user {band members}"
     "    {&& {session has_player {$user get_player_num}} {$user player}}}"
     "  {{$user player} enabled_state}}}"},
    {"band",
     "{if_else {tour get_duvi} {array {{tour get_duvi} duvi_name} {{tour get_duvi} fans}} ''}"},
    {"no fail", "{if {game is_up} {modifier_mgr is_modifier_active mod_nofail}}"},
    {"results",
     "{if {== {ui current_screen} results_screen} {array {results_panel get song}"
     "  {results_panel get score} {results_panel get stars}"
     "  {map $player {results_panel get players} {slice $player 2}}}}"},
};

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
    std::vector<TrackType> parts(mNumMachines);
    for (TrackType& part : parts) part = AnyOf(kParts);
    const bool isFar = mSeed % 4 >= 2;
    Log("Evening %d, %d machines%s\n", mSeed, static_cast<int>(parts.size()),
        isFar ? " far apart" : "");
    mNumSpares = kMostCrashes;
    mHasKeyboards = mSeed % 2 == 1;
    // The next leader speaks for a player who has gone, perhaps before the others have heard of it.
    mToleratedWarning = "Dropped PlayerGameplayMsg";
    Gather(parts);
    if (isFar)
      RunOnAll("{emulator enable} {emulator set_latency 0 100} {emulator set_dropprob 0 5}");
    OpenBattles(*mBackEnd->operator->(), *DataReadFile("config/battles.dta"));
    for (const Who who : Alive()) {
      if (!Chance(3)) On(who, [who] { FoundBand(kNames[who]); });
    }
    MeetAnew();
  }

  void Take(int number);
  /// All have a while to hear of what has happened.
  void CheckRules() {
    String fault = Fault();
    for (int left = std::exchange(mPatience, kLongestDisputeSeconds); left > 0 && !fault.empty();
         --left) {
      Live(App::kFramesPerSecond);
      fault = Fault();
    }
    if (!fault.empty()) LogPlaces();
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
  void Type() {
    if (!mHasKeyboards) return Move();
    const Who who = Somebody();
    for (int left = 1 + Pick(6); left > 0; --left) TypeKey(who, AnyOf(kKeys));
  }
  void AllPressAtOnce() {
    for (const Who who : Alive()) Hit(who, Chance(2) ? kPadGreen : AnyOf(kButtons));
    Live(kFramesPerPicture);
  }
  void LookAround() { Live(App::kFramesPerSecond * Pick(10)); }

  void SetOut() {
    for (int rounds = 10; rounds > 0 && !IsAnybodyInSong(); --rounds) AllConfirm();
  }
  /// Whatever they were about to see.
  void SetOutAndStumble() {
    for (const Who who : Alive()) Hit(who, kPadGreen);
    Live(Pick(4 * App::kFramesPerSecond));
    static constexpr void (OnlineEvening::*kStumbles[])() = {
        &OnlineEvening::GoBack,          &OnlineEvening::GoHomeAtOnce, &OnlineEvening::GoHomeAtOnce,
        &OnlineEvening::SwapInstruments, &OnlineEvening::Vanish,       &OnlineEvening::Restart};
    (this->*AnyOf(kStumbles))();
  }
  void PickASetList() {
    for (const Who who : Alive()) {
      if (Place(who) != "song_select_screen" || Run(who, "{band leads}") != "1") continue;
      for (const JoypadButton button :
           {kPadUp, kPadUp, kPadGreen, kPadGreen, kPadDown, kPadGreen, kPadUp, kPadUp, kPadGreen}) {
        TapAt(who, button);
      }
    }
  }

  void PlayToTheEnd() {
    for (int left = kMostSongSeconds; left > 0; --left) {
      if (!IsAnybodyInSong()) return AllConfirm();
      Live(App::kFramesPerSecond);
    }
    ADD_FAILURE() << "A song does not end";
  }
  void PlayBadly() {
    PlayOrRest(false);
    Live(App::kFramesPerSecond * Pick(30));
  }
  void FailAndTryAgain() {
    PlayOrRest(false);
    PlayToTheEnd();
  }
  void Talk() {
    const Who who = Somebody();
    const auto hold = [&](bool held) { On(who, [this, held] { Leader().Press(kPadL2, held); }); };
    hold(true);
    AllConfirm();
    if (std::ranges::count(Alive(), who)) hold(false);
  }

  /// Everybody goes to one lobby, with instruments that fit together. Others than two rivals then
  /// have a duel of their own.
  void MeetAnew() {
    const auto [mode, isDuel] = AnyOf(kModes);
    Log("     for %s\n", mode);
    std::vector<Who> all = Alive();
    std::ranges::rotate(all, all.begin() + Pick(all.size()));
    for (const Who who : all) GoHome(who);
    const int size = isDuel ? 2 : all.size();
    const int seat = Pick(std::size(kSeats));
    for (int i = 0; i < std::ssize(all); ++i) {
      Take(all[i], kSeats[(isDuel ? seat : seat + i) % std::size(kSeats)]);
    }
    for (int i = 0; i < std::ssize(all); ++i) {
      i % size == 0 ? Host(all[i], mode) : Join(all[i], mode);
    }
    if (size == 3 && Chance(2)) {
      const Who who = AnyOf(all);
      On(who, [this, part = kSeats[(seat + size) % std::size(kSeats)]] { Arrive(part); });
      for (int presses = 6; presses > 0; --presses) TapAt(who, kPadGreen);
    }
    AllConfirm();
  }
  void ComeLate() {
    const Who who = Somebody();
    const String mode = Run(Somebody(), "{gamemode get game_mode}");
    GoHome(who);
    Open(who, "finding_panel", mode.starts_with("online_") ? mode.c_str() : kModes[0].name);
    Live(App::kFramesPerSecond * Pick(10));
    TapAt(who, kPadGreen);
  }
  void GoHome() { GoHome(Somebody()); }
  void ChooseFromTheMainMenu() {
    const Who who = Somebody();
    GoHome(who);
    for (int menu = 0; menu < 3; ++menu) {
      for (int rows = Pick(8); rows > 0; --rows) TapAt(who, kPadDown);
      TapAt(who, kPadGreen);
    }
  }
  /// As a dialog's answer does.
  void GoHomeAtOnce() { Run(Somebody(), "{band go_home}"); }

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
    Take(Somebody(), AnyOf(kParts));
    Live(kFramesPerPicture);
  }
  void PullMicrophone() {
    On(Somebody(), [this] {
      for (Bot& player : mPlayers) player.UnplugMicrophone();
    });
  }
  void Vanish() {
    if (Alive().size() > 2) Kill(AnyOfTheOthers());
    Live(App::kFramesPerSecond * Pick(kLongestSilenceSeconds));
    mPatience = kLongestSilenceSeconds;
  }
  /// As one whose lid is closed for a moment.
  void Freeze() {
    mFrozen = AnyOfTheOthers();
    const int seconds = 1 + Pick(15);
    Live(App::kFramesPerSecond * seconds);
    On(*std::exchange(mFrozen, {}), [this, seconds] {
      platform::Mixer& mixer = TheWiiSynth->GetMixer();
      mixer.SetPump({.pace = 0.001});
      platform::Clock::Step(seconds * platform::Clock::kNanosPerSecond);
      RunFrames(1);
      mixer.SetPump({});
    });
    mPatience = kLongestSilenceSeconds;
  }
  void RestartService() {
    mBackEnd->Restart();
    OpenBattles(*mBackEnd->operator->(), *DataReadFile("config/battles.dta"));
    for (int left = kLongestSilenceSeconds; left > 0; left -= kShortSongSeconds) {
      AllConfirm();
      Live(App::kFramesPerSecond * kShortSongSeconds);
    }
  }
  /// Perhaps before anybody has missed it.
  void Restart() {
    if (mCrashes++ == kMostCrashes) return;
    const Who who = Who{1 + Pick(mNumMachines - 1)};
    if (std::ranges::count(Alive(), who)) Kill(who);
    Live(App::kFramesPerSecond * Pick(15));
    Revive(who, AnyOf(kParts));
    mPatience = kLongestSilenceSeconds;
  }

 private:
  static constexpr int kMostCrashes = 8;

  static void FoundBand(const char* name) {
    Profile& owner = Owner();
    owner.AddNewDuvi(std::make_unique<TourDuviLocal>(name, "neonvale"));
    TheTour->ChooseDuvi(owner.GetDuvi(owner.NumBands() - 1));
  }

  Who Somebody() { return AnyOf(Alive()); }
  /// Ann's process runs the service too.
  Who AnyOfTheOthers() {
    const std::vector<Who> alive = Alive();
    return alive[1 + Pick(alive.size() - 1)];
  }

  bool IsAnybodyInSong() {
    const auto isPlaying = [this](Who who) {
      const String page = Page(who);
      return page == "loading_screen" || page == "game_screen";
    };
    return std::ranges::any_of(Alive(), isPlaying);
  }

  void Take(Who who, TrackType part) {
    On(who, [this, part] {
      mPlayers.clear();
      Arrive(part);
    });
  }

  bool Await(Who who, const char* condition) {
    for (int left = kLongestSilenceSeconds; left > 0 && Run(who, condition) != "1"; --left) {
      Live(App::kFramesPerSecond);
    }
    const bool isSo = Run(who, condition) == "1";
    if (!isSo) LogPlaces();
    return isSo;
  }
  void Host(Who who, const char* mode) {
    Open(who, "lobby_panel", mode);
    EXPECT_TRUE(Await(who, "{== {session num_players} 1}"))
        << kNames[who] << " cannot host, on " << Place(who);
    TapAt(who, kPadGreen);
    EXPECT_TRUE(Await(who, "{matchmaker is_finding}"))
        << kNames[who] << " looks for nobody, on " << Place(who);
  }
  void Join(Who who, const char* mode) {
    Open(who, "finding_panel", mode);
    EXPECT_TRUE(Await(who, "{== {ui current_screen} matchmaking_screen}"))
        << kNames[who] << " finds nobody, on " << Place(who);
    TapAt(who, kPadGreen);
  }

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
    const int pad = On(who, [this] { return Leader().PadNum(); });
    Run(who, MakeString("{login_panel open {array %s open %s {user_mgr get_user_from_pad_num %d}}}",
                        panel, mode, pad));
    Live(App::kFramesPerSecond);
  }

  void GoHome(Who who) {
    constexpr int kMaxTries = 100;
    const auto isHome = [&] { return Place(who) == "main_screen"; };
    for (int tries = 0; tries < kMaxTries && !isHome(); ++tries) {
      const String page = Page(who);
      const bool isAsked = Run(who, "{duvi_ui has_event}") == "1";
      const bool isPaused = page.ends_with("pause_screen") && !isAsked;
      if (isPaused) TapAt(who, kPadUp);  // To the last row.
      const bool confirms = isPaused || Chance(isAsked ? 2 : 6);
      const bool pauses = !isAsked && (page == "game_screen" || Chance(6));
      Hit(who, pauses ? kPadStart : confirms ? kPadGreen : kPadRed);
      Live(App::kFramesPerSecond);
      // Whoever plays on the keyboard leaves by it.
      if (mHasKeyboards && !isPaused && !isHome()) {
        TypeKey(who, Run(who, "{duvi_ui has_event}") == "1" ? "Return" : "Escape");
      }
    }
    EXPECT_TRUE(isHome()) << kNames[who] << " does not get home from " << Place(who);
  }
  void TypeKey(Who who, const char* key) {
    for (const bool down : {true, false}) {
      On(who, [key, down] { platform::SimulateKey(key, down); });
      Live(kFramesPerPicture);
    }
  }

  /// The screen, and the dialog over it.
  String Place(Who who) {
    return Page(who) +
           Run(who,
               "{sprint {if_else {ui in_transition} '...' ''}"
               "  {if_else {duvi_ui has_event} {sprint ' ' {duvi_ui current_event}} ''}}");
  }
  String Page(Who who) {
    return On(who, [] { return Line(Screen()); }).chars;
  }
  void LogPlaces() {
    for (const Who who : Alive()) Log("     %s on %s %s\n", kNames[who], Place(who), Band(who));
  }

  /// Who leads, and each player's name, place, part, level and character. Those who have left in
  /// mid-song stay on the roster.
  String Band(Who who) {
    return Run(
        who,
        "{sprint {session_mgr get_leader_num} ' of ' {session num_players}"
        "  {map $user {filter $user {band members} {session has_player {$user get_player_num}}}"
        "    {do ($num {$user get_player_num}) {array $num"
        "      {$user get_user_name} {gamecfg get_slot_num_from_player_num $num}"
        "      {$user get_track_sym} {$user get_difficulty_sym} {$user char_name}}}}}");
  }

  /// The first rule that does not hold, or nothing.
  String Fault() {
    const std::vector<Who> alive = Alive();
    for (const Who who : alive) {
      if (Run(who, "{|| {ui in_transition} {session is_busy}}") == "1") {
        return MakeString("%s does not come to rest on %s", kNames[who], Place(who));
      }
      const String fault = On(who, [] { return Line(FaultOfPage()); }).chars;
      if (!fault.empty()) return MakeString("On %s of %s %s", Place(who), kNames[who], fault);
      if (Run(who, kHelpsOnlyTheLeader) != "1") {
        return MakeString("%s sees the wrong keys on %s", kNames[who], Place(who));
      }
    }
    for (const Who who : alive) {
      const String band = Band(who);
      for (const Who other : {kAnn, kBob, kCat, kDan}) {
        if (other == who || !Contains(band, kNames[other])) continue;
        const String others = std::ranges::count(alive, other) ? Band(other) : "nothing";
        if (others != band) {
          return MakeString("%s sees %s, and %s %s", kNames[who], band, kNames[other], others);
        }
        for (const Matter& matter : kMatters) {
          const String own = Run(who, matter.script), theirs = Run(other, matter.script);
          if (own != theirs) {
            return MakeString("For %s the %s is %s, and for %s %s", kNames[who], matter.name, own,
                              kNames[other], theirs);
          }
        }
        // From the lobby they may look at their friends.
        const auto isOut = [](const String& page) {
          return page != "matchmaking_screen" && !page.ends_with("friends_screen") &&
                 page != "add_friend_screen";
        };
        const String page = Page(who), theirPage = Page(other);
        if (page != theirPage && (isOut(page) || isOut(theirPage))) {
          return MakeString("%s is on %s, and %s on %s", kNames[who], page, kNames[other],
                            theirPage);
        }
        constexpr char kSongMs[] = "{if_else {== {session state} 3} {beatmatch get_song_ms} 0}";
        const float songMs = std::stof(Run(who, kSongMs)), theirMs = std::stof(Run(other, kSongMs));
        if (std::abs(songMs - theirMs) > kMostLagMs) {
          return MakeString("%s hears the song at %f ms, and %s at %f", kNames[who], songMs,
                            kNames[other], theirMs);
        }
        const String own = Cards(who), theirs = Cards(other);
        if (page == theirPage && own != theirs) {
          return MakeString("%s's cards say %s, and %s's %s", kNames[who], own, kNames[other],
                            theirs);
        }
      }
    }
    return {};
  }

  static constexpr char kHelpsOnlyTheLeader[] =
      "{|| {duvi_ui has_event} {! {band is_online}} {! {ui current_screen}} {! {{ui "
      "current_screen} has led}}"
      "  {== {ui current_screen} battle_screen}"  // Has rows that are only read.
      "  {== {band leads} {with helpbar {confirm.grp showing}}}}";

  /// Names and parts, where each player has a card.
  String Cards(Who who) {
    return On(who,
              [] {
                String cards;
                if (Screen() != "matchmaking_screen" && Screen() != "setup_screen") return Line();
                for (int slot = 0; slot < kMaxUsers; ++slot) {
                  const auto* card =
                      TheUI->FocusPanel()->FindInScene<RndDrawable>(MakeString("slot%d", slot));
                  if (!card->Showing()) continue;
                  for (const char* label : {"name", "part"}) {
                    cards += Text(MakeString("slot%d/%s.lbl", slot, label)) + ",";
                  }
                }
                return Line(cards);
              })
        .chars;
  }

  const int mNumMachines = 3 + mSeed % 2;
  int mPatience = kLongestDisputeSeconds;
  int mCrashes = 0;
};

const OnlineEvening::Step OnlineEvening::kSteps[] = {
    {20, "Somebody confirms", &OnlineEvening::Confirm},
    {25, "All confirm in turn", &OnlineEvening::AllConfirm},
    {8, "Somebody looks through the rows", &OnlineEvening::Move},
    {8, "Somebody goes back", &OnlineEvening::GoBack},
    {6, "Somebody presses anything", &OnlineEvening::PressAnything},
    {6, "Somebody types", &OnlineEvening::Type},
    {6, "All press at once", &OnlineEvening::AllPressAtOnce},
    {4, "They look around", &OnlineEvening::LookAround},

    {8, "They set out", &OnlineEvening::SetOut},
    {6, "They set out, and one stumbles", &OnlineEvening::SetOutAndStumble},
    {4, "They pick a set list", &OnlineEvening::PickASetList},
    {10, "They play to the end", &OnlineEvening::PlayToTheEnd},
    {3, "They play badly", &OnlineEvening::PlayBadly},
    {3, "They fail and try again", &OnlineEvening::FailAndTryAgain},
    {3, "Somebody talks", &OnlineEvening::Talk},

    {10, "They meet anew", &OnlineEvening::MeetAnew},
    {5, "Somebody comes late", &OnlineEvening::ComeLate},
    {3, "Somebody goes home", &OnlineEvening::GoHome},
    {4, "Somebody chooses from the main menu", &OnlineEvening::ChooseFromTheMainMenu},
    {4, "Somebody comes", &OnlineEvening::Come},
    {2, "Somebody leaves", &OnlineEvening::Leave},
    {2, "Somebody swaps instruments", &OnlineEvening::SwapInstruments},
    {1, "Somebody pulls out the microphones", &OnlineEvening::PullMicrophone},
    {1, "A machine vanishes", &OnlineEvening::Vanish},
    {4, "A machine stands still", &OnlineEvening::Freeze},
    {2, "A machine starts again", &OnlineEvening::Restart},
    {1, "The service starts again", &OnlineEvening::RestartService},
};

void OnlineEvening::Take(int number) {
  const Step& step = ChooseStep(number, kSteps);
  Log("%3d  %s\n", number, step.what);
  LogPlaces();
  PlayOrRest(true);
  if (IsAnybodyInSong()) Live(App::kFramesPerSecond * Pick(5));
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
