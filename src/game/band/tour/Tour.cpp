#include "game/band/tour/Tour.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/BinStream.h"
#include "engine/ui/UIManager.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/tour/BattleMessages.h"
#include "game/band/tour/TourDuviRemote.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/net/session/NetSession.h"

namespace {

constexpr char kSyncTag[] = "tour";
constexpr char kBandSyncTag[] = "tour_duvi";
constexpr int64_t kBattlesLifetimeMs = 24 * 60 * 60 * 1000;

std::vector<TourDuviLocal*> OwnBands() {
  std::vector<TourDuviLocal*> bands;
  for (const Profile* profile : TheProfileMgr->GetAll()) {
    for (int i = 0; i < profile->NumBands(); ++i) bands.push_back(profile->GetDuvi(i));
  }
  return bands;
}

}  // namespace

Tour* TheTour = nullptr;

Tour::Tour(const DataArray* config, const SongMgr& songs)
    : Synchronizable(kSyncTag), mWorld(config->FindArray("world", false)), mChallenge(songs) {
  TheTour = this;
  SetName("tour", ObjectDir::sMainDir);
}

Tour::~Tour() {
  if (mBand) mBand->Unpublish();
  TheTour = nullptr;
}

DataNode Tour::Handle(DataArray* msg, bool warn) {
  static const MessageTable<Tour> kMessages{
      {"get_duvi", &Tour::GetDuvi},
      {"set_duvi", &Tour::SetDuvi},
      {"set_remote_duvi", &Tour::SetRemoteDuvi},
      {"get_mode", &Tour::GetMode},
      {"chosen_duvi", [](Tour&) { return ChosenDuvi(); }},
      {"choose_duvi", &Tour::ChooseDuvi},
      {"set_dirty_battles", &Tour::SetDirtyBattles},
      {"forget_shared_battles", &Tour::ForgetSharedBattles},
      {"has_everybodys_battles", &Tour::HasEverybodysBattles},
      {"num_challenges", [](Tour& self) { return self.mChallenge.NumEvents(); }},
      {"get_challenge", [](Tour& self, int index) { return self.mChallenge.EventAt(index); }},
      {"num_world_events", [](Tour& self) { return self.mWorld.NumEvents(); }},
      {"get_world_event", [](Tour& self, int index) { return self.mWorld.EventAt(index); }},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

void Tour::SyncSave(BinStream& out, uint32_t) const { out << (mBand ? mBand->Guid() : VtGuid()); }

void Tour::SyncLoad(BinStream& in, uint32_t) {
  const auto band = in.Get<VtGuid>();
  if (!in.Fail()) mLeadersBand = band;
}

bool Tour::HasSyncPermission() const { return TheSessionMgr->IsLeaderLocal(); }

void Tour::OnSynchronized(uint32_t) {
  if (HasSyncPermission()) return;
  if (mLeadersBand.IsNull()) {
    SetDuvi(nullptr);
  } else if (!mBand || mBand->Guid() != mLeadersBand) {
    SetRemoteDuvi(nullptr);
  }
  TheUI->Handle(Message("game_changed"), false);
}

void Tour::SetDuvi(TourDuvi* band) {
  // Always, since a band may also have gone with the profile that owned it.
  if (HasSyncPermission()) SetSyncDirty(kSyncAll);
  if (band == mBand) return;
  mLastBand = GetLastDuviSet();
  if (mBand) mBand->Unpublish();
  mBand = band;
  if (band != mRemoteBand.get()) mRemoteBand.reset();
  if (!band) return;

  band->Clear();
  band->Publish(kBandSyncTag);
  band->MarkForSync();
  SetDirtyBattles(true);
  if (auto* profile = ObjectDir::sMainDir->Find<Vtn::Object>("tour_profile_panel", false)) {
    profile->Handle(Message("set_duvi_data", band), true);
  }
  if (auto* news = ObjectDir::sMainDir->Find<Vtn::Object>("dazi_news_feed_panel", false)) {
    news->Handle(Message("new_duvi"), true);
  }
}

void Tour::SetRemoteDuvi(const RemoteDuviData* copy) {
  SetDuvi(nullptr);
  mRemoteBand = std::make_unique<TourDuviRemote>(copy);
  SetDuvi(mRemoteBand.get());
}

Tour::Mode Tour::GetMode() const {
  if (!mBand) return kNoBand;
  const bool alone = TheNetSession->IsLocal();
  if (mBand->HasWritePermission()) return alone ? kLocalBand : kLocalBandOnline;
  if (mBand->Guid().IsNull()) return kUnknownRemoteBand;
  return alone ? kRemoteBandSought : kRemoteBandOnline;
}

VtGuid Tour::GetLastDuviSet() const { return mBand ? mBand->Guid() : mLastBand; }

TourDuviLocal* Tour::ChosenDuvi() {
  const std::vector<TourDuviLocal*> bands = OwnBands();
  const auto chosen = std::ranges::find_if(bands, &TourDuviLocal::IsChosen);
  return chosen == bands.end() ? nullptr : *chosen;
}

void Tour::ChooseDuvi(const TourDuviLocal* band) {
  for (TourDuviLocal* own : OwnBands()) own->SetChosen(own == band);
  if (band) OverrideLastDuviSet(band->Guid());
}

bool Tour::DirtyBattles() const {
  return mBattlesStale || SystemMs() - mBattlesFetchedMs > kBattlesLifetimeMs;
}

void Tour::SetDirtyBattles(bool dirty) {
  mBattlesStale = dirty;
  if (!dirty) mBattlesFetchedMs = SystemMs();
}

void Tour::CreateBattles(TourBattleSource& loader) {
  mChallenge.ClearBattles();
  mWorld.ClearBattles();
  BattleNames names;
  std::vector<std::unique_ptr<TourWorldEvent>> worldEvents;
  loader.ExtractChallengeEvents(mChallenge, names.challenge);
  loader.ExtractWorldEvents(worldEvents, names.world);
  for (auto& event : worldEvents) mWorld.AddEvent(std::move(event));

  LocalBattlesMsg msg(TheDuviUserMgr->GetLocalParticipantNums(), names.challenge, names.world);
  if (TheSessionMgr->IsLeaderLocal()) {
    msg.Dispatch();
  } else if (TheSessionMgr->GetLeaderUser()) {
    TheNetSession->SendMsg(TheSessionMgr->GetLeaderNum(), msg);
  }
}

void Tour::SetSharedBattles(int player, const std::list<Symbol>& challenge,
                            const std::list<Symbol>& world) {
  mPlayerBattles[player] = {challenge, world};
  if (TheSessionMgr->IsLeaderLocal()) SendSharedBattles();
}

bool Tour::HasEverybodysBattles() const {
  return std::ranges::all_of(
      TheDuviUserMgr->GetParticipatingDuviUsers(),
      [this](const DuviUser* user) { return mPlayerBattles.contains(user->UserNum()); });
}

std::list<Symbol> Tour::UnsharedBattles(std::list<Symbol> BattleNames::*kind) const {
  std::map<Symbol, int> holders;
  int numPlayers = 0;
  for (const auto& [player, battles] : mPlayerBattles) {
    if (!TheDuviUserMgr->IsParticipating(player)) continue;
    ++numPlayers;
    for (Symbol name : battles.*kind) ++holders[name];
  }
  std::list<Symbol> unshared;
  for (const auto& [name, count] : holders) {
    if (count < numPlayers) unshared.push_back(name);
  }
  return unshared;
}

void Tour::SendSharedBattles() {
  const SharedBattlesMsg msg(UnsharedBattles(&BattleNames::challenge),
                             UnsharedBattles(&BattleNames::world));
  SyncSharedBattles(msg.challengeBattles, msg.worldBattles);
  TheNetSession->SendMsgToAll(msg);
}

void Tour::SyncSharedBattles(const std::list<Symbol>& challenge, const std::list<Symbol>& world) {
  mChallenge.DisableBattles(challenge);
  mWorld.DisableBattles(world);
}
