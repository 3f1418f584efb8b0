#include "game/play/session/GamePanel.h"

#include <cstdio>
#include <cstdlib>

#include "engine/math/SongTime.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/system/Debug.h"
#include "engine/system/data/DataContext.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIScreen.h"
#include "engine/world/venue/WorldDir.h"
#include "game/band/characters/CharCache.h"
#include "game/band/session/FrontEnd.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/hud/camera/DuviCamShot.h"
#include "game/net/session/NetSession.h"
#include "game/net/session/SessionEvents.h"
#include "game/play/session/CrowdAudio.h"
#include "game/play/session/Game.h"
#include "game/play/session/PlayMessages.h"
#include "game/play/song/SongDB.h"

GamePanel* TheGamePanel = nullptr;

namespace {

constexpr int kMaxTracksAtFullDetail = 2;
/// The audio is started this early, since it takes a frame or two to get going.
constexpr float kStartSeconds = -0.025f;
constexpr float kVocalTestFrameMs = 16;

enum PlayerArrangement : int { kArrangementBand, kArrangementHeadToHead };

/// Empty for a number that is no result.
Symbol ResultMessage(GameResult result) {
  switch (result) {
    case kGameLost:
      return "game_lost";
    case kGameWon:
      return "game_won";
    case kGameWonDuvi0:
      return "game_won_duvi0";
    case kGameWonDuvi1:
      return "game_won_duvi1";
    case kGameTie:
      return "game_won_tie";
    case kGameWonFinale:
      return "game_won_finale";
    default:
      return {};
  }
}

bool IsAwaitingVenue() {
  const UIScreen* coming = TheUI->TransitionScreen();
  auto* panel = ObjectDir::sMainDir->Find<UIPanel>("world_panel", false);
  if (!coming || !panel || !coming->HasPanel(panel)) return false;
  return !TheWorld || (TheWorld->Type() != "variant" && TheWorld->Type() != "blank_variant");
}

}  // namespace

GamePanel::GamePanel() {
  TheGamePanel = this;
  mConfig.SetName("gamecfg", ObjectDir::sMainDir);
  TheNetSession->AddSink(this);
}

GamePanel::~GamePanel() {
  mCrowdAudio.reset();
  mGame.reset();
  TheGamePanel = nullptr;
}

void GamePanel::Load() {
  mReplay = mFailureReported = false;
  mLoadProfiler.Start();
  HeldButtonPanel::Load();
  const String bank = TheSongMgr->Bank(MetaPerformer::Current()->Song());
  if (!bank.empty()) mBank.LoadFile(FilePath(".", bank), true);
  SetPlayModeVariable();
}

void GamePanel::SetPlayModeVariable() const {
  DataNode& playMode = DataVariable("game.play_mode");
  const int arrangement = TheGameMode->Property("player_arrangement").Int();
  const DuviUserMgr::Users users = TheDuviUserMgr->ListParticipantConfigs();
  if (arrangement == kArrangementBand) {
    playMode = Symbol("coop");
  } else if (arrangement == kArrangementHeadToHead && !users.empty() &&
             users.front()->GetTrackType() != kTrackNone) {
    playMode = Symbol(MakeString("h2h_%s", users.front()->GetTrackSym()));
  }
}

bool GamePanel::IsLoaded() {
  if (!HeldButtonPanel::IsLoaded() || !mBank.IsLoaded()) return false;
  if (IsAwaitingVenue()) return false;
  if (!mGame) CreateGame();
  if (mGame && !mGame->IsReady()) return false;
  if (!mGame || mGame->Fail()) {
    ReportSongFailure();
    return false;
  }
  return !TheGameMode->Rules().loadChars || !TheCharCache || TheCharCache->LoadSongClips();
}

void GamePanel::CreateGame() {
  mGame.reset();
  const bool playable = TheSongMgr->HasSong(MetaPerformer::Current()->Song()) &&
                        TheDuviUserMgr->GetNumParticipants() > 0;
  if (playable) mGame = std::make_unique<Game>();
}

void GamePanel::ReportSongFailure() {
  if (std::exchange(mFailureReported, true)) return;
  const Symbol song = MetaPerformer::Current()->Song();
  Warn("The song '%s' cannot be played", song);
  // The answer is a change of screen, which must not happen in the middle of this one.
  TheTaskMgr->Start(std::make_unique<MessageTask>(this, Message("song_failed", song)),
                    kTaskUISeconds, 0);
}

void GamePanel::FinishLoad() {
  HeldButtonPanel::FinishLoad();
  mBank.Finish();
}

void GamePanel::Unload() {
  HeldButtonPanel::Unload();
  mGame.reset();
  mBank.Reset();
  HeldButtonPanel::SetPaused(false);
}

void GamePanel::Enter() {
  TheTaskMgr->ClearTasks();
  HeldButtonPanel::Enter();
  mLoadProfiler.Stop();
  Reset();
  SetPaused(false);
  DuviCamShot::mShotLOD = TheDuviUserMgr->GetNumParticipants() > kMaxTracksAtFullDetail;
}

void GamePanel::Exit() {
  if (!mMultiEvent) TheTaskMgr->ClearTasks();
  HeldButtonPanel::Exit();
  mReplay = true;
}

void GamePanel::Reset() {
  TheFrontEnd->LimitInputToParticipants();
  mGame->Reset();
  mGameState = kGameLoaded;
  mDriveClock = true;
  mResult = kGameRestart;
  mExcitement = mLastExcitement = kNumExcitements;
  mIntroShot = nullptr;
  Export(Message("reset"));
  mGame->Restart(true);
}

