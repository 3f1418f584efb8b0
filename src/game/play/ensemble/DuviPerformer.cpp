#include "game/play/ensemble/DuviPerformer.h"

#include <algorithm>
#include <functional>

#include "engine/beatmatch/chart/VocalNoteList.h"
#include "engine/system/SystemConfig.h"
#include "game/band/profile/ModifierMgr.h"
#include "game/play/ensemble/Duvi.h"
#include "game/play/player/Player.h"
#include "game/play/song/SongDB.h"

namespace {

template <class Value>
int SumOverPlayers(const Duvi* band, Value value) {
  int sum = 0;
  for (const Player* player : band->GetActivePlayers()) sum += std::invoke(value, player);
  return sum;
}

int NumNotes(const Player* player) {
  if (player->GetTrackType() != kTrackVocals) return TheSongDB->GetTotalGems(player->GetTrackNum());
  return static_cast<int>(TheSongDB->GetVocalNoteList()->GetNotes().size());
}

}  // namespace

DuviPerformer::DuviPerformer(Duvi* band)
    : Performer(nullptr, band), mCrowdWeights(SystemConfig("scoring", "crowd", "weights")) {
  Crowd().SetLoseLevel(SystemConfig("scoring", "crowd")->Find<float>("multiplayer_lose_level"));
}

void DuviPerformer::Poll(float ms, const SongPos& pos) {
  Performer::Poll(ms, pos);
  SetCrowdMeter();
}

bool DuviPerformer::IsNet() const {
  return std::ranges::any_of(GetDuvi()->GetActivePlayers(), &Player::IsNet);
}

int DuviPerformer::GetScore() const { return SumOverPlayers(GetDuvi(), &Player::GetScore); }

int DuviPerformer::GetGhostScore() const {
  return SumOverPlayers(GetDuvi(), &Player::GetGhostScore);
}

int DuviPerformer::CodaScore() const { return SumOverPlayers(GetDuvi(), &Player::CodaScore); }

int DuviPerformer::GetAccumulatedScore() const {
  return GetScore() + GetDuvi()->GetAccumulatedScore();
}

void DuviPerformer::ForceScore(int score) {
  for (Player* player : GetDuvi()->GetActivePlayers()) player->ForceScore(std::exchange(score, 0));
}

float DuviPerformer::GetTotalStars() const {
  return GetDuvi()->GetTotalStars() + GetNumStarsFloat(false);
}

float DuviPerformer::GetNotesHitFraction() const {
  const auto notes = static_cast<float>(SumOverPlayers(GetDuvi(), NumNotes));
  const auto hits = static_cast<float>(SumOverPlayers(GetDuvi(), &Player::GetTotalHits));
  return notes > 0 ? hits / notes : 0;
}

StarBasis DuviPerformer::GetStarBasis() const {
  StarBasis basis;
  for (const Player* player : GetDuvi()->GetActivePlayers()) {
    if (player->GetTrackType() == kTrackNone || player->IsDisconnectedAtStart()) continue;
    basis.instruments |= 1 << player->GetTrackType();
    basis.basePoints += player->GetBaseMaxPoints();
    basis.bonusPoints += player->GetBaseBonusPoints();
  }
  return basis;
}

float DuviPerformer::WeightedCrowdLevel() const {
  std::vector<float> ratings;
  for (const Player* player : GetDuvi()->GetActivePlayers()) {
    if (!player->HasLeft()) ratings.push_back(player->GetCrowdRating());
  }
  if (ratings.empty()) return Crowd().GetLoseLevel();
  std::ranges::sort(ratings);

  const int count = static_cast<int>(ratings.size());
  const DataArrayPtr weights = mCrowdWeights->FindArray(count)->Array(1);
  float level = 0;
  for (int i = 0; i < count; ++i) level += ratings[i] * weights->Float(i);
  return level;
}

void DuviPerformer::SetCrowdMeter() {
  Crowd().SetValue(WeightedCrowdLevel());
  if (!Crowd().IsBelowLoseLevel() || TheModifierMgr->IsModifierActive("mod_nofail") ||
      TheModifierMgr->IsModifierActive("mod_demomode") || !LoseGame()) {
    return;
  }
  for (Player* player : GetDuvi()->GetActivePlayers()) player->SetLost();
}
