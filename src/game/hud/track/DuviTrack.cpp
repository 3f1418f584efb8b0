// The record, the script surface and the course of a song. DuviTrackPlay.cpp has the rest.

#include "game/hud/track/DuviTrack.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/obj/Task.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/trigger/EventTrigger.h"
#include "engine/system/SystemConfig.h"
#include "game/hud/meters/DuviPowerMeter.h"
#include "game/hud/meters/StreakMeter.h"
#include "game/hud/panel/TrackPanelDirBase.h"
#include "game/hud/track/TrackInterface.h"
#include "game/hud/widgets/SceneEvents.h"
#include "platform/machine/Clock.h"

namespace {

constexpr int kDefaultMaxMultiplier = 4;
constexpr char kDefaultIcon[] = "G";
constexpr float kPlayerIntroSeconds = 2;
/// From dropping out until the track says so.
constexpr float kFailedFeedbackDelay = 1;

void FireByDefaultName(ObjPtr<EventTrigger>& trigger, ObjectDir& scene, std::string_view name) {
  if (!trigger) trigger = scene.Find<EventTrigger>(name, false);
  Fire(trigger);
}

}  // namespace

DuviTrack::DuviTrack(Vtn::Object* owner)
    : mMaxMultiplier(kDefaultMaxMultiplier),
      mParent(owner),
      mPowerMeter(owner),
      mStreakMeter(owner),
      mPlayerIntro(owner),
      mPopupObject(owner),
      mPlayerFeedback(owner),
      mFailedFeedback(owner),
      mRetractTrig(owner),
      mResetTrig(owner),
      mDeployTrig(owner),
      mStopDeployTrig(owner),
      mIntroTrig(owner),
      mFinaleTarget(owner),
      mHideTask(owner),
      mFailedTask(owner) {}

DuviTrack::~DuviTrack() = default;

DataNode DuviTrack::Handle(DataArray* msg, bool warn) {
  static const MessageTable<DuviTrack> kMessages{
      {"init", &DuviTrack::Init},
      {"reset", &DuviTrack::Reset},
      {"track_reset", &DuviTrack::TrackReset},
      {"setup_player_intro", &DuviTrack::SetupPlayerIntro},
      {"setup_crowd_meter", &DuviTrack::SetupCrowdMeter},
      {"set_player_local", &DuviTrack::SetPlayerLocal},
      {"has_net_player", &DuviTrack::HasNetPlayer},
      {"has_local_player", &DuviTrack::HasLocalPlayer},
      {"get_player_difficulty", &DuviTrack::GetPlayerDifficulty},

      {"play_intro", &DuviTrack::PlayIntro},
      {"retract", [](DuviTrack& self) { self.Retract(false); }},
      {"immediate_retract", [](DuviTrack& self) { self.Retract(true); }},
      {"game_won", &DuviTrack::GameWon},
      {"game_won_finale", [](DuviTrack& self) { self.StartFinale(platform::Clock::Nanos()); }},
      {"game_over", &DuviTrack::GameOver},

      {"disable_player", &DuviTrack::DisablePlayer},
      {"failed_task", &DuviTrack::FailedTask},
      {"save_player", &DuviTrack::SavePlayer},
      {"enable_player", &DuviTrack::EnablePlayer},
      {"player_disabled", &DuviTrack::PlayerDisabled},
      {"player_saved", &DuviTrack::PlayerSaved},

      {"set_multiplier", &DuviTrack::SetMultiplier},
      {"set_streak", &DuviTrack::SetStreak},
      {"streak_broken", &DuviTrack::BreakStreak},
      {"super_streak", &DuviTrack::SuperStreak},
      {"deploy", &DuviTrack::Deploy},
      {"stop_deploy", &DuviTrack::StopDeploy},

      {"spotlight_fail", [](DuviTrack& self) { self.SpotlightFail(false); }},
      {"spotlight_fail_guilty", [](DuviTrack& self) { self.SpotlightFail(true); }},
      {"set_tambourine", &DuviTrack::SetTambourine},
      {"fill_reset", &DuviTrack::FillReset},
      {"enter_coda", &DuviTrack::EnterCoda},
      {"coda_blown", [](DuviTrack& self) { self.CodaFail(false); }},
      {"coda_fail", [](DuviTrack& self) { self.CodaFail(true); }},
      {"coda_success", &DuviTrack::CodaSuccess},
      {"popup_help", &DuviTrack::PopupHelp},
  };
  return kMessages.Dispatch<>(*this, msg, warn);
}

