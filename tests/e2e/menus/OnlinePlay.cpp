#include "e2e/menus/OnlinePlay.h"

#include <poll.h>

#include <algorithm>

#include "engine/ui/UIManager.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/users/DuviUserMgr.h"
#include "support/backend/Homes.h"
#include "support/backend/OwnPorts.h"

using testing::Each;

OnlinePlay::~OnlinePlay() {
  for (const Who who : Alive()) {
    if (who != kAnn) Kill(who);
  }
  mBackEnd.reset();
  mPlayers.clear();
}

void OnlinePlay::Gather(const std::vector<TrackType>& parts, String address) {
  const auto fork = [] { return std::make_unique<Dideze::StationProcess>([] {}); };
  while (mOthers.size() + 1 < parts.size()) mOthers.push_back(fork());
  while (std::ssize(mSpares) < mNumSpares) mSpares.push_back(fork());
  for (const Who who : Alive()) On(who, [this, who, part = parts[who]] { StartAs(who, part); });
  if (address.empty()) address = mBackEnd.emplace().Address();
  RunOnAll(MakeString("{server choose_address \"%s\"}", address));
  for (const Who who : Alive()) Press(who, {kPadGreen});
}

void OnlinePlay::Meet(Rows host, Rows join) {
  Choose(kBob, host);
  Await("{== {session num_players} 1}", {kBob});
  Press(kBob, {kPadGreen});
  for (const Who who : Alive()) {
    if (who == kBob) continue;
    Choose(who, join);
    AwaitScreen("matchmaking_screen", {who});
    Press(who, {kPadGreen});
  }
  Await("{matchmaking_screen all_ready}", Alive());
}

void OnlinePlay::ChooseSong() {
  const Who leader = Leading();
  Press(leader, {kPadGreen});
  AwaitScreen("song_select_screen", Alive());
  Press(leader, {kPadGreen});
  AwaitScreen("setup_screen", Alive());
}

void OnlinePlay::GetReady(int songSeconds) {
  RunOnAll(MakeString("{gamecfg set_song_limit %d}", songSeconds));
  for (const Who who : Alive()) {
    for (int step = 0; step < 2 && !IsReady(who); ++step) Press(who, {kPadGreen});
  }
}

void OnlinePlay::StartSong(int songSeconds) {
  ChooseSong();
  GetReady(songSeconds);
  Await("{== {session state} 3}", Alive());
}

void OnlinePlay::PlayOrRest(bool plays) {
  for (const Who who : Alive()) On(who, [this, plays] { mPlayers.front().SetIdle(!plays); });
}

void OnlinePlay::ExpectTheSameResults() {
  AwaitScreen("results_screen", Alive(), kLongestSongSeconds);
  const std::vector<String> results = RunOnAll(
      "{sprint {results_panel get song} ' ' {results_panel get score} ' '"
      "  {map $player {results_panel get players} {slice $player 1}}}");
  EXPECT_THAT(results, Each(results.front()));
  EXPECT_GT(std::stoi(Run(kAnn, "{results_panel get score}")), 1000);
}

void OnlinePlay::ExpectDialogOverAWorkingMenu(const std::vector<Who>& machines,
                                              std::string_view events) {
  Await(MakeString("{contains (%s) {duvi_ui current_event}}", events), machines,
        kLongestSilenceSeconds);
  AwaitScreen("main_screen", machines);
  for (const Who who : machines) {
    Shoot(who, Run(who, "{duvi_ui current_event}"));
    Press(who, {kPadGreen, kPadRed});
    Choose(who, {"main_play"});
    Await("{== {session num_players} 1}", {who});
    Press(who, {kPadGreen});
    AwaitScreen("char_select_screen", {who});
    Press(who, {kPadGreen});
    AwaitScreen("song_select_screen", {who});
  }
}

Who OnlinePlay::Leading() {
  const std::vector<Who> alive = Alive();
  const auto leads = [this](Who who) { return Run(who, "{band leads}") == "1"; };
  EXPECT_EQ(std::ranges::count_if(alive, leads), 1);
  return *std::ranges::find_if(alive, leads);
}

void OnlinePlay::JoinAsSecond(Who who, TrackType part) {
  On(who, [this, part] { Arrive(part); });
  for (int press = 0; press < 2; ++press) {
    Await("{! {session is_busy}}", {who});
    On(who, [this] {
      mPlayers.back().Pad().Release(kPadGreen);
      mPlayers.back().Pad().Tap(kPadGreen);
    });
    Step(App::kFramesPerSecond / 2);
  }
}

std::vector<Who> OnlinePlay::Alive() const {
  std::vector<Who> alive{kAnn};
  for (int i = 0; i < std::ssize(mOthers); ++i) {
    if (mOthers[i]->IsAlive()) alive.push_back(Who{i + 1});
  }
  return alive;
}

