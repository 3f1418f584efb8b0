// Failing, being saved, and being left behind by a console.

#include "engine/beatmatch/chart/GameGemList.h"
#include "engine/math/SongTime.h"
#include "engine/synth/Synth.h"
#include "engine/synth/sequence/Sequence.h"
#include "engine/world/venue/WorldDir.h"
#include "game/band/profile/ModifierMgr.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/hud/track/DuviTrack.h"
#include "game/net/session/NetSession.h"
#include "game/play/ensemble/Duvi.h"
#include "game/play/player/Player.h"
#include "game/play/session/Game.h"
#include "game/play/session/GamePanel.h"
#include "game/play/song/SongDB.h"
#include "game/track/Track.h"

namespace {

/// The failure that is for good.
constexpr int kLastFailure = 3;

bool AllLocalPlayersFailed() {
  return std::ranges::count(TheGame->GetActivePlayers(), kPlayerFailed, &Player::GetEnabledState) ==
         TheGame->NumLocalPlayers();
}

}  // namespace

void Player::SetEnabledState(EnabledState state, int userNum) {
  if (mIsNet) {
    if (state == kPlayerBeingSaved) mRemoteSavePending = true;
    return;
  }
  const int tick = MsToTickI(GetSongMs());
  LocalSetEnabledState(state, tick, userNum);
  HandleType(Message("send_enabled_state", state, tick, userNum));
}

void Player::LocalSetEnabledState(EnabledState state, int tick, int userNum) {
  mRemoteSavePending = false;
  const bool wasFailed = mEnabledState == kPlayerFailed;
  const bool hadLeft = HasLeft();
  if (state == kPlayerEnabled && wasFailed) Crowd().SetDisplayValue(mParams.saveLevel);
  if (state != kPlayerFailed) mFailedAtStart = false;

  mEnabledState = state;
  if (DuviTrack* track = GetDuviTrack(); track && wasFailed) track->PlayerSaved();
  switch (state) {
    case kPlayerEnabled:
      return OnEnabled(tick);
    case kPlayerFailed:
    case kPlayerDisconnected:
      return OnDisabled(tick, !hadLeft && !mFailedAtStart);
    case kPlayerBeingSaved:
      return OnBeingSaved(userNum);
  }
}

void Player::OnEnabled(int tick) {
  if (DuviTrack* track = GetDuviTrack()) track->EnablePlayer();
  Export(Message("enable_player"));
  if (!mDisabledExtents.empty() && !mDisabledExtents.back().endTick) {
    mDisabledExtents.back().endTick = tick;
  }
}

void Player::OnDisabled(int tick, bool isNews) {
  SetEnergy(0);
  if (HasLeft()) {
    SetEnergyAutomatically(0);
    SetStreak(0);
  }
  // Once the song is over, the tracks have gone that would say so.
  if (TheGamePanel->GetState() == UIPanel::kUnloaded || TheGamePanel->IsGameOver()) return;
  if (!isNews) {
    mTimesFailed = 0;
  } else {
    for (Player* player : GetDuvi()->GetActivePlayers()) {
      // Those elsewhere stop when they hear of it, and say so.
      const bool isHere = !player->mIsNet || player->HasLeft();
      if (player->mDeploying && isHere) player->StopDeployingDuviEnergy(true, PollMs());
    }
    ++mTimesFailed;
  }
  mDisabledMs = PollMs();
  DisablePlayer(mTimesFailed, isNews);
  mDisabledExtents.push_back({tick, std::nullopt});
}

void Player::DisablePlayer(int timesFailed, bool isNews) {
  Sequence* sound = isNews ? TheSynth->Find<Sequence>(CueName("%s_died.cue")) : nullptr;
  if (sound) sound->Play(0, TheDuviUserMgr->IsMultiplayerGame() ? GetPlayerPan(UserNum()) : 0);
  if (DuviTrack* track = GetDuviTrack()) track->DisablePlayer(timesFailed);
  if (TheWorld && mEnabledState == kPlayerFailed && isNews) {
    TheWorld->HandleType(Message("player_failed", TrackTypeToSym(mTrackType)));
  }
  Export(Message("disable_player", timesFailed));
}

void Player::OnBeingSaved(int saverNum) {
  Crowd().SetDisplayValue(mParams.saveLevel);
  mEnableMs = PollMs() + mParams.returnFromBrinkMs;
  if (mTrackType != kTrackVocals) MissPhraseInProgressAt(MsToTickI(mEnableMs));
  if (DuviTrack* track = GetDuviTrack()) track->SavePlayer();
  HandleType(Message("save_player", saverNum));
}