void GamePanel::Poll() {
  if (!IsLoaded()) return;
  HeldButtonPanel::Poll();
  if (mGameState == kGameLoaded) return StartIntro();

  const ModeRules& rules = TheGameMode->Rules();
  if (rules.crowdReacts) SetExcitementLevel(mGame->GetCrowdExcitement());
  mGame->Poll();
  if (mGameState == kGameIntro && !mGame->IsWaiting() &&
      (rules.isPractice || TheTaskMgr->VideoSeconds() > kStartSeconds)) {
    StartGame();
  }
  if (mCrowdAudio) mCrowdAudio->Poll();
}

void GamePanel::StartIntro() {
  mGameState = kGameIntro;
  HandleType(Message("pick_intro"));
  if (mStartPaused) mGame->SetTimePaused(true);
  SetExcitementLevel(mGame->GetCrowdExcitement());
  mGame->StartIntro();
}

void GamePanel::StartGame() {
  if (!TheGameMode->Rules().isPractice) mGame->Start();
  mGameState = kGamePlaying;
  if (DataVariable("vocal_test").Bool()) RunVocalTest();
}

void GamePanel::RunVocalTest() {
  mDriveClock = false;
  for (float ms = 0; ms < TheSongDB->GetSongDurationMs(); ms += kVocalTestFrameMs) {
    TheTaskMgr->SetSeconds(ms / kMsPerSecond, false);
    mGame->Poll();
  }
  std::fflush(nullptr);
  std::quick_exit(EXIT_SUCCESS);
}

void GamePanel::SetPaused(bool paused) {
  SetPausedExceptCrowdAudio(paused);
  if (mCrowdAudio) mCrowdAudio->SetPaused(paused);
}

void GamePanel::SetPausedExceptCrowdAudio(bool paused) {
  if (!IsUp()) return;
  HeldButtonPanel::SetPaused(paused);
  mGame->SetGamePaused(paused, mGameState >= kGamePlaying);
}

void GamePanel::SetExcitementLevel(ExcitementLevel level) {
  if (level == mExcitement) return;
  mLastExcitement = std::exchange(mExcitement, level);
  Export(Message("excitement", level));
}

void GamePanel::SetGameOver(bool won) {
  if (IsGameOver()) return;
  const bool report = TheGameMode->Rules().isH2HArrangement && !mConfig.IsLocalNetwork();
  TheNetSession->EndGame(mGame->GetResult(won), report);
}

int GamePanel::OnGameEnded(GameResult result) {
  if (!mGame) return 1;
  mGame->ClearState();
  if (result == kGameRestart) {
    DataArray::Of({Symbol("game_restart")})->Execute();
    return 1;
  }
  mGameState = kGameOver;
  mResult = result;
  if (const Symbol message = ResultMessage(result); !message.Null()) Export(Message(message));
  Export(Message("game_over"));
  return 1;
}

void GamePanel::OnStartLoadSong(Symbol song) {
  auto* performer = dynamic_cast<QuickplayPerformer*>(MetaPerformer::Current());
  if (!performer) return Warn("start_load_song needs the quick-play performer");
  performer->ResetSongs();
  performer->SelectSong(0, song);
  mFailureReported = false;
  CreateGame();
}

void GamePanel::OnStartSongNow() {
  Reset();
  StartIntro();
}

DataNode GamePanel::Handle(DataArray* msg, bool warn) {
  using Self = GamePanel;
  static const MessageTable<Self> kMessages{
      {"start_load_song", &Self::OnStartLoadSong},
      {"start_song_now", &Self::OnStartSongNow},
      {"start_game", &Self::StartGame},
      {"set_start_paused", [](Self& self, bool paused) { self.mStartPaused = paused; }},
      {"set_paused_except_crowd_audio", &Self::SetPausedExceptCrowdAudio},
      {"in_intro", [](Self& self) { return self.mGameState == kGameIntro; }},
      {"is_playing", [](Self& self) { return self.mGameState == kGamePlaying; }},
      {"is_game_over", &Self::IsGameOver},
      {"lost", [](Self& self) { return self.IsGameOver() && self.mResult == kGameLost; }},
      {"load_crowd_audio",
       [](Self& self) {
         self.mCrowdAudio.reset();
         self.mCrowdAudio = std::make_unique<CrowdAudio>();
       }},
      {"unload_crowd_audio", [](Self& self) { self.mCrowdAudio.reset(); }},
      {"send_restart_game_net_msg", [](Self&) { TheNetSession->SendMsgToAll(RestartGameMsg()); }},
      {GameEndedMsg::kType, &Self::OnGameEnded},
  };
  DataNode result = kMessages.Dispatch<HeldButtonPanel>(*this, msg, false);
  if (result.IsUnhandled()) result = mConfig.Handle(msg, false);
  if (result.IsUnhandled()) result = MsgSource::Handle(msg, false);
  if (result.IsUnhandled() && warn) ReportUnhandled(this, msg);
  return result;
}

bool GamePanel::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<GamePanel> kProperties{
      {"intro_shot", &GamePanel::mIntroShot},  {"multi_event", &GamePanel::mMultiEvent},
      {"excitement", &GamePanel::mExcitement}, {"last_excitement", &GamePanel::mLastExcitement},
      {"replay", &GamePanel::mReplay},
  };
  return kProperties.Sync(*this, value, path, index, op) ||
         mConfig.SyncProperty(value, path, index, op);
}
