#include "game/play/player/Player.h"

#include "engine/math/SongTime.h"
#include "engine/obj/MessageTable.h"
#include "engine/system/SystemConfig.h"
#include "game/band/setup/GameMode.h"
#include "game/hud/meters/DuviPowerMeter.h"
#include "game/hud/track/DuviTrack.h"
#include "game/net/session/NetSession.h"
#include "game/play/ensemble/Duvi.h"
#include "game/play/session/Game.h"
#include "game/play/session/GamePanel.h"
#include "game/play/song/SongDB.h"
#include "game/track/Track.h"

Player::Params::Params(TrackType type) {
  const DataArray* crowd = SystemConfig("scoring", "crowd");
  const Symbol returnKey =
      type == kTrackVocals ? "vocals_to_return_from_brink" : "time_to_return_from_brink";
  saveLevel = crowd->Find<float>("save_level");
  returnFromBrinkMs = crowd->Find<float>(returnKey) * kMsPerSecond;
  crowdLossPerMs = crowd->Find<float>("crowd_loss_per_sec") / kMsPerSecond;

  const DataArray* energy = SystemConfig("scoring", "duvi_energy");
  drainPerBeat = 1 / energy->Find<float>("deploy_beats");
  spotlightPhrase = energy->Find<float>("spotlight_phrase");
  deployThreshold = energy->Find<float>("deploy_threshold");
  saveEnergy = energy->Find<float>("save_energy");
  disablePauseMs = SystemConfig("player", "pausing")->Find<float>("disable_pause_ms");
}

Player::Player(DuviUser* user, Duvi* band, int trackNum)
    : Performer(user, band),
      mUser(user),
      mTrackType(user ? user->GetTrackType() : kTrackNone),
      mParams(mTrackType),
      mTrackNum(trackNum) {
  if (!user) return;
  TheNetSession->AddSink(this, "remote_player_left");
  mIsNet = mIsCopy = !user->IsLocalPlayer();
  mPlayerName = user->GetUserName();
}

int Player::UserNum() const { return mUser ? mUser->UserNum() : -1; }

int Player::GetSlot() const { return mUser ? mUser->GetSlot() : kNoSlot; }

Track* Player::GetTrack() const { return mUser ? mUser->GetTrack() : nullptr; }

DuviTrack* Player::GetDuviTrack() const {
  return GetTrack() ? GetTrack()->GetDuviTrack() : nullptr;
}

CommonPhraseCapturer& Player::PhraseCapturer() const {
  return GetDuvi()->GetCommonPhraseCapturer();
}

void Player::PopupHelp(Symbol topic, bool show) {
  if (DuviTrack* track = GetDuviTrack()) track->PopupHelp(topic, show);
}

void Player::TellTutorial(const Message& msg) {
  if (TheGameMode->Rules().isTutorial) Handle(msg, false);
}

void Player::Poll(float ms, const SongPos& pos) {
  PollMultiplier();
  if (!TheGamePanel->IsGameOver() && ms < TheSongDB->GetSongDurationMs()) PollEnabledState();
  PollTurn();
  Performer::Poll(ms, pos);
  BroadcastScore();
}

void Player::PollTurn() {
  if (!TheGameMode->Rules().separateParts) return;
  const bool awaits = AwaitsTurn();
  if (std::exchange(mAwaitsTurn, awaits) == awaits) return;
  PopupHelp("turn", awaits);
  Export(Message("awaits_turn", awaits));
}

bool Player::AwaitsTurn() const {
  return !TheSongDB->IsActive(PollMs(), mTrackNum, GetSlot()) &&
         TheSongDB->IsActive(PollMs(), mTrackNum, 1 - GetSlot());
}

void Player::PollMultiplier() {
  if (!TheGameMode->Rules().enableStreak) return;
  const int multiplier = GetIndividualMultiplier();
  if (std::exchange(mLastMultiplier, multiplier) == multiplier) return;
  if (DuviTrack* track = GetDuviTrack()) track->SetMultiplier(multiplier);
}

void Player::Restart() {
  if (HasLeft()) {
    SetEnabledState(kPlayerDisconnected, UserNum());
    mDisconnectedAtStart = true;
  } else {
    mEnabledState = kPlayerEnabled;
  }
  mDisabledExtents.clear();
  mInCoda = mDeploying = mRemoteSavePending = mAwaitsTurn = false;
  mTimesFailed = mBonusCount = mPendingSaves = mLastScoreSent = 0;
  mEnergy = mGhostScore = mLastScoreSendMs = mLastEnergySendMs = 0;

  Performer::Restart();
  EditStats().mFinalized = !mIsNet;
  if (mDisconnectedAtStart) Crowd().SetDisplayValue(0);
}

bool Player::CanPause() const {
  return PollMs() < TheSongDB->GetSongDurationMs() - mParams.disablePauseMs;
}

void Player::SavePersistentData(PersistentPlayerData& data) const {
  data = {mEnergy, GetRawCrowdRating(), GetCurrentStreak(), mEnabledState == kPlayerFailed};
}

