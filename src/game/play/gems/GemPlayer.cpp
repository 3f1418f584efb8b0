#include "game/play/gems/GemPlayer.h"

#include "engine/beatmatch/conductor/BeatMaster.h"
#include "engine/beatmatch/conductor/MasterAudio.h"
#include "engine/beatmatch/matcher/BeatMatchController.h"
#include "engine/beatmatch/matcher/BeatMatcher.h"
#include "engine/math/SongTime.h"
#include "engine/synth/sequence/FxSend.h"
#include "engine/synth/stream/Stream.h"
#include "engine/system/SystemConfig.h"
#include "game/band/profile/GameplayOptions.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/setup/Controllers.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/songs/SongMgr.h"
#include "game/hud/track/DuviTrack.h"
#include "game/hud/track/GemMultiplier.h"
#include "game/play/ensemble/CommonPhraseCapturer.h"
#include "game/play/gems/GuitarFx.h"
#include "game/play/session/Game.h"
#include "game/play/session/GamePanel.h"
#include "game/play/song/SongDB.h"
#include "game/track/gems/GemManager.h"
#include "game/track/gems/GemTrack.h"
#include "game/track/gems/PlayerState.h"
#include "game/track/panel/TrackPanel.h"

GemPlayer::Settings::Settings() {
  const DataArray* starPower = SystemConfig("scoring", "star_power");
  whammyRate = starPower->Find<float>("whammy_rate");
  whammySpeed = starPower->Find<float>("whammy_speed") / 100;
  whammyTimeoutMs = starPower->Find<float>("whammy_timeout") * kMsPerSecond;
  crashFillHits = starPower->Find<int>("crash_fill_ready_hits");
}

GemPlayer::GemPlayer(DuviUser* user, BeatMaster* conductor, Duvi* band, int trackNum)
    : Player(user, band, trackNum), mConductor(conductor) {
  DataArray* songAudio = TheSongMgr->SongAudioData(MetaPerformer::Current()->Song());
  mMatcher = std::make_unique<BeatMatcher>(UserNum(), GetSlot(), controllers::GetController(user),
                                           conductor->GetSongData(), songAudio,
                                           SystemConfig("beatmatcher"), conductor);
  mMatcher->SetSyncOffset(TheProfileMgr->GetSyncOffset(user->GetPadNum()));
  mMatcher->RegisterSink(*this);
  mMatcher->DrivePitchBendExternally(IsNet());
  mMatcher->EnableWhammy(!TheGameMode->Rules().isJukebox);
  GemPlayer::ResetController(true);
  SetTypeDef(SystemConfig("player", "handlers"));
  CreateGuitarFx(songAudio);
}

GemPlayer::~GemPlayer() = default;

bool GemPlayer::InDrumTrainer() { return TheGameMode->Rules().isDrumTrainer; }

const GameGem& GemPlayer::GemAt(int gem) const { return TheSongDB->GetGem(GetTrackNum(), gem); }

const SongPos& GemPlayer::GetSongPos() const { return mMatcher->GetSongPos(); }

int GemPlayer::CurrentTick() const { return TruncateToInt(GetSongPos().totalTick); }

MasterAudio& GemPlayer::Audio() const { return *mConductor->GetAudio(); }

GemTrackDir* GemPlayer::TrackScene() const { return mTrack ? mTrack->GetTrackDir() : nullptr; }

void GemPlayer::SetTrack(int trackNum) {
  Player::SetTrack(trackNum);
  mMatcher->SetTrack(trackNum);
  if (IsNet()) Audio().SetRemoteTrack(trackNum);
}

void GemPlayer::ConfigureBehavior() {
  const bool hasEnergy = TheGameMode->Rules().enableStarPower;
  EditBehavior() = {.tiltDeploysDuviEnergy = hasEnergy && !IsDrums(),
                    .fillsDeployDuviEnergy = hasEnergy && IsDrums(),
                    .requireAllCodaLanes = !IsDrums(),
                    .canFreestyleBeforeGems = IsDrums(),
                    .hasSolos = HasSolos(GetTrackType()),
                    .streakType = GetUser()->GetTrackSym(),
                    .maxMultiplier = MaxGemMultiplier(GetTrackType())};
}

void GemPlayer::PostLoad() {
  mGemStates.resize(TheSongDB->GetTotalGems(GetTrackNum()));
  mMatcher->SetCodaStartTick(TheGameMode->Rules().isJukebox ? BeatMatcher::kNoCoda
                                                            : TheSongDB->GetCodaStartTick());
  AttachSends();
}

