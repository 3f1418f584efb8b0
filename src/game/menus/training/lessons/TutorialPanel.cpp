#include "game/menus/training/lessons/TutorialPanel.h"

#include <algorithm>

#include "engine/beatmatch/conductor/MasterAudio.h"
#include "engine/beatmatch/matcher/BeatMatchController.h"
#include "engine/math/SongTime.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/input/Joypad.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/synth/Fader.h"
#include "engine/synth/Synth.h"
#include "engine/synth/sequence/Sfx.h"
#include "engine/system/SystemConfig.h"
#include "engine/ui/UIManager.h"
#include "game/band/setup/Controllers.h"
#include "game/band/setup/GameConfig.h"
#include "game/menus/training/VoiceMgr.h"
#include "game/menus/training/lessons/TutorialDrawPanel.h"
#include "game/play/gems/GemPlayer.h"
#include "game/play/session/Game.h"

namespace {

/// The song stays audible beneath a spoken line.
constexpr float kDbQuiet = -30;

}  // namespace

TutorialPanel::TutorialPanel(Symbol mainPanel)
    : mMainPanel(mainPanel), mSongFader(Vtn::Object::New<Fader>()) {}

TutorialPanel::~TutorialPanel() = default;

DataNode TutorialPanel::Handle(DataArray* msg, bool warn) {
  using Self = TutorialPanel;
  static const MessageTable<Self> kMessages{
      {"play_vo",
       [](Self& self, const DataNode& event) {
         if (self.mVoice) self.mVoice->Play(event.ForceSym());
       }},
      {"is_vo_playing", [](Self& self) { return self.mVoice && self.mVoice->HasStream(); }},
      {"reset_vo", &Self::AbortVoice},
      {"pause_vo", [](Self& self) { self.PauseVoice(true); }},
      {"unpause_vo", [](Self& self) { self.PauseVoice(false); }},

      {"set_tutorial_player", &Self::SetTutorialPlayer},
      {"get_tutorial_player", &Self::GetTutorialPlayer},
      {"enable_controller", &Self::EnableController},
      {"disable_controller", &Self::DisableController},
      {"reset_controller", &Self::ResetController},
      {"make_flash", &Self::OnMakeFlash},
      {"start_autoplay_bre", &Self::StartAutoplayBRE},
      {"stop_autoplay_bre", &Self::StopAutoplayBRE},

      {"setup_fader",
       [](Self& self) {
         if (TheGame) TheGame->AddMusicFader(self.mSongFader.get());
       }},
      {"set_song_volume", [](Self& self, float db) { self.mSongFader->SetVal(db); }},
      {"fade_song_out", [](Self& self, float seconds) { self.FadeSong(kDbQuiet, seconds); }},
      {"fade_song_in", [](Self& self, float seconds) { self.FadeSong(0, seconds); }},
      {"mute_all_tracks",
       [](Self&) {
         if (TheGame) TheGame->GetAudio()->MuteAllTracks();
       }},
      {"set_sfx_volume", &Self::SetSFXVolume},
      {"start_ambient_loop", &Self::StartAmbientLoop},
      {"stop_ambient_loop", &Self::StopAmbientLoop},
      {"pause_ambient_loop", &Self::PauseAmbientLoop},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

// The panel's life

void TutorialPanel::Load() {
  UIPanel::Load();
  mVoice = std::make_unique<VoiceMgr>(SystemConfig("sound", "tutorial"));
}

void TutorialPanel::Unload() {
  mVoice.reset();
  UIPanel::Unload();
}

void TutorialPanel::Enter() {
  mAmbiencePlaying = false;
  mAmbience = FindInScene<Sfx>("tutorial_amb.cue", false);
  StopAutoplayBRE();
  JoypadSubscribe(this);
  SetupJoypadMapping();
  mFlashers.clear();
  mClock.Restart();
  mSeconds = 0;
  TheTaskMgr->SetTutorialSeconds(0, false);
  UIPanel::Enter();
  TutorialDrawPanel::ShowEverywhere(this);
}

void TutorialPanel::Exit() {
  mAmbiencePlaying = false;
  mAmbience = nullptr;
  StopAutoplayBRE();
  JoypadUnsubscribe(this);
  mController.reset();
  UIPanel::Exit();
  TutorialDrawPanel::ShowEverywhere(this);
}

void TutorialPanel::Poll() {
  if (!Paused()) {
    mSeconds = mClock.Ms() / kMsPerSecond;
    TheTaskMgr->SetTutorialSeconds(mSeconds, false);
    if (mVoice) mVoice->Poll();
    if (mAutoplay) mAutoplay->PollAutoplayBRE(mSeconds, mTutorialPlayer);
  }
  UpdateFlashers();
  UIPanel::Poll();
}

void TutorialPanel::SetPaused(bool paused) {
  if (paused && mClock.Running()) {
    mClock.Stop();
    // Leaves the time line with no step, which its tasks would go on taking.
    TheTaskMgr->SetTutorialSeconds(TheTaskMgr->TutorialSeconds(), false);
  } else if (!paused && !mClock.Running()) {
    mClock.Start();
  }
  PauseVoice(paused);
  UIPanel::SetPaused(paused);
}

// Input

void TutorialPanel::SetupJoypadMapping() {
  mController.reset();
  DuviUser* user = TheDuviUserMgr->GetDuviUser(mTutorialPlayer);
  if (!user) return;
  const DataArray* config =
      SystemConfig("beatmatcher", "controller", controllers::GetController(user));
  mController = NewController(mTutorialPlayer, config, this, false, false);
}

void TutorialPanel::ResetController() {
  if (IsUp()) SetupJoypadMapping();
}

void TutorialPanel::SetInputBlocked(bool blocked) {
  if (mController) mController->Disable(blocked);
  if (TheGame) TheGame->SetNeverAllowInput(blocked);
  Player* player = TheGameConfig->GetPlayer(mTutorialPlayer);
  if (!player) return;
  player->SetPaused(blocked);
  if (blocked) {
    player->DisableController();
  } else {
    player->EnableController();
  }
}

void TutorialPanel::StartAutoplayBRE(float maxGapSeconds, bool soundDrums) {
  auto* player = dynamic_cast<GemPlayer*>(TheGame ? TheGame->GetActivePlayer(0) : nullptr);
  if (player) mAutoplay.emplace(player, mSeconds, maxGapSeconds, soundDrums);
}

// The picture

/// {panel make_flash drawable frames}
void TutorialPanel::OnMakeFlash(DataArray* msg) {
  if (msg->Size() < Message::kFirstArg + 2) return;
  auto* drawable = msg->Obj<RndDrawable>(Message::kFirstArg);
  const int frames = msg->Int(Message::kFirstArg + 1);
  const auto flasher = std::ranges::find_if(
      mFlashers, [drawable](const Flasher& other) { return other.drawable == drawable; });
  if (flasher != mFlashers.end()) {
    flasher->frames = frames;
  } else if (drawable) {
    drawable->SetShowing(true);
    mFlashers.push_back({{this, drawable}, frames});
  }
}

void TutorialPanel::UpdateFlashers() {
  for (Flasher& flasher : mFlashers) {
    if (--flasher.frames < 0 && flasher.drawable) flasher.drawable->SetShowing(false);
  }
  mFlashers.remove_if([](const Flasher& flasher) { return flasher.frames < 0; });
}

void TutorialPanel::DrawBackground() const { RenderGroup("background.grp"); }

void TutorialPanel::DrawTVScreen() const {
  for (const char* name : {"tv_screen_specific.grp", "tv_screen.grp", "tv_screen_generic.grp"}) {
    RenderGroup(name);
  }
}

void TutorialPanel::DrawTVOverlay() const {
  for (const char* name : {"tv_ui_overlay_specific.grp", "tv_ui_overlay.grp",
                           "tv_ui_overlay_generic.grp", "tv_overlay.grp"}) {
    RenderGroup(name);
  }
}

void TutorialPanel::RenderGroup(std::string_view name) const {
  const auto* panel = ObjectDir::sMainDir->Find<UIPanel>(mMainPanel.View(), false);
  auto* group = panel ? panel->FindInScene<RndGroup>(name, false) : nullptr;
  if (!group) return;
  if (RndCam* cam = TheUI->Cam()) cam->Select();
  group->DrawShowing();
}

// The sound

void TutorialPanel::SetSFXVolume(float db) { TheSynth->SfxFader()->SetVal(db); }

void TutorialPanel::FadeSong(float db, float seconds) {
  mSongFader->DoFade(db, seconds * kMsPerSecond);
}

void TutorialPanel::AbortVoice() {
  if (mVoice) mVoice->Abort();
}

void TutorialPanel::PauseVoice(bool pause) {
  if (mVoice) mVoice->SetPaused(pause);
}

void TutorialPanel::StartAmbientLoop() {
  if (mAmbience && !std::exchange(mAmbiencePlaying, true)) mAmbience->Play();
}

void TutorialPanel::StopAmbientLoop() {
  if (mAmbience && std::exchange(mAmbiencePlaying, false)) mAmbience->Stop();
}

void TutorialPanel::PauseAmbientLoop(bool pause) {
  if (mAmbience && mAmbiencePlaying) mAmbience->Pause(pause);
}