void Player::MissPhraseInProgressAt(int tick) {
  const int phrase = TheSongDB->GetCommonPhraseID(mTrackNum, tick);
  Extent extent;
  if (!TheSongDB->GetCommonPhraseExtent(mTrackNum, phrase, extent)) return;
  const GameGemList* gems = TheSongDB->GetGemList(mTrackNum);
  const int lastGone = gems->ClosestMarkerIdxAtOrAfterTick(tick) - 1;
  if (lastGone >= 0 && gems->GetGem(lastGone).tick >= extent.start) UnisonMiss(phrase);
}

void Player::PollEnabledState() {
  DuviTrack* track = GetDuviTrack();
  switch (mEnabledState) {
    case kPlayerEnabled:
      break;
    case kPlayerFailed:
      if (track && mTimesFailed < kLastFailure) track->PlayerDisabled();
      SinkCrowd();
      break;
    case kPlayerDisconnected:
      Crowd().SetDisplayValue(0);
      break;
    case kPlayerBeingSaved:
      if (PollMs() >= mEnableMs) SetEnabledState(kPlayerEnabled, UserNum());
      break;
  }
}

void Player::SinkCrowd() {
  // The band pays for a failure in the song in which it came.
  if (mFailedAtStart || MetaPerformer::Current()->GetNoCrowdMeter()) return;
  const auto bandMates = static_cast<float>(TheGame->NumActivePlayers() - 1);
  Crowd().SetDisplayValue(-mParams.crowdLossPerMs * bandMates * (PollMs() - mDisabledMs));
}

EnabledState Player::GetEnabledStateAt(float ms) const {
  if (mEnabledState == kPlayerBeingSaved && ms >= mEnableMs) return kPlayerEnabled;
  if (HasLeft()) return kPlayerDisconnected;
  const int tick = MsToTickI(ms);
  const bool wasOut = std::ranges::any_of(mDisabledExtents, [&](const Failure& failure) {
    return failure.startTick <= tick && (!failure.endTick || tick < *failure.endTick);
  });
  return wasOut ? kPlayerFailed : mEnabledState;
}

bool Player::CanBandSave() {
  const MetaPerformer* performer = MetaPerformer::Current();
  return TheGameMode->Rules().enableStarPower && !performer->GetNoOverdrive() &&
         !performer->GetNoBackFromBrink();
}

bool Player::Saveable() const {
  return mEnabledState == kPlayerFailed && mTimesFailed < kLastFailure && !mRemoteSavePending &&
         !MetaPerformer::Current()->GetNoBackFromBrink();
}

void Player::CheckCrowdFailure() {
  if (!Crowd().IsBelowLoseLevel()) return;
  const bool inBand = TheDuviUserMgr->IsMultiplayerGame();
  if (inBand && (!TheGameMode->Rules().isDuviArrangement || mEnabledState != kPlayerEnabled))
    return;

  if (Crowd().CantFailYet() || TheModifierMgr->IsModifierActive("mod_nofail") ||
      (inBand && GetDuvi()->MainPerformer()->IsGameOver())) {
    Crowd().SetDisplayValue(0);
  } else if (inBand) {
    SetEnabledState(kPlayerFailed, UserNum());
    if (TheModifierMgr->IsModifierActive("mod_demomode") && AllLocalPlayersFailed()) LoseGame();
  } else {
    LoseGame();
  }
}

void Player::EnterCoda() {
  if (mEnabledState == kPlayerFailed || mEnabledState == kPlayerBeingSaved) {
    mEnableMs = PollMs();
    if (Track* track = GetTrack()) track->SetGemsEnabledByPlayer();
    SetEnabledState(kPlayerEnabled, UserNum());
  }
  mInCoda = true;
}

void Player::EnterDisconnectedState() {
  if (TheSessionMgr->IsLeaderLocal()) {
    // The leader's console speaks for the departed from now on.
    mIsNet = false;
    const Player* leaderPlayer = TheGame->GetPlayer(TheSessionMgr->GetLeaderNum());
    if (leaderPlayer && leaderPlayer->HasFinishedSong()) {
      WinGame(0);
      FinalizeStats();
    }
  }
  // Each console sees for itself that a player has gone.
  if (mIsNet) return LocalSetEnabledState(kPlayerDisconnected, MsToTickI(GetSongMs()), UserNum());
  SetEnabledState(kPlayerDisconnected, UserNum());
}

int Player::OnRemotePlayerLeft(int userNum) {
  if (!TheGameMode->Rules().isH2HArrangement && userNum == UserNum()) EnterDisconnectedState();
  return 1;
}
