#include "game/play/ensemble/Duvi.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/system/SystemConfig.h"
#include "game/band/setup/GameConfig.h"
#include "game/play/ensemble/DuviPerformer.h"
#include "game/play/gems/GemPlayer.h"
#include "game/play/player/NullPlayer.h"
#include "game/vocals/player/VocalPlayer.h"

Duvi::Duvi(bool oneUser, int userNum, BeatMaster* conductor)
    : mBonuses(SystemConfig("scoring", "bonuses")) {
  SetName(MakeString("duvi_%d", userNum), ObjectDir::sMainDir);
  if (TheDuviUserMgr->IsMultiplayerGame()) mPerformer = std::make_unique<DuviPerformer>(this);
  for (DuviUser* user : TheDuviUserMgr->GetDuviUsers()) {
    if (user->IsParticipating() && (!oneUser || user->UserNum() == userNum)) {
      AddPlayer(conductor, user);
    } else {
      mPlayers[user->UserNum()] = std::make_unique<NullPlayer>(this);
    }
  }
  for (Player* player : mActivePlayers) player->ConfigureBehavior();
}

Duvi::~Duvi() {
  for (Player* player : mActivePlayers) player->GetUser()->SetPlayer(nullptr);
}

std::unique_ptr<Player> Duvi::NewPlayer(BeatMaster* conductor, DuviUser* user) {
  const int track = TheGameConfig->GetTrackNum(user->UserNum());
  if (user->GetTrackType() == kTrackVocals) {
    return std::make_unique<VocalPlayer>(user, conductor, this, track);
  }
  return std::make_unique<GemPlayer>(user, conductor, this, track);
}

void Duvi::AddPlayer(BeatMaster* conductor, DuviUser* user) {
  Player* player = (mPlayers[user->UserNum()] = NewPlayer(conductor, user)).get();
  player->SetName(MakeString("player%d", user->UserNum()), ObjectDir::sMainDir);
  if (mPerformer) player->Crowd().SetLoseLevel(mPerformer->Crowd().GetLoseLevel());
  mActivePlayers.push_back(player);
  user->SetPlayer(player);
}

void Duvi::Poll(float ms, const SongPos& pos) {
  for (Player* player : mActivePlayers) player->PollEnergy(pos);
  for (Player* player : mActivePlayers) player->Poll(ms, pos);
  if (mPerformer) mPerformer->Poll(ms, pos);
  const bool loneSinger =
      NumActivePlayers() == 1 && mActivePlayers[0]->GetTrackType() == kTrackVocals;
  if (loneSinger) return;
  PollCoda(static_cast<int>(pos.totalTick));
  UpdateBonusLevel(ms);
}

void Duvi::Restart() {
  for (Player* player : mActivePlayers) player->Restart();
  if (mPerformer) mPerformer->Restart();
  mMaxMultiplier = 1;
  mLongestMultiplierMs = mBonusStartMs = 0;
  mCoda = {};
  mPhraseCapturer.Reset();
  UpdateBonusLevel(0);
  mMultiplierFalls.clear();
}

Performer* Duvi::MainPerformer() const {
  if (mPerformer) return mPerformer.get();
  return GetActivePlayer(0);
}

Player* Duvi::GetActivePlayer(int index) const {
  return index >= 0 && index < NumActivePlayers() ? mActivePlayers[index] : nullptr;
}

int Duvi::GetInstrumentBitfield() const {
  int instruments = 0;
  for (const Player* player : mActivePlayers) instruments |= 1 << player->GetTrackType();
  return instruments;
}

void Duvi::SetCrowdMeterActive(bool active) {
  for (const auto& player : mPlayers) player->SetCrowdMeterActive(active);
  if (mPerformer) mPerformer->SetCrowdMeterActive(active);
}

void Duvi::ForceStars(int stars) {
  for (Player* player : mActivePlayers) player->ForceStars(stars);
}

int Duvi::GetLongestStreak() const {
  int longest = mLongestStreak;
  for (const Player* player : mActivePlayers)
    longest = std::max(longest, player->GetLongestStreak());
  return longest;
}

bool Duvi::AnyoneSaveable() const {
  return !MainPerformer()->IsGameOver() && std::ranges::any_of(mActivePlayers, &Player::Saveable);
}

int Duvi::DeployDuviEnergy(int userNum) {
  int saved = 0;
  for (Player* player : mActivePlayers) {
    if (!player->Saveable()) continue;
    player->Save(userNum);
    ++saved;
  }
  return saved;
}

void Duvi::UpdateBonusLevel(float ms) {
  const auto level =
      static_cast<int>(std::ranges::count_if(mActivePlayers, &Player::IsDeployingDuviEnergy));
  if (level != mBonusLevel) {
    if (mBonusLevel == 0) mBonusStartMs = ms;
    mBonusLevel = level;
    const int before = std::exchange(mEnergyMultiplier, Bonus("multiplier"));
    if (mEnergyMultiplier < before) mMultiplierFalls.push_back({ms, before});
    mMaxMultiplier = std::max(mMaxMultiplier, mEnergyMultiplier);
  }
  if (level > 0) mLongestMultiplierMs = std::max(mLongestMultiplierMs, ms - mBonusStartMs);
}

int Duvi::EnergyMultiplierAt(float ms) const {
  // Those who deployed together also run out together.
  const auto isLater = [ms](const MultiplierFall& fall) { return ms < fall.ms; };
  const auto next = std::ranges::find_if(mMultiplierFalls, isLater);
  return next == mMultiplierFalls.end() ? mEnergyMultiplier : next->from;
}

int Duvi::EnergyCrowdBoost() const { return Bonus("crowd_boost"); }

int Duvi::Bonus(Symbol key) const { return mBonuses->FindArray(key)->Array(1)->Int(mBonusLevel); }

DataNode Duvi::Handle(DataArray* msg, bool warn) {
  static const MessageTable<Duvi> kMessages{
      {"duvi_performer", &Duvi::GetDuvi},
      {"main_performer", &Duvi::MainPerformer},
      {"num_active_players", &Duvi::NumActivePlayers},
      {"active_player", &Duvi::GetActivePlayer},
      {"set_crowd_meter_active", &Duvi::SetCrowdMeterActive},
      {"multiplier", &Duvi::mEnergyMultiplier},
      {"max_multiplier", &Duvi::mMaxMultiplier},
      {"longest_multiplier_ms", &Duvi::mLongestMultiplierMs},
      {"longest_streak", &Duvi::GetLongestStreak},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}