bool GemPlayer::IsReady() const { return mMatcher->IsReady(); }

void GemPlayer::Start() {
  HookupTrack();
  mMatcher->Start();
  if (!TheGameMode->Rules().isTutorial) EnableController();
  SetAutoplay(GetUser()->IsAutoplay());
  // The others were not yet there to hear what the guitar's switch stood at.
  if (mGuitarFx && !IsNet()) HandleType(Message("send_guitar_fx", mEffect));
  // Energy from the last song came before there was a track to lay the fills out on.
  if (IsDrums() && CanDeployStarPower()) EnableDrumFills(true);
}

void GemPlayer::HookupTrack() {
  const TrackPanel* panel = GetTrackPanel();
  if (!panel || !panel->IsUp()) return;
  mTrack = dynamic_cast<GemTrack*>(panel->GetTrack(UserNum()));
  if (mTrack) mTrack->SetInCoda(false);
}

void GemPlayer::Poll(float ms, const SongPos& pos) {
  if (HasLost()) return;
  SetSyncOffset(TheGame->GetSyncOffset(GetUser()->GetPadNum()));
  mJustUnpaused = false;
  mMatcher->Poll(ms);

  if (mWhammy.active && TheGameMode->Rules().enableStarPower) {
    const float ticks = pos.totalTick - PollPos().totalTick;
    AddEnergy(ticks * mSettings.whammyRate / kTicksPerBeat);
  }
  if (mController && mController->IsDisabled() && TheGame->AllowInput() &&
      GetEnabledState() == kPlayerEnabled && !HasReachedEnd() && !TheGamePanel->IsGameOver()) {
    EnableController();
  }
  mSolo.Poll(ms);
  Player::Poll(ms, pos);
  CheckHeldNote(ms);
  SetFilling(InFillNow(), CurrentTick());
  PollTrack();
  // What energy is left is of no more use, even where the last note has just brought it.
  if (NumGems() > 0 && IsPastLastGem()) PopupHelp("deploy", false);
  PollGuitarFx();
  if (HasReachedEnd()) mFinale.Begin();
}

void GemPlayer::PollTrack() {
  if (mTrack) mTrack->SetPlayerState(GetPlayerState());
}

PlayerState GemPlayer::GetPlayerState() const {
  PlayerState state;
  state.crowdWarning = IsInCrowdWarning();
  state.whammy = mWhammy.value;
  state.streak = GetCurrentStreak();
  return state;
}

void GemPlayer::ResetPassage(int tick) {
  SetFilling(false, tick);
  Audio().RestoreDrums(GetTrackNum());
  FinishHeldNote();
  mFill = {.forced = mFill.forced};
  mCoda = {};
  mSolo.Reset();
}

void GemPlayer::Restart() {
  mHeldNote.reset();  // Its judgement would count in the new attempt.
  if (mSolo.IsOpen() && TheGameMode->Rules().isPractice && mTrack) {
    if (DuviTrack* track = GetDuviTrack()) track->SoloHide();
    if (GemManager* gems = mTrack->GetGemManager()) gems->SetupGems(0);
  }
  ResetPassage(0);
  mFill.forced = false;
  mWhammy.active = false;
  mWhammy.movedMs = Whammy::kLongAgo;
  mFinale.Reset();
  mDrumWeightRow = {};

  mMatcher->Jump(0);
  mMatcher->Enable(true);
  mGemStates.assign(mGemStates.size(), {});
  ResetController(true);
  if (IsDrums() && !InDrumTrainer()) DisableFills();
  if (mTrack) mTrack->SetInCoda(false);
  if (mGuitarFx) SetGuitarFx();
  Player::Restart();
}

void GemPlayer::Jump(float ms, bool jumpMatcher) {
  ResetPassage(MsToTickI(ms));
  LeaveCoda();
  if (mTrack) mTrack->Jump(ms);
  if (jumpMatcher) mMatcher->Jump(ms);
}

void GemPlayer::ResetGemStates(float ms) {
  mMatcher->ResetGemStates(ms);
  mGemStates.assign(mGemStates.size(), {});
}

float GemPlayer::GetSongMs() const { return Audio().GetTime(); }