void Player::LoadPersistentData(const PersistentPlayerData& data) {
  SetEnergyAutomatically(data.energy);
  Crowd().SetRawValue(data.rawCrowd);
  SetStreak(data.streak);
  if (!data.failed) return;
  if (!CanBandSave()) return Crowd().SetDisplayValue(mParams.saveLevel);
  mFailedAtStart = true;
  SetEnabledState(kPlayerFailed, UserNum());
  Crowd().SetDisplayValue(0);
}

void Player::Hit() {
  static const Symbol kHitMessages[kMaxUsers] = {"p0_hit", "p1_hit", "p2_hit", "p3_hit"};
  TheGamePanel->HandleType(Message(kHitMessages[UserNum()]));
  Performer::Hit();
}

float Player::NormalizationFactor() const {
  return TheGameMode->Rules().isH2HArrangement ? TheSongDB->GetScoreNormalizationFactor(GetSlot())
                                               : 1;
}

void Player::AddPoints(float points, bool useMultiplier, bool withIndividual, bool normalize) {
  if (mIsNet) return;
  if (normalize) points *= NormalizationFactor();
  Performer::AddPoints(points, useMultiplier, withIndividual, true);
  BroadcastScore();
}

void Player::AddBonusPoints(int points) {
  const float normalized = static_cast<float>(points) * NormalizationFactor();
  TheGame->AddBonusPoints(UserNum(), normalized, mBonusCount++);
}

int Player::GetMultiplier(bool withIndividual) const {
  return GetDuvi()->EnergyMultiplier() * (withIndividual ? GetIndividualMultiplier() : 1);
}

int Player::GetIndividualMultiplier() const {
  return std::min(TheScoring->GetStreakMult(GetCurrentStreak(), GetStreakType()),
                  mBehavior.maxMultiplier);
}

// In a multiplayer game the earlier songs belong to the band, not to any one player.

int Player::GetAccumulatedScore() const {
  return GetScore() + (TheDuviUserMgr->IsMultiplayerGame() ? 0 : GetDuvi()->GetAccumulatedScore());
}

float Player::GetTotalStars() const {
  return GetNumStarsFloat(false) +
         (TheDuviUserMgr->IsMultiplayerGame() ? 0 : GetDuvi()->GetTotalStars());
}

StarBasis Player::GetStarBasis() const {
  return {GetDuvi()->GetInstrumentBitfield(), GetBaseMaxPoints(), GetBaseBonusPoints()};
}

DataNode Player::Handle(DataArray* msg, bool warn) {
  static const MessageTable<Player> kMessages{
      {"player_num", &Player::UserNum},
      {"active_player_num",
       [](Player& self) { return TheGame->GetActivePlayerID(self.UserNum()); }},
      {"player_name", &Player::mPlayerName},
      {"config", [](Player& self) -> Vtn::Object* { return self.mUser; }},
      {"instrument", [](Player& self) { return self.mUser->GetTrackSym(); }},
      {"difficulty", [](Player& self) { return self.mUser->GetDifficulty(); }},
      {"is_net", &Player::IsNet},
      {"can_pause", &Player::CanPause},
      {"enter_coda", &Player::EnterCoda},
      {"in_freestyle_section", &Player::InFreestyleSection},

      {"track", [](Player& self) -> Vtn::Object* { return self.GetTrack(); }},
      {"star_power_meter", [](Player& self) -> Vtn::Object* { return self.GetEnergyMeter(); }},
      {"popup_help", &Player::PopupHelp},
      {"enable_swings", &Player::EnableSwings},
      {"update_lefty_flip", &Player::UpdateLeftyFlip},
      {"update_vocal_style", &Player::UpdateVocalStyle},
      {"reset_controller", &Player::ResetController},

      {"duvi_energy", &Player::mEnergy},
      {"set_duvi_energy", &Player::SetEnergy},
      {"fill_duvi_energy", [](Player& self) { self.SetEnergy(1); }},
      {"empty_duvi_energy", [](Player& self) { self.SetEnergy(0); }},
      {"can_deploy", &Player::CanDeployStarPower},
      {"is_deploying", &Player::mDeploying},
      {"deploy_if_possible", &Player::DeployDuviEnergyIfPossible},
      {"force_deploy",
       [](Player& self) {
         if (!self.mDeploying) self.LocalDeployDuviEnergy();
       }},
      {"enable_phrase_bonus", [](Player& self) { self.mPhraseBonus = true; }},
      {"disable_phrase_bonus", [](Player& self) { self.mPhraseBonus = false; }},
      {"set_permanent_overdrive", [](Player& self, bool on) { self.mPermanentOverdrive = on; }},
      {"get_deploy_failed", [](Player& self) { return self.GetStats().mFailedDeploy; }},
      {"get_saved_count", [](Player& self) { return self.GetStats().mSavedCount; }},

      {"enabled_state", &Player::mEnabledState},
      {"enable_time", &Player::mEnableMs},
      {"get_times_failed", &Player::mTimesFailed},
      {"disconnected_at_start", &Player::mDisconnectedAtStart},
  };
  const DataNode result = HandleRemote(msg);
  return result.IsUnhandled() ? kMessages.Dispatch<Performer, MsgSource>(*this, msg, warn) : result;
}

float GetPlayerPan(int userNum) { return userNum % 2 == 0 ? -1.0f : 1.0f; }
