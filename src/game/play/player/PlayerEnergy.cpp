// Earning and deploying band energy.

#include "engine/math/SongTime.h"
#include "engine/obj/TaskMgr.h"
#include "engine/synth/Synth.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/hud/meters/DuviPowerMeter.h"
#include "game/hud/track/DuviTrack.h"
#include "game/play/ensemble/Duvi.h"
#include "game/play/player/Player.h"
#include "game/play/song/SongDB.h"
#include "game/track/Track.h"

namespace {

/// How often a meter that fills or drains is sent to the other consoles.
constexpr float kEnergySendIntervalMs = 100;

float BeatAt(const SongPos& pos) { return TickToBeat(TruncateToInt(pos.totalTick)); }

}  // namespace

String Player::CueName(std::string_view format) const {
  return MakeString(format, TrackTypeToSym(mTrackType));
}

DuviPowerMeter* Player::GetEnergyMeter() const {
  return GetDuviTrack() ? GetDuviTrack()->GetPowerMeter() : nullptr;
}

bool Player::CanDeployStarPower() const {
  return !mDeploying && mEnergy >= mParams.deployThreshold && TheGameMode->Rules().enableStarPower;
}

void Player::AddEnergy(float amount) { SetEnergy(std::min(mEnergy + amount, 1.0f)); }

void Player::SubtractEnergy(float amount) { SetEnergy(std::max(mEnergy - amount, 0.0f)); }

void Player::SetEnergy(float energy) {
  if (mIsNet || !TheGameMode->Rules().enableStarPower) return;
  if (MetaPerformer::Current()->GetNoOverdrive()) return;
  const bool couldDeploy = CanDeployStarPower();
  SetEnergyAutomatically(energy);
  mEnergyUnsent = true;
  if (energy == 0 || CanDeployStarPower() != couldDeploy) SendEnergy();
  TellTutorial(Message("set_energy", energy));
}

void Player::SendEnergy() {
  HandleType(Message("send_update_energy"));
  mEnergyUnsent = false;
  mLastEnergySendMs = PollMs();
}

void Player::SetEnergyAutomatically(float energy) {
  const bool couldDeploy = CanDeployStarPower();
  mEnergy = energy;
  DuviPowerMeter* meter = GetEnergyMeter();
  if (!meter) return;
  // A drummer deploys by playing a fill, so fills are offered only while that would work.
  const bool canDeploy = CanDeployStarPower();
  if (mTrackType == kTrackDrum && !(canDeploy && couldDeploy)) EnableDrumFills(canDeploy);
  meter->SetEnergy(energy, canDeploy ? "ready" : "none", TrackTypeToSym(mTrackType));
}

void Player::PollEnergy(const SongPos& pos) {
  if (HasLost()) return;
  if (mEnergyUnsent && PollMs() - mLastEnergySendMs >= kEnergySendIntervalMs) SendEnergy();
  if (!mDeploying || !TheGameMode->Rules().enableStarPower) return;
  const float beat = BeatAt(PollPos());
  const float lastBeat = beat + mEnergy / mParams.drainPerBeat;
  if (ShouldDrainEnergy()) SubtractEnergy((BeatAt(pos) - beat) * mParams.drainPerBeat);
  if (mEnergy == 0 && !mIsNet) StopDeployingDuviEnergy(false, BeatToMs(lastBeat));
}

bool Player::ShouldDrainEnergy() const {
  if (!TheGameMode->Rules().separateParts) return true;
  return GetSlot() != kNoSlot && TheSongDB->IsActive(PollMs(), mTrackNum, GetSlot());
}

bool Player::DeployDuviEnergyIfPossible() {
  if (mIsNet || !TheGameMode->Rules().enableStarPower) return false;
  if (mEnabledState != kPlayerEnabled) return false;
  if (HasReachedEnd() || GetDuvi()->MainPerformer()->IsGameOver()) return false;
  if (mDeploying && !GetDuvi()->AnyoneSaveable()) return false;
  if (mEnergy < mParams.deployThreshold) {
    EditStats().mFailedDeploy = true;
    return false;
  }
  mPendingSaves = LocalDeployDuviEnergy();
  HandleType(Message("send_deploy", mPendingSaves));
  return true;
}

int Player::LocalDeployDuviEnergy() {
  const int saved = GetDuvi()->DeployDuviEnergy(UserNum());
  EditStats().mSavedCount += saved;
  ++EditStats().mDeployCount;
  SpendDeployment(saved);
  return saved;
}

/// The player's console counted `saved` band mates, but may not have heard yet that somebody else
/// had saved one. Whoever speaks for that one says so.
void Player::OnRemoteDeploy(int saved) {
  const std::vector<Player*>& band = GetDuvi()->GetActivePlayers();
  auto unneeded = saved - std::ranges::count_if(band, &Player::Saveable);
  for (Player* player : band) {
    const bool isBack = !player->mIsNet && player->mEnabledState == kPlayerBeingSaved;
    if (isBack && unneeded-- > 0) player->HandleType(Message("send_already_saved", UserNum()));
  }
  // Whoever has failed meanwhile was not saved by this.
  if (saved > 0) GetDuvi()->DeployDuviEnergy(UserNum());
  EditStats().mSavedCount += saved;
  ++EditStats().mDeployCount;
  SpendDeployment(saved);
}

void Player::SpendDeployment(int saved) {
  if (saved > 0) {
    SubtractEnergy(mParams.saveEnergy);
  } else {
    Deploy();
  }
}

void Player::Deploy() {
  mDeploying = true;
  SetEnergyAutomatically(mEnergy);  // The meter is no longer ready.
  GetDuvi()->UpdateBonusLevel(PollMs());
  TheSynth->Play(CueName("rp_deployed_%s.cue"));
  if (DuviTrack* track = GetDuviTrack()) track->Deploy();
  PopupHelp("deploy", false);
  if (mTrackType == kTrackDrum && !mInCoda) EnableDrumFills(false);
  TellTutorial(Message("deploy"));
}

void Player::StopDeployingDuviEnergy(bool silent, float ms) {
  mDeploying = false;
  if (!mIsNet) HandleType(Message("send_stop_deploying", silent));
  GetDuvi()->UpdateBonusLevel(ms);
  if (!silent) TheSynth->Play(CueName("rp_depleted_%s.cue"));
  if (DuviTrack* track = GetDuviTrack()) track->StopDeploy();
  SetEnergyAutomatically(mEnergy);
  if (mTrackType == kTrackDrum && CanDeployStarPower()) EnableDrumFills(true);
}

void Player::RemoteAlreadySaved() {
  if (mPendingSaves == 0) return;
  --EditStats().mSavedCount;
  if (--mPendingSaves == 0) AddEnergy(mParams.saveEnergy);
}

void Player::CompleteCommonPhrase(bool) { AddEnergy(mPhraseBonus ? mParams.spotlightPhrase : 0); }

void Player::UnisonHit() {
  if (DuviTrack* track = GetDuviTrack()) track->SpotlightPhraseSuccess();
  const Message play("play", Symbol(CueName("rp_captured_%s.cue")));
  TheTaskMgr->Start(std::make_unique<MessageTask>(TheSynth, play), kTaskSeconds, 0);
  TellTutorial(Message("unison_hit"));
}

void Player::UnisonMiss(int phrase) {
  if (Track* track = GetTrack()) track->OnMissPhrase(phrase);
}