bool DuviTrack::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<DuviTrack> kProperties{
      {"instrument", &DuviTrack::mInstrument},
      {"disabled", &DuviTrack::mDisabled},
      {"simulated_net", &DuviTrack::mSimulatedNet},
      {"player_intro", &DuviTrack::mPlayerIntro},
      {"star_power_meter", &DuviTrack::mPowerMeter},
      {"streak_meter", &DuviTrack::mStreakMeter},
      {"popup_object", &DuviTrack::mPopupObject},
      {"player_feedback", &DuviTrack::mPlayerFeedback},
      {"failed_feedback", &DuviTrack::mFailedFeedback},
      {"parent", &DuviTrack::mParent},
      {"retract_trig", &DuviTrack::mRetractTrig},
      {"reset_trig", &DuviTrack::mResetTrig},
      {"deploy_trig", &DuviTrack::mDeployTrig},
      {"stop_deploy_trig", &DuviTrack::mStopDeployTrig},
      {"intro_trig", &DuviTrack::mIntroTrig},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void DuviTrack::LoadTrack(BinStream& in, bool proxy, bool loadingProxyFromDisk,
                          bool skipProxyObjects) {
  const int rev = in.Get<int32_t>();
  const bool simulatedNet = in.Get<bool>();
  const Symbol instrument = in.Get<Symbol>();
  if (!loadingProxyFromDisk) {
    mSimulatedNet = simulatedNet;
    mInstrument = instrument;
  }
  if (rev >= 1 && !proxy) in >> mPowerMeter >> mStreakMeter;
  if (!skipProxyObjects || !proxy) {
    in >> mPlayerIntro;
    if (rev < 1) in >> mPowerMeter >> mStreakMeter;
    in >> mPopupObject >> mPlayerFeedback >> mFailedFeedback;
  }
  if (!proxy) in >> mRetractTrig >> mResetTrig >> mDeployTrig >> mStopDeployTrig >> mIntroTrig;
}

void DuviTrack::CopyTrack(const DuviTrack* from) {
  mDisabled = from->mDisabled;
  mSimulatedNet = from->mSimulatedNet;
  mInstrument = from->mInstrument;
  mPlayerIntro = from->mPlayerIntro;
  mPowerMeter = from->mPowerMeter;
  mStreakMeter = from->mStreakMeter;
  mPopupObject = from->mPopupObject;
  mPlayerFeedback = from->mPlayerFeedback;
  mFailedFeedback = from->mFailedFeedback;
  mFinaleTarget = from->mFinaleTarget;
  mRetractTrig = from->mRetractTrig;
  mResetTrig = from->mResetTrig;
  mDeployTrig = from->mDeployTrig;
  mStopDeployTrig = from->mStopDeployTrig;
  mIntroTrig = from->mIntroTrig;
}

// The surroundings

const String& DuviTrack::ThisName() const { return ThisDir()->Name(); }

TrackPanelDirBase* DuviTrack::MyTrackPanelDir() const {
  return dynamic_cast<TrackPanelDirBase*>(ThisDir()->Dir());
}

Vtn::Object* DuviTrack::FindGameMode() const {
  return ThisDir()->Dir()->FindObject("gamemode", true);
}

bool DuviTrack::GameModeFlag(Symbol property) const {
  const Vtn::Object* mode = FindGameMode();
  return mode && mode->Property(property).Bool();
}

void DuviTrack::FireSceneTrigger(std::string_view name) {
  Fire(ThisDir()->Find<EventTrigger>(name, false));
}

void DuviTrack::SetStreakMeter(StreakMeter* meter) { mStreakMeter = meter; }

void DuviTrack::SetPlayerIntro(RndDir* scene) { mPlayerIntro = scene; }

void DuviTrack::SetPopupObject(RndDir* scene) { mPopupObject = scene; }

void DuviTrack::SetPlayerFeedback(RndDir* scene) { mPlayerFeedback = scene; }

void DuviTrack::SetFailedFeedback(RndDir* scene) { mFailedFeedback = scene; }

// The player

bool DuviTrack::HasNetPlayer() const { return mParent && mParent->HasNetPlayer(); }

bool DuviTrack::HasLocalPlayer() const { return mParent && mParent->HasLocalPlayer(); }

int DuviTrack::GetPlayerDifficulty() const { return mParent ? mParent->GetPlayerDifficulty() : 0; }

String DuviTrack::GetUserName() const { return mParent ? mParent->GetUserName() : String(); }

String DuviTrack::GetTrackIcon() const { return mParent ? mParent->GetTrackIcon() : kDefaultIcon; }

// Set-up

void DuviTrack::Init(Vtn::Object* track) {
  if (track) mParent = dynamic_cast<TrackInterface*>(track);
  Reset();
}

void DuviTrack::SetMaxMultiplier(int multiplier) {
  mMaxMultiplier = multiplier;
  if (mStreakMeter) mStreakMeter->SetMaxMultiplier(multiplier);
}

void DuviTrack::CombineStreakMultipliers(bool combine) {
  if (mStreakMeter) mStreakMeter->SetCombined(combine);
}

void DuviTrack::SetNoOverdrive() {
  mNoOverdrive = true;
  if (mPowerMeter) mPowerMeter->SetNoOverdrive();
}

void DuviTrack::Reset() {
  ResetMeters();
  ResetFeedback();
  ClearFinaleHelp();
  if (mParent) {
    mParent->SetBonusGems(false);
    FillReset();
  }
  FireByDefaultName(mResetTrig, *ThisDir(), "reset.trig");
  // The trigger has taken the looks of the last attempt away.
  mSuperStreak = mWarningShown = false;
  TrackReset();
  StopDeploy();
  if (mStreakMeter) {
    mStreakMeter->SetDuviMultiplier(1);
    mStreakMeter->EndOverdrive();
  }
  ResetPopup();
  if (mPopupObject && mParent) {
    // The scene may have been lent to somebody else before.
    mPopupObject->SetProperty("popup_help_disabled", mParent->ShouldDisablePopupHelp());
  }
  SetupPlayerIntro();
  if (mParent && mParent->InGame()) SetupCrowdMeter();
}

void DuviTrack::ResetMeters() {
  const bool hasPlayer = mParent && mParent->HasPlayer();
  if (mPowerMeter) {
    mPowerMeter->Reset();
    if (hasPlayer && !mNoOverdrive) mPowerMeter->SetShowing(true);
  }
  if (!mStreakMeter) return;
  mStreakMeter->Reset();
  if (!hasPlayer) return;
  mStreakMeter->SetShowing(true);
  SetMaxMultiplier(kDefaultMaxMultiplier);
}

void DuviTrack::ResetFeedback() {
  Send(mPlayerFeedback, Message("reset"));
  if (!mFailedFeedback) return;
  Send(mFailedFeedback, Message("reset"));
  if (mParent && mParent->GetNoBackFromBrink()) mFailedFeedback->SetProperty("no_saving", 1);
  Cancel(mFailedTask);
}

void DuviTrack::SetupPlayerIntro() {
  Cancel(mHideTask);
  if (!mPlayerIntro) return;
  const String name = mParent ? mParent->GetPlayerName() : String();
  Send(mPlayerIntro, Message("reset"));
  Send(mPlayerIntro, Message("setup_player", GetTrackIcon(), name));
}

// The course of a song

void DuviTrack::PlayIntro() {
  if (mParent && mParent->FailedAtStart()) {
    DisablePlayer(0);
  } else if (mPlayerIntro) {
    ShowPlayerIntro();
  }
  if (mParent) mParent->RefreshPlayerHUD();
  mInPlay = true;
}

/// A remote band mate's name stays on the track, faintly; any other goes after a moment.
void DuviTrack::ShowPlayerIntro() {
  if (IsRemote() && (!FindGameMode() || GameModeFlag("is_duvi_arrangement"))) {
    Send(mPlayerIntro, Message("fade"));
  } else {
    mHideTask = SendLater(mPlayerIntro, Message("hide"), kPlayerIntroSeconds);
  }
  Send(mPlayerIntro, Message("intro"));
  if (mParent && mParent->PlayerDisconnected()) DisablePlayer(0);
}

void DuviTrack::Retract(bool immediate) {
  if (immediate) {
    Reset();
    FireSceneTrigger("immediate_retract.trig");
  } else {
    FireByDefaultName(mRetractTrig, *ThisDir(), "retract.trig");
    Send(mPlayerFeedback, Message("reset"));
  }
  mInPlay = false;
}

void DuviTrack::GameWon() {
  Send(mPlayerFeedback, Message("reset"));
  GameOver();
}

void DuviTrack::GameOver() {
  Send(mPlayerIntro, Message("reset"));
  ResetPopup();
  Send(mFailedFeedback, Message("reset"));
  Retract(false);
  Cancel(mFailedTask);
}

void DuviTrack::StartFinale(int64_t nanoseconds) {
  mFinaleStart = nanoseconds;
  GameWon();
  if (HasLocalPlayer() && mFinaleTarget) {
    mFinaleTarget->HandleType(Message("end_game_start_inst", mInstrument));
  }
}

void DuviTrack::ClearFinaleHelp() {
  if (!mFinaleStart || !mFinaleTarget) return;
  using platform::Clock;
  const float shown = static_cast<float>(Clock::Nanos() - *mFinaleStart) / Clock::kNanosPerSecond;
  const auto least =
      SystemConfig("objects", ThisDir()->ClassName())->Find<float>("min_finale_help_time");
  SendLater(mFinaleTarget, Message("end_game_end"), std::max(least - shown, 0.0f));
  mFinaleStart.reset();
}

// Dropping out and coming back

void DuviTrack::DisablePlayer(int reason) {
  const bool disconnected = mParent && mParent->PlayerDisconnected();
  if (mDisabled && disconnected) {
    Send(mFailedFeedback, Message("reset"));
    // By then another player may have this one's place.
    SendLater(ThisDir(), Message("failed_task", disconnected, reason), 0);
  } else if (mDisabled && !(mParent && mParent->FailedAtStart())) {
    return;
  }
  FireSceneTrigger("bfb_failed.trig");
  Send(mPlayerFeedback, Message("reset"));
  ResetPopup();
  mDisabled = true;
  if (mParent) mParent->SetGemsEnabled(-1);
  if (TrackPanelDirBase* panel = MyTrackPanelDir()) {
    panel->DisablePlayer(mInstrument, disconnected);
  }
  Cancel(mFailedTask);
  mFailedTask =
      SendLater(ThisDir(), Message("failed_task", disconnected, reason), kFailedFeedbackDelay);
}

void DuviTrack::FailedTask(bool disconnected, int reason) {
  if (!mFailedFeedback) return;
  if (DisplayInstrument() != kInstVocals) Send(mPlayerIntro, Message("intro"));
  Send(mFailedFeedback,
       disconnected ? Message("disconnected") : Message("failed", reason, IsRemote()));
}

void DuviTrack::SavePlayer() {
  if (!mDisabled) return;
  Cancel(mFailedTask);
  FireSceneTrigger("bfb_saved.trig");
  if (mFailedFeedback) {
    if (HasLocalPlayer()) Send(mPlayerIntro, Message("hide"));
    Send(mFailedFeedback, Message("saved", IsRemote()));
  }
  if (mParent) mParent->SetGemsEnabledByPlayer();
  EnableOnPanel();
}

void DuviTrack::EnablePlayer() {
  if (!mDisabled) return;
  Cancel(mFailedTask);
  FireSceneTrigger("bfb_reset.trig");
  mDisabled = false;
  EnableOnPanel();
}

void DuviTrack::EnableOnPanel() {
  if (TrackPanelDirBase* panel = MyTrackPanelDir()) panel->EnablePlayer(mInstrument);
}

void DuviTrack::PlayerDisabled() {
  if (mParent) mParent->DTSPopup(true);
}

void DuviTrack::PlayerSaved() {
  if (mParent) mParent->DTSPopup(false);
}
