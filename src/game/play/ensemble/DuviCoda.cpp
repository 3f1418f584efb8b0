// The band's judgement of the coda.

#include "engine/beatmatch/chart/GameGemList.h"
#include "game/band/setup/GameMode.h"
#include "game/hud/panel/TrackPanelDirBase.h"
#include "game/hud/track/DuviTrack.h"
#include "game/play/ensemble/Duvi.h"
#include "game/play/player/Player.h"
#include "game/play/session/GamePanel.h"
#include "game/play/song/SongDB.h"
#include "game/track/panel/TrackPanel.h"

namespace {

/// A chart may end a part before the coda, or leave its last gems to a rival. A singer always has a
/// shout to give.
bool HasNoPartInCoda(const Player& player) {
  if (player.GetTrackType() == kTrackVocals) return false;
  const GameGemList* gems = TheSongDB->GetGemList(player.GetTrackNum());
  return std::ranges::none_of(gems->Gems(), [&](const GameGem& gem) {
    return TheSongDB->IsInCoda(gem.tick) && gem.PlayableBy(player.GetSlot());
  });
}

}  // namespace

void Duvi::PollCoda(int tick) {
  const int codaStart = TheSongDB->GetCodaStartTick();
  if (codaStart <= 0 || tick <= codaStart || !IsEndOfCoda(tick)) return;

  const auto singer = std::ranges::find(mActivePlayers, kTrackVocals, &Player::GetTrackType);
  if (singer != mActivePlayers.end() && !HasResolvedCoda((*singer)->UserNum())) {
    BlowCoda((*singer)->UserNum());
  }
  const auto resolved = [&](const Player* player) { return HasResolvedCoda(player->UserNum()); };
  if (!std::ranges::all_of(mActivePlayers, resolved)) return;

  if (EveryoneFinishedCoda()) WinCoda();
  if (TheGameMode->Rules().hasTrack && GetTrackPanelDir()) GetTrackPanelDir()->CodaEnd();
  mCoda.done = true;
}

bool Duvi::IsEndOfCoda(int tick) const {
  return !mCoda.done && std::ranges::all_of(mActivePlayers, [&](const Player* player) {
    const GameGemList* gems = TheSongDB->GetGemList(player->GetTrackNum());
    return tick >= (gems->Empty() ? 0 : gems->Gems().back().tick);
  });
}

void Duvi::DealWithCodaGem(int userNum, bool hit, bool last) {
  if (!hit) {
    BlowCoda(userNum);
  } else if (last) {
    FinishedCoda(userNum);
  }
}

void Duvi::BlowCoda(int userNum) {
  Player* player = GetPlayer(userNum);
  if (player->IsNet() || player->HasLeft()) return;
  LocalBlowCoda(userNum);
  player->Handle(Message("send_blow_coda"), true);
}

void Duvi::LocalBlowCoda(int userNum) {
  if (HasBlownCoda(userNum)) return;
  const Message blown("coda_blown");
  TheGamePanel->Handle(blown, false);
  for (Player* player : mActivePlayers) {
    if (DuviTrack* track = player->GetDuviTrack()) track->CodaFail(player->UserNum() == userNum);
    player->ResetCodaPoints();
    player->Handle(blown, false);
  }
  mCoda.blown[userNum] = true;
}

void Duvi::FinishedCoda(int userNum) {
  Player* player = GetPlayer(userNum);
  if (player->IsNet()) return;
  LocalFinishedCoda(userNum);
  player->Handle(Message("send_hit_last_coda_gem", player->GetCodaPoints()), true);
}

void Duvi::LocalFinishedCoda(int userNum) {
  if (HasBlownCoda(userNum)) return;
  mCoda.finished[userNum] = true;
  if (TheGameMode->Rules().hasTrack && GetTrackPanel()) {
    GetTrackPanel()->UnisonPlayerSuccess(GetPlayer(userNum));
  }
}

bool Duvi::HasFinishedCoda(int userNum) const {
  const Player* player = GetPlayer(userNum);
  return mCoda.finished[userNum] || player->AutoplaysCoda() || player->HasLeft() ||
         HasNoPartInCoda(*player);
}

bool Duvi::IsCodaBlown() const { return std::ranges::count(mCoda.blown, true) > 0; }

bool Duvi::EveryoneFinishedCoda() const {
  const auto finished = [&](const Player* player) { return HasFinishedCoda(player->UserNum()); };
  return !IsCodaBlown() && std::ranges::all_of(mActivePlayers, finished);
}

void Duvi::WinCoda() {
  const Message success("coda_success");
  TheGamePanel->Handle(success, false);
  for (Player* player : mActivePlayers) {
    if (DuviTrack* track = player->GetDuviTrack()) track->CodaSuccess();
    player->AddCodaPoints();
    player->Handle(success, false);
  }
}
