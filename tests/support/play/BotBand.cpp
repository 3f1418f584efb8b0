#include "support/play/BotBand.h"

#include <limits>

#include "app/App.h"
#include "engine/math/SongTime.h"
#include "engine/obj/TaskMgr.h"
#include "engine/system/Debug.h"
#include "engine/ui/UIManager.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/play/player/Player.h"
#include "game/play/session/Game.h"
#include "game/play/session/GamePanel.h"
#include "support/EngineTest.h"

namespace {

constexpr float kLongestSongSeconds = 600;
/// Long enough for the game to find a microphone.
constexpr float kSettleSeconds = 1;

constexpr char kScreens[] = R"(
  {new UIScreen bot_empty_screen (panels)}
  {new UIScreen bot_song_screen (panels world_panel game track_panel)}
  {new Object bot_listener
    (joined 0) (add_local_user_result_msg ($success) {+= [joined] $success})
    (failed FALSE) (song_failed {set [failed] TRUE})}
  {session_mgr add_sink bot_listener (add_local_user_result_msg)}
  {game add_sink bot_listener (song_failed)})";

}  // namespace

BotBand::BotBand(App& app, const std::vector<Part>& parts, Symbol mode) : mApp(app) {
  EngineTest::Script(kScreens);
  Leave();
  for (const Part& part : parts) mBots.push_back(std::make_unique<Bot>(part.type));
  RunUntil([] { return false; }, kSettleSeconds);

  TheGameMode->SetMode(mode);
  for (int userNum = 0; userNum < std::ssize(parts); ++userNum) {
    DuviUser* user = TheDuviUserMgr->GetDuviUser(userNum);
    TheSessionMgr->AddLocalUser(user);
    const auto joined = [&] {
      return EngineTest::Script("{bot_listener get joined}").Int() > userNum;
    };
    if (!RunUntil(joined)) Fatal("User %d cannot join the session", userNum);
    user->SetTrackType(parts[userNum].type);
    user->SetDifficulty(parts[userNum].difficulty);
  }
  TheGameConfig->AutoAssignMissingSlots();
}

BotBand::~BotBand() = default;

bool BotBand::Start(Symbol song) {
  MetaPerformer::Current()->Clear();
  MetaPerformer::Current()->SelectSong(0, song);
  EngineTest::Script("{bot_listener set failed FALSE} {ui goto_screen bot_song_screen}");
  const auto begun = [] {
    return TheGamePanel->IsUp() && TheGamePanel->GetGameState() == GamePanel::kGameIntro;
  };
  RunUntil([&] { return begun() || EngineTest::Script("{bot_listener get failed}").Bool(); });
  return begun();
}

void BotBand::Leave() {
  RunUntil([] { return !TheUI->InTransition(); }, kSettleSeconds);
  // A plain goto would leave the title, which sets the clock, under the saved game's screen.
  EngineTest::Script("{ui reset_screen bot_empty_screen}");
  RunUntil([] { return !TheUI->InTransition(); });
}

void BotBand::Play() {
  if (!TheGame || !TheGamePanel->IsUp()) return;
  for (const Player* player : TheGame->GetActivePlayers()) mBots[player->UserNum()]->Play(*player);
}

void BotBand::RunFrame() {
  Play();
  mApp.RunFrame();
}

bool BotBand::RunUntil(const std::function<bool()>& done, float maxSeconds) {
  for (int frame = 0; frame < maxSeconds * App::kFramesPerSecond && !done(); ++frame) RunFrame();
  return done();
}

void BotBand::RunToMs(float ms) {
  const auto reached = [&] {
    return TheGamePanel->IsGameOver() ||
           TheTaskMgr->Seconds(TaskMgr::kVideoTime) * kMsPerSecond >= ms;
  };
  if (!RunUntil(reached, kLongestSongSeconds)) Fatal("The song never comes to %g ms", ms);
}

void BotBand::Finish() { RunToMs(std::numeric_limits<float>::max()); }
