#include "game/band/setup/MetaPerformer.h"

#include <algorithm>

#include "engine/beatmatch/matcher/TrackWatcherParent.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/BinStream.h"
#include "engine/system/SystemConfig.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/ModifierMgr.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/setup/GameMode.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/songs/record/SongRecord.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/net/session/NetSession.h"
#include "game/net/sync/SyncStore.h"

/// Stands for the current performer in scripts, and owns the quick-play one.
class MetaPerformerHook : public Vtn::Object {
 public:
  QuickplayPerformer& Quickplay() { return mQuickplay; }

  DataNode Handle(DataArray* msg, bool warn) override {
    const DataNode result = MetaPerformer::Current()->Handle(msg, false);
    return result.IsUnhandled() ? Vtn::Object::Handle(msg, warn) : result;
  }

 private:
  QuickplayPerformer mQuickplay;
};

std::unique_ptr<MetaPerformerHook> MetaPerformer::sScriptHook;

void MetaPerformer::Init() {
  sScriptHook = std::make_unique<MetaPerformerHook>();
  sScriptHook->SetName("meta_performer", ObjectDir::sMainDir);
}

void MetaPerformer::Terminate() { sScriptHook.reset(); }

MetaPerformer* MetaPerformer::Current() {
  if (TourDuvi* band = TourBand()) return band;
  return sScriptHook ? &sScriptHook->Quickplay() : nullptr;
}

DataNode MetaPerformer::Handle(DataArray* msg, bool warn) {
  static const MessageTable<MetaPerformer> kMessages{
      {"reset_songs", &MetaPerformer::ResetSongs},
      {"num_songs", &MetaPerformer::NumSongs},
      {"next_any_index", &MetaPerformer::NextAnyIndex},
      {"set_any_song", &MetaPerformer::SetAnySong},
      {"previous_song_selection", &MetaPerformer::PreviousSongSelection},
      {"revert_song_selection", &MetaPerformer::RevertSongSelection},
      {"finalize_setlist", &MetaPerformer::OnFinalizeSetlist},
      {"num_completed", &MetaPerformer::NumCompleted},
      {"song", &MetaPerformer::Song},
      {"win_metric", &MetaPerformer::GetWinMetric},
      {"completed_song", &MetaPerformer::CompletedSong},
      {"is_first_song", &MetaPerformer::IsFirstSong},
      {"is_last_song", &MetaPerformer::IsLastSong},
      {"is_set_complete", &MetaPerformer::IsSetComplete},
      {"is_battle_brand_new", &MetaPerformer::GetDaziBattleIsBrandNew},
      {"is_winning", &MetaPerformer::IsWinning},
      {"min_difficulty_select", &MetaPerformer::MinDifficultySelect},
      {"required_part", &MetaPerformer::RequiredPart},
      {"has_difficulty",
       [](MetaPerformer& self, Symbol part, Symbol difficulty) {
         return std::ranges::all_of(self.mSongs, [&](Symbol song) {
           return SongHasDifficulty(TheSongMgr->Data(song), part, difficulty);
         });
       }},
      {"has_sync_permission", &MetaPerformer::HasSyncPermission},
      {"song_select_user", &MetaPerformer::SongSelectUser},
      {"advance_song_select_user", &MetaPerformer::AdvanceSongSelectUser},
      {"set_song_select_sync", &MetaPerformer::SetSongSelectSync},
      {"complete_song", [](MetaPerformer& self, int stars, int score, int a, int b,
                           float c) { self.CompleteSong(stars, score, a, b, c, false); }},
      {"advance_song", &MetaPerformer::AdvanceSong},
  };
  return kMessages.Dispatch<>(*this, msg, warn);
}

void MetaPerformer::OnSynchronized(uint32_t) {
  DataArray::Of({Symbol("update_meta_performer")})->Execute();
}

Symbol MetaPerformer::SongAt(int index) const {
  return index >= 0 && index < NumSongs() ? mSongs[index] : Symbol();
}

bool MetaPerformer::SongInSet(Symbol song) const { return std::ranges::count(mSongs, song) > 0; }

int MetaPerformer::NextAnyIndex() const {
  const auto open = std::ranges::find(mSongs, Symbol(kOpenSlot));
  return open == mSongs.end() ? -1 : static_cast<int>(open - mSongs.begin());
}

void MetaPerformer::ResetSongs() {
  mSongs.clear();
  mCompletedStars.clear();
}

Symbol MetaPerformer::RequiredSetPart() const {
  for (Symbol song : mSongs) {
    if (song.Null() || song == kOpenSlot || song == kRandomSlot) continue;
    if (TheSongMgr->SongPartRank(song, "guitar") == 0) return "bass";
    if (TheSongMgr->SongPartRank(song, "bass") == 0) return "guitar";
  }
  return {};
}

void MetaPerformer::CompleteSong(int stars, int score, int, int, float, bool noSave) {
  if (!TheDuviUserMgr) return;
  const Symbol song = Song();
  if (TheSongMgr->IsUnlockable(song)) TheProfileMgr->UnlockSong(song);
  if (!noSave && CanUpdateScoreLeaderboards()) RecordScores(song, stars, score);
}

