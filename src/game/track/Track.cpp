#include "game/track/Track.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/system/SystemConfig.h"
#include "game/band/characters/CharData.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/users/DuviUser.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/hud/track/DuviTrack.h"
#include "game/play/ensemble/Duvi.h"
#include "game/play/player/Player.h"
#include "game/play/session/Game.h"
#include "game/play/session/GamePanel.h"
#include "game/track/panel/TrackPanel.h"

namespace {

CrowdMeterState CrowdStateOf(const Player& player) {
  const CrowdRating& crowd = player.Crowd();
  // The rating of one who is out only begins to sink, and that of one who has left stays.
  const bool isOut = player.HasLeft() || player.GetEnabledState() == kPlayerFailed;
  if (isOut || crowd.IsBelowLoseLevel()) return kCrowdMeterFailed;
  return crowd.GetExcitement() <= kExcitementPoor ? kCrowdMeterFailing : kCrowdMeterNormal;
}

/// Drummers deploy in a fill and singers in a freestyle section; the others at any time.
bool HasChanceToDeploy(const Player& player) {
  if (player.GetTrackType() == kTrackDrum) return player.InFill();
  return player.GetTrackType() != kTrackVocals || player.InFreestyleSection();
}

bool CanSaveNow(const Player& player) {
  return player.GetEnabledState() == kPlayerEnabled && player.CanDeployStarPower() &&
         !player.GetDuvi()->MainPerformer()->IsGameOver() && HasChanceToDeploy(player);
}

}  // namespace

DataNode Track::Handle(DataArray* msg, bool warn) {
  static const MessageTable<Track> kMessages{
      {"get_dir", &Track::GetDir},
      {"get_obj", &Track::GetObj},
      {"get_player_config", &Track::GetDuviUser},
      {"panel", [](Track&) { return GetTrackPanel(); }},
      {"player", &Track::GetPlayer},
  };
  DataNode result = kMessages.Dispatch<Vtn::Object>(*this, msg, false);
  if (result.IsUnhandled() && GetDir()) result = GetDir()->Handle(msg, false);
  if (result.IsUnhandled() && warn) ReportUnhandled(this, msg);
  return result;
}

Vtn::Object* Track::GetObj(Symbol name) const {
  return GetDir() ? GetDir()->FindObject(name.View()) : nullptr;
}

DuviUser* Track::GetDuviUser() const {
  return TheDuviUserMgr ? TheDuviUserMgr->GetDuviUser(mConfig.Player()) : nullptr;
}

Player* Track::GetPlayer() const {
  const DuviUser* user = GetDuviUser();
  return user ? user->GetPlayer() : nullptr;
}

// Feeding the scene

void Track::Poll(float) {
  const Player* player = GetPlayer();
  if (!player) return;
  PollCrowd(*player);
  PollStreak(*player);
}

void Track::PollCrowd(const Player& player) {
  DuviTrack* scene = GetDuviTrack();
  const float value = player.Crowd().GetDisplayValue();
  if (!scene || value == mCrowdValue) return;
  const CrowdMeterState state = CrowdStateOf(player);
  scene->SetCrowdRating(value, state == mCrowdState ? kCrowdMeterUnchanged : state);
  mCrowdValue = value;
  mCrowdState = state;
}

void Track::PollStreak(const Player& player) {
  const int streak = player.GetCurrentStreak();
  if (streak == mStreak || !TheGameMode->Rules().enableStreak) return;
  const bool grew = streak > std::exchange(mStreak, streak);
  DuviTrack* scene = GetDuviTrack();
  if (!scene) return;
  if (grew) {
    scene->SetStreak(streak, player.GetIndividualMultiplier(), player.GetNotesPerStreak());
  } else if (!TheGamePanel || !TheGamePanel->IsGameOver()) {
    scene->BreakStreak();
  }
}

void Track::RefreshPlayerHUD() {
  DuviTrack* scene = GetDuviTrack();
  const Player* player = GetPlayer();
  if (!scene || !player) return;
  scene->RefreshStreakMeter(player->GetCurrentStreak(), player->GetIndividualMultiplier(),
                            player->GetNotesPerStreak());
  scene->RefreshOverdrive(player->GetEnergy(), player->CanDeployStarPower());
}

void Track::SetNoOverdrive() {
  if (DuviTrack* scene = GetDuviTrack()) scene->SetNoOverdrive();
}

void Track::DTSPopup(bool show) const {
  if (!TheGame) return;
  const auto& players = TheGame->GetActivePlayers();
  // Another band mate may still wait to be saved.
  if (!show && std::ranges::any_of(players, &Player::Saveable)) return;
  show = show && !GetNoBackFromBrink();
  for (Player* player : players) {
    player->PopupHelp("deploy_to_save", show && CanSaveNow(*player));
  }
}

void Track::PushGameplayOptions(VocalParam) {
  DuviUser* user = GetDuviUser();
  mOptions = user ? user->GetGameplayOptions() : nullptr;
}

// Questions about the player

bool Track::InGame() const { return TheGame != nullptr; }

bool Track::HasLocalPlayer() const {
  const Player* player = GetPlayer();
  return player && !player->IsNet();
}

bool Track::HasNetPlayer() const {
  const Player* player = GetPlayer();
  return player && (player->IsNet() || PlayerDisconnected());
}

bool Track::PlayerDisabled() const {
  const Player* player = GetPlayer();
  return player && player->GetEnabledState() != kPlayerEnabled;
}

bool Track::PlayerDisconnected() const {
  const Player* player = GetPlayer();
  return player && player->HasLeft();
}

bool Track::FailedAtStart() const {
  const Player* player = GetPlayer();
  return player && player->IsFailedAtStart();
}

bool Track::IsDeployingOverdrive() const {
  const Player* player = GetPlayer();
  return player && player->IsDeployingDuviEnergy();
}

bool Track::ShouldDisablePopupHelp() const {
  const Player* player = GetPlayer();
  return player && (GetPlayerDifficulty() >= kDifficultyHard || player->IsNet());
}

int Track::GetPlayerDifficulty() const { return HasPlayer() ? GetDuviUser()->GetDifficulty() : 0; }

String Track::GetPlayerName() const { return HasPlayer() ? GetDuviUser()->IntroName() : String(); }

String Track::GetUserName() const { return HasPlayer() ? GetDuviUser()->GetUserName() : String(); }

String Track::GetTrackIcon() const {
  const CharData* character = HasPlayer() ? GetDuviUser()->GetChar() : nullptr;
  if (character && SymToTrackType(mConfig.Type()) != kTrackNone) {
    return character->TrackIcon(mConfig.Type());
  }
  return SystemConfig("tour", "track_icons")->Array(1)->FindOr(mConfig.Type(), String());
}

int Track::GetDuviMultiplier() const {
  const Player* player = GetPlayer();
  return player ? player->GetDuvi()->EnergyMultiplier() : 1;
}

bool Track::GetNoBackFromBrink() const {
  const MetaPerformer* performer = MetaPerformer::Current();
  return performer && performer->GetNoBackFromBrink();
}