void OnlinePlay::Revive(Who who, TrackType part) {
  mOthers[who - 1] = std::move(mSpares.back());
  mSpares.pop_back();
  On(who, [this, who, part] { StartAs(who, part); });
  Press(who, {kPadGreen});
}

String OnlinePlay::Run(Who who, std::string_view script) {
  const Line text(MakeString("{sprint {do %s}}", script));
  return On(who, [text] { return Line(Script(text.chars).Str()); }).chars;
}

std::vector<String> OnlinePlay::RunOnAll(std::string_view script) {
  std::vector<String> values;
  for (const Who who : Alive()) values.push_back(Run(who, script));
  return values;
}

std::vector<String> OnlinePlay::Notices() {
  std::vector<String> notices;
  for (const Who who : Alive()) notices.push_back(On(who, [] { return Line(Notice()); }).chars);
  return notices;
}

void OnlinePlay::Step(int frames) {
  for (; frames > 0; --frames) {
    if (mKeepsRealTime) poll(nullptr, 0, 1000 / App::kFramesPerSecond);
    for (const Who who : Alive()) {
      if (who == mFrozen) continue;
      const Line warning = On(who, [this] { return PlayFrame(); });
      EXPECT_STREQ(warning.chars, "") << "A warning of " << kNames[who];
    }
  }
}

void OnlinePlay::Await(std::string_view condition, const std::vector<Who>& machines,
                       int maxSeconds) {
  for (const Who who : machines) {
    for (int steps = maxSeconds * App::kFramesPerSecond / kStride; Run(who, condition) != "1";) {
      if (HasFatalFailure()) return;
      ASSERT_GT(--steps, 0) << kNames[who] << " on " << Run(who, "{{ui current_screen} name}")
                            << " waits in vain for " << condition;
      Step(kStride);
    }
  }
}

void OnlinePlay::AwaitScreen(std::string_view screen, const std::vector<Who>& machines,
                             int maxSeconds) {
  Await(MakeString("{&& {== {ui current_screen} %s} {! {ui in_transition}}}", screen), machines,
        maxSeconds);
}

void OnlinePlay::Press(Who who, std::initializer_list<JoypadButton> buttons) {
  for (const JoypadButton button : buttons) {
    Await("{! {|| {ui in_transition} {session is_busy}}}", {who});
    On(who, [this, button] {
      Leader().Release(button);
      Leader().Tap(button);
    });
    Step(2 * kStride);
  }
}

void OnlinePlay::Choose(Who who, Rows tokens) {
  constexpr int kMaxRows = 16;
  const auto focused = [&] {
    AwaitScreen("main_screen", {who});
    return Run(who, "{with main_panel {{object {$this focus_name}} get text_token}}");
  };
  for (const std::string_view token : tokens) {
    for (int i = 0; i < kMaxRows && focused() != token; ++i) Press(who, {kPadDown});
    Press(who, {kPadGreen});
  }
}

void OnlinePlay::Shoot(Who who, std::string_view name) {
  On(who, [this] { Game().SetDrawing(Script("{duvi_ui has_event}").Bool()); });
  Step(kStride);
  On(who, [this] { Game().SetDrawing(true); });
  Step(1);
  On(who, [this, file = Line(MakeString("menus/online_%s", name))] {
    Game().SetDrawing(false);
    Screenshot(file.chars);
  });
}

void OnlinePlay::StartAs(Who who, TrackType part) {
  if (!mPlaces.empty()) Homes::Enter(mPlaces[who]);
  const int port = mPlaces.empty() ? FirstOwnPort() : kUsualPort;
  Launch({"--width", "640", "--height", "360", "--name", kNames[who], "--net_port",
          std::to_string(port), "--user_folder", mUserFolder.PathOf(kNames[who])},
         mHasKeyboards);
  Game().SetDrawing(false);
  Arrive(part);
  ASSERT_TRUE(RunUntil([] { return Screen() == "title_screen"; }));
  Settle();
}

bool OnlinePlay::IsReady(Who who) {
  return Run(who, "{|| {!= {session state} 0} {setup_screen all_ready}}") == "1";
}

Line OnlinePlay::PlayFrame() {
  for (const DuviUser* user : TheDuviUserMgr->GetLocalParticipants()) {
    if (!user->GetPlayer() || Screen() != "game_screen") continue;
    // A song that is cut short gets a silent end, as whole ones have.
    const float leftMs =
        TheGameConfig->GetSongLimitMs() - Script("{beatmatch get_song_ms}").Float();
    for (Bot& player : mPlayers) {
      if (player.Pad().PadNum() != user->GetPadNum()) continue;
      if (leftMs < kSilentEndMs) player.SetIdle(true);
      player.Play(*user->GetPlayer());
    }
  }
  RunFrames(1);
  if (!mToleratedWarning.empty()) mWarnings.Take(mToleratedWarning);
  const std::vector<String> warnings = mWarnings.Take();
  return warnings.empty() ? Line() : Line(warnings.front());
}