void GemPlayer::SetPaused(bool paused) {
  // The count-in takes no input, and what is played while a new attempt is being prepared would be
  // judged in the old one.
  const bool closed = !TheGame->UseSyncedWait() && (TheGame->IsWaiting() || !TheGame->AllowInput());
  if (paused || closed) LetGo();
  if (paused) return;
  // The controller reports at once what is held.
  mJustUnpaused = true;
  ResetController(closed);
}

void GemPlayer::SetMusicSpeed(float speed) {
  if (Stream* stream = Audio().GetStream()) stream->SetSpeed(speed);
}

void GemPlayer::LocalSetEnabledState(EnabledState state, int tick, int userNum) {
  Player::LocalSetEnabledState(state, tick, userNum);
  const bool enabled = state == kPlayerEnabled;
  if (state == kPlayerBeingSaved) return;
  if (!enabled && TheGamePanel->GetState() == UIPanel::kUnloaded) return;
  mMatcher->Enable(enabled);
  PhraseCapturer().Enabled(this, GetTrackNum(), tick, enabled);
  if (!enabled) mSolo.Void();
  if (HasLeft()) mHeldNote.reset();  // Nobody can say how long it was held.
}

void GemPlayer::SetAutoplay(bool autoplay) {
  if (!IsNet()) GetUser()->SetAutoplay(autoplay);
  mMatcher->SetAutoplay(autoplay);
}

bool GemPlayer::IsAutoplay() const { return mMatcher->IsAutoplay(); }

void GemPlayer::SetControllerDisabled(bool disabled) {
  if (mController) mController->Disable(disabled || GetEnabledState() != kPlayerEnabled);
}

void GemPlayer::ResetController(bool disabled) {
  const Symbol type = controllers::GetController(GetUser());
  const bool lefty = GetUser()->GetGameplayOptions()->GetLefty();
  if (type == mControllerType && lefty == mLefty) return SetControllerDisabled(disabled);

  const bool alternateMapping = mController && mController->IsAlternateMapping();
  mMatcher->SetController(nullptr);
  mController.reset();
  mController = NewController(UserNum(), SystemConfig("beatmatcher", "controller", type),
                              mMatcher.get(), true, lefty);
  mControllerType = type;
  mLefty = lefty;
  mMatcher->SetControllerType(type);
  if (!mController) return;
  mController->SetDrumLayout(IsDrums());
  mController->UseAlternateMapping(alternateMapping);
  SetControllerDisabled(disabled);
}

void GemPlayer::LetGo() {
  mHeldNote.reset();  // Or the crowd would hear of its release.
  DisableController();
}

void GemPlayer::UpdateLeftyFlip() {
  if (mTrack) mTrack->UpdateLeftyFlip();
  ResetController(false);
}

void GemPlayer::EnableSwings(bool enable) { mMatcher->EnableController(enable); }

void GemPlayer::SetSyncOffset(float ms) { mMatcher->SetSyncOffset(ms); }

void GemPlayer::OverrideDrumSamples(DataArray* samples) { mMatcher->OverrideDrumSamples(samples); }

void GemPlayer::ResetDrumSamples() { mMatcher->ResetDrumSamples(); }

float GemPlayer::GetNotesHitFraction() const {
  if (IsCopy()) return GetStats().mNotesHitFraction;
  const auto hits = std::ranges::count(mGemStates, true, &GemState::hit);
  const auto judged = std::ranges::count_if(
      mGemStates, [](const GemState& gem) { return gem.hit || gem.missed || gem.passed; });
  return hits > 0 ? static_cast<float>(hits) / static_cast<float>(judged) : 0;
}

void GemPlayer::RecordSolo(int percent, bool soloButtonsOnly) {
  EditStats().UpdateBestSolo(percent);
  EditStats().mPerfectSoloWithSoloButtons |= percent == 100 && soloButtonsOnly;
}

int GemPlayer::GetNumStars() const { return GetStarsForScore(GetScore(), UserNum()); }

int GemPlayer::GetBaseMaxPoints() const {
  return static_cast<int>(TheSongDB->GetBaseMaxPoints(UserNum()));
}

int GemPlayer::GetBaseMaxStreakPoints() const {
  return static_cast<int>(TheSongDB->GetBaseMaxStreakPoints(UserNum()));
}

int GemPlayer::GetBaseBonusPoints() const {
  return static_cast<int>(TheSongDB->GetBaseBonusPoints(UserNum()));
}

void GemPlayer::SetTargetGhostScore(float target) {
  mGhostPointsPerGem = NumGems() > 0 ? target / static_cast<float>(NumGems()) : 0;
}
