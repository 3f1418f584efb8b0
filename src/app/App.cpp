#include "app/App.h"

#include <algorithm>

#include "engine/beatmatch/BeatMatch.h"
#include "engine/char/CharInit.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/input/Joypad.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/rnd/movie/Movie.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/wii/WiiRnd.h"
#include "engine/synth/Synth.h"
#include "engine/synth/SynthWii.h"
#include "engine/system/Debug.h"
#include "engine/system/Options.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataArray.h"
#include "engine/ui/UIManager.h"
#include "engine/world/WorldInit.h"
#include "game/band/characters/CharCache.h"
#include "game/band/characters/PrefabChar.h"
#include "game/band/songs/ContentMgr.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/hud/init/DuviInit.h"
#include "game/hud/init/TrackInit.h"
#include "game/menus/save/MemcardMgr.h"
#include "game/menus/save/SaveScreen.h"
#include "game/menus/shell/ContextChecker.h"
#include "game/menus/shell/DuviUI.h"
#include "game/menus/shell/InputMgr.h"
#include "game/menus/shell/MetaPanel.h"
#include "game/menus/sync/NetSync.h"
#include "game/net/Net.h"
#include "game/online/gateway/EntityUploader.h"
#include "game/online/gateway/OrbhallGateway.h"
#include "game/play/GameInit.h"
#include "platform/machine/Clock.h"
#include "platform/machine/Thread.h"
#include "platform/window/Window.h"

using platform::Clock;

namespace {

constexpr int kSymbolTextBytes = 640'000;
constexpr int kSymbolCount = 80'000;
constexpr int64_t kFrameNanos = Clock::kNanosPerSecond / App::kFramesPerSecond;
/// How long a controller may lie untouched before the screen saver may come. The desktop itself
/// hears only of its keyboard and mouse.
constexpr int64_t kIdleMs = 5 * 60'000;
constexpr Vtn::Color kDimmed{0, 0, 0, 0.9f};

}  // namespace

App::App(const SystemOptions& options) {
  StartEngine(options);
  StartGame();
  mFrameLimit = OptionInt("frames", mFrameLimit);
  mNextFrameNanos = Clock::Nanos();
}

App::~App() {
  // This undoes what was only being tried on.
  UIManager::UnloadPanels();
  if (SaveScreen::SaveChanges() != kMCSuccess) {
    Log("The latest scores and options are lost: the folder %s cannot be written to.\n",
        MemcardMgr::FolderName());
  }
}

void App::StartEngine(const SystemOptions& options) {
  Symbol::PreInit(kSymbolTextBytes, kSymbolCount);
  mSystems.Start([&] { SystemInit(options); }, SystemTerminate);
  mSystems.Start([this] { OpenWindow(); }, [this] { CloseWindow(); });
  mSystems.Start([this] { StartRenderer(); }, [this] { StopRenderer(); });
  mSystems.Start(UIManager::Create, UIManager::Destroy);
  mSplash.Show();
  mSystems.Start(ContentMgr::Init, ContentMgr::Terminate);
  mSystems.Start(DuviUserMgrInit, DuviUserMgrTerminate);
  mSystems.Start(Net::Init, Net::Terminate);
  mSystems.Start(OrbhallGateway::Init, OrbhallGateway::Terminate);
  mSystems.Start(EntityUploader::Init, EntityUploader::Terminate);
  mSystems.Start(SynthInit, SynthTerminate);
  mSystems.Start([] { Movie::Init(TheWiiSynth ? &TheWiiSynth->GetMixer() : nullptr); },
                 Movie::Terminate);
  mSystems.Start([this] { LoadCommonBank(); }, [this] { mCommonBank.Reset(); });
  CharInit();
  mSystems.Start(BeatMatchInit, BeatMatchTerminate);
  TrackInit();
  mSystems.Start(WorldInit, WorldTerminate);
}