void MetaPerformer::RecordScores(Symbol song, int stars, int score) const {
  const DuviUserMgr::Users users = TheDuviUserMgr->GetParticipatingDuviUsers();
  for (const DuviUser* user : users) {
    Profile* profile = user->CanSaveData() ? TheProfileMgr->GetSaveData(user) : nullptr;
    if (!profile) continue;
    if (users.size() == 1 && !gKickAutoplay) {
      profile->UpdateSoloScore(song, user->GetTrackType(), user->GetDifficulty(), score);
    }
    if (!gKickAutoplay) profile->RecordHighScore(song, stars, score);
    if (TourCharLocal* own = user->GetCharLocal()) {
      own->Earn(stars * SystemConfig("tour", "pay_per_star")->Int(1 + user->GetDifficulty()));
    }
  }
}

bool MetaPerformer::CanUpdateScoreLeaderboards() {
  if (TheGameMode && !ModeHas("update_leaderboards")) return false;
  if (GetPersistentGameData()) return false;
  return !TheModifierMgr || TheModifierMgr->IsFeatureEnabled(ModifierMgr::kSavingFeature);
}

DataNode QuickplayPerformer::Handle(DataArray* msg, bool warn) {
  static const MessageTable<QuickplayPerformer> kMessages{
      {"set_song", &QuickplayPerformer::OnSetSong},
      {"set_songs", &QuickplayPerformer::SetSongs},
      {"restart", &QuickplayPerformer::Restart},
      {"sync_now", [](QuickplayPerformer&) { TheSyncStore->Poll(); }},
  };
  return kMessages.Dispatch<MetaPerformer, Vtn::Object>(*this, msg, warn);
}

void QuickplayPerformer::OnSetSong(Symbol song, std::optional<int> index) {
  if (!index) ResetSongs();
  SelectSong(index.value_or(0), song);
}

void QuickplayPerformer::SyncSave(BinStream& out, uint32_t) const {
  out << mSongs << mCompletedStars << mSongSelectUser;
}

void QuickplayPerformer::SyncLoad(BinStream& in, uint32_t) {
  auto songs = in.Get<std::vector<Symbol>>();
  auto stars = in.Get<std::vector<int32_t>>();
  const int user = in.ReadInRange(0, kMaxUsers - 1);
  if (in.Fail()) return;
  mSongs = std::move(songs);
  mCompletedStars = std::move(stars);
  mSongSelectUser = user;
}

bool QuickplayPerformer::HasSyncPermission() const {
  return Writer() ? Writer()->IsLocalPlayer() : TheSessionMgr->IsLeaderLocal();
}

bool QuickplayPerformer::IsWrittenBy(uint32_t machine) const {
  return Synchronizable::IsWrittenBy(machine) ||
         (Writer() && TheNetSession->IsPlayerOf(Writer()->UserNum(), machine));
}

void QuickplayPerformer::SetSongs(DataArrayPtr songs) {
  ResetSongs();
  for (const DataNode& song : songs->Nodes()) mSongs.push_back(song.Sym(songs));
  SetSyncDirty(kSyncAll);
}

void QuickplayPerformer::Restart() {
  mCompletedStars.clear();
  SendNow();
}

void QuickplayPerformer::SendNow() {
  SetSyncDirty(kSyncAll);
  TheSyncStore->Poll();
}

void QuickplayPerformer::SelectSong(int index, Symbol song) {
  if (index < 0 || index > NumSongs()) return;
  if (index == NumSongs()) mSongs.emplace_back();
  mSongs[index] = song;
  if (HasSyncPermission()) SetSyncDirty(kSyncAll);
}

int QuickplayPerformer::PreviousSongSelection() const {
  int index = NumSongs() - 1;
  while (index >= 0 && mSongs[index] == kOpenSlot) --index;
  return index;
}

Symbol QuickplayPerformer::RevertSongSelection() {
  const int index = PreviousSongSelection();
  if (index < 0) return {};
  const Symbol song = std::exchange(mSongs[index], kOpenSlot);
  SendNow();
  return song;
}

void QuickplayPerformer::OnFinalizeSetlist() {
  const int firstOpen = NextAnyIndex();
  if (firstOpen < 0) return;
  mSongs.resize(firstOpen);
  SetSyncDirty(kSyncAll);
}

void QuickplayPerformer::Clear() {
  ResetSongs();
  mSongSelectUser = 0;
}

DuviUser* QuickplayPerformer::SongSelectUser() const {
  if (TheNetSession->Disabled() || TheNetSession->IsLocal()) return nullptr;
  for (int step = 0; step < kMaxUsers; ++step) {
    DuviUser* user = TheDuviUserMgr->GetDuviUser((mSongSelectUser + step) % kMaxUsers);
    if (user->IsParticipating()) return user;
  }
  return nullptr;
}

void QuickplayPerformer::AdvanceSongSelectUser() {
  if (const DuviUser* user = SongSelectUser()) mSongSelectUser = (user->UserNum() + 1) % kMaxUsers;
  SetSyncDirty(kSyncAll);
}

void QuickplayPerformer::AdvanceSong(int stars) {
  MetaPerformer::AdvanceSong(stars);
  SetSyncDirty(kSyncAll);
}