void App::StartGame() {
  mSystems.Start([this] { mSharedTrack.LoadFile(FilePath("track/track_shared.vesk")); },
                 [this] { mSharedTrack.Reset(); });
  mSystems.Start(DuviInit, DuviTerminate);
  mSystems.Start(MetaPanel::Init, MetaPanel::Terminate);
  mSystems.Start(GameInit, GameTerminate);
  ContextCheckerInit();
  mSystems.Start(CharCache::Init, CharCache::Terminate);
  mSystems.Start(PrefabChar::Init, PrefabChar::Terminate);
  TheContentMgr->RefreshNow();
  mSystems.Start(DuviUI::Init, DuviUI::Terminate);
  mSystems.Start(InputMgr::Init, InputMgr::Terminate);
  mSystems.Start(NetSync::Init, NetSync::Terminate);
  TheUI->SetSink(TheDuviUI);
  mSystems.Start(UIManager::Init, UIManager::Terminate);
  mSplash.Finish();
}

void App::OpenWindow() {
  const DataArray* config = SystemConfig("window");
  String error;
  mWindow = platform::Window::Open(
      {.width = OptionInt("width", config->Find<int>("width")),
       .height = OptionInt("height", config->Find<int>("height")),
       .fullscreen = OptionBool("fullscreen", config->Find<bool>("fullscreen")),
       .offscreen = OptionBool("offscreen")},
      error);
  if (!mWindow) Fatal("Cannot open a window with OpenGL 3.3: %s", error);
  JoypadLabelKeys();
  if (mWindow->IsOffscreen() && !OptionBool("offscreen")) {
    Log("There is no display, so the game runs unseen.\n");
  }
}

void App::CloseWindow() { mWindow.reset(); }

void App::StartRenderer() {
  mRenderer = std::make_unique<WiiRnd>(*mWindow);
  mRenderer->Init();
  mRenderer->SetClearColor({0, 0, 0, 1});
}

void App::StopRenderer() {
  mRenderer->Terminate();
  mRenderer.reset();
}

void App::LoadCommonBank() {
  mCommonBank.LoadFile(FilePath(SystemConfig("sound", "banks")->Find<String>("common")));
}

void App::Run() {
  while (!ShouldExit()) RunFrame();
}

void App::RunFrame() {
  Poll();
  if (mDrawing) Draw();
  ++mFrameCount;
  WaitForNextFrame();
}

void App::SetDrawing(bool drawing) {
  mDrawing = drawing;
  TheWiiRnd->SetPreparing(drawing);
}

bool App::ShouldExit() const {
  return mWindow->CloseRequested() || mQuitSignals.Received() || SystemExitRequested() ||
         mFrameCount == mFrameLimit;
}

void App::Poll() {
  mWindow->Poll();
  mWindow->AllowScreenSaver(ThePlatformMgr->ScreenSaver() && JoypadIdleMs() > kIdleMs);
  if (IsPlayerAway()) TheUI->Handle(Message("player_away"), false);
  SystemPoll();
  TheContentMgr->Poll();
  TheSynth->Poll();
  TheNet->Poll();
  Orbhall->Poll();
  TheEntityUploader->Poll();
  TheNetSync->Poll();
  TheDuviUI->Poll();
  TheTaskMgr->Poll();
}

/// Whoever plays on a controller may well look at another window as well.
bool App::IsPlayerAway() const {
  return mWindow->IsMinimized() ||
         (mWindow->IsKeyboardAway() &&
          TheDuviUserMgr->IsParticipating(JoypadGetUserFromPadNum(JoypadKeyboardPad())));
}

void App::Draw() {
  TheRnd->BeginDrawing();
  TheCharCache->LoadingDraw();
  TheDuviUI->Draw();
  if (!TheRnd->AppDraw()) {
    TheRnd->EndWorld();
    TheRnd->DefaultCam()->Select();
    TheRnd->DrawRectScreen({0, 0, 1, 1}, kDimmed, TheRnd->OverlayMat());
  }
  TheRnd->EndDrawing();
}

// A late frame is not made up for: rushing the next ones would only add a second jolt.
void App::WaitForNextFrame() {
  mNextFrameNanos = std::max(mNextFrameNanos + kFrameNanos, Clock::Nanos());
  platform::SleepUntil(mNextFrameNanos);
}
