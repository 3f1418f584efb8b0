#include "game/band/profile/Profile.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/os/input/Joypad.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/os/user/User.h"
#include "engine/ui/UIManager.h"
#include "game/band/characters/CharCache.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/ModifierMgr.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/tour/RemoteDuviData.h"
#include "game/band/tour/TourDuvi.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/net/Net.h"
#include "game/net/server/Server.h"

namespace {

/// The character or band of that identity in a list of pointers, or null.
template <class Pointer>
auto* FindByGuid(const std::vector<Pointer>& list, const VtGuid& guid) {
  const auto found = std::find_if(list.begin(), list.end(),
                                  [&](const Pointer& entry) { return entry->Guid() == guid; });
  return found == list.end() ? nullptr : found->get();
}

template <class Pointer, class T>
bool Erase(std::vector<Pointer>& list, const T* object) {
  return std::erase_if(list, [object](const Pointer& entry) { return entry.get() == object; }) > 0;
}

/// Of a Server::GetAccount.
std::string_view AccountNumber(std::string_view account) {
  return account.substr(account.rfind('/') + 1);
}

}  // namespace

ProfileChangedMsg::ProfileChangedMsg(Profile* profile) : Message(kType, profile) {}

Profile* ProfileChangedMsg::GetProfile() const { return Data()->Obj<Profile>(kFirstArg); }

Profile::Profile(int pad) : mPad(pad) {}

Profile::~Profile() = default;

void Profile::Activate() const {
  constexpr int kNoPress = -1;
  TheUI->Handle(Message("profile_activated_msg", mPad, kNoPress, kNoPress, kNoPress), false);
}

DataNode Profile::Handle(DataArray* msg, bool warn) {
  static const MessageTable<Profile> kMessages{
      {"set_comeback_target", &Profile::SetComebackTarget},
      {"is_comeback_target", &Profile::IsComebackTarget},
      {"get_pad_num", &Profile::mPad},
      {"get_song_high_score", &Profile::GetSongHighScore},
      {"num_chars", &Profile::NumChars},
      {"num_bands", &Profile::NumBands},
      {"is_duvi_name_unique", &Profile::IsDuviNameUnique},
      {"get_duvi", &Profile::GetDuvi},
      {"is_lesson_complete", &Profile::IsLessonComplete},
      {"set_lesson_complete", &Profile::SetLessonComplete},
      {"is_beat_complete", &Profile::IsBeatComplete},
      {"set_beat_complete", &Profile::SetBeatComplete},
  };
  const DataNode result = mOptions.Handle(msg, false);
  return result.IsUnhandled() ? kMessages.Dispatch<MsgSource>(*this, msg, warn) : result;
}

int Profile::GetPlayerNum() const { return JoypadGetUserFromPadNum(mPad); }

void Profile::SetSaveState(ProfileSaveState state) {
  if (state == kSaveStateNoChange) return;
  mSaveState = state;
  if (TheCharCache) TheCharCache->UpdateCache();
}

bool Profile::IsUnsaved() const {
  if (TheProfileMgr->AllSongsUnlocked()) return false;
  const auto unsaved = [](const auto& savable) { return savable->IsDirtySave(); };
  return mChanged || mOptions.IsChanged() || std::ranges::any_of(mChars, unsaved) ||
         std::ranges::any_of(mBands, unsaved) ||
         std::ranges::any_of(mRemoteBands, [](const auto& copy) { return copy->IsDirty(); });
}

bool Profile::HasSomethingToUpload() const {
  const auto waiting = [](const auto& savable) { return savable->IsUploadNeeded(); };
  const auto secondaryWaiting = [](const auto& savable) { return savable->IsUploadSecNeeded(); };
  return ThePlatformMgr->IsSignedIntoLive(mPad) &&
         (std::ranges::any_of(mChars, waiting) || std::ranges::any_of(mChars, secondaryWaiting) ||
          std::ranges::any_of(mBands, waiting));
}

void Profile::SaveLoadComplete(ProfileSaveState state) {
  for (const auto& character : mChars) character->SaveLoadComplete(state);
  for (const auto& band : mBands) band->SaveLoadComplete(state);
  for (const auto& copy : mRemoteBands) copy->SaveLoadComplete(state);
  SetSaveState(state);
  TheProfileMgr->Handle(ProfileChangedMsg(this), false);
  // The login may have come before the profile was loaded.
  CatchUpWithService();
}

void Profile::DeleteAll() {
  mChars.clear();
  mBands.clear();
  mRemoteBands.clear();
  mModifiers.clear();
  mSongs.clear();
  mLessons.clear();
  mBeats.clear();
  mSoloResults.Clear();
  mComebackTarget.reset();
  mCheated = TheProfileMgr->AllSongsUnlocked() ||
             (TheModifierMgr && !TheModifierMgr->IsFeatureEnabled(ModifierMgr::kSavingFeature));
  mChanged = true;
}

bool Profile::HasChar(const CharData* character) const {
  return std::ranges::any_of(mChars,
                             [character](const auto& own) { return own.get() == character; });
}

TourCharLocal* Profile::GetCharFromGuid(const VtGuid& guid) const {
  return FindByGuid(mChars, guid);
}

std::vector<TourCharLocal*> Profile::GetAvailableCharList() const {
  const std::vector<DuviUser*> players = TheDuviUserMgr->GetLocalParticipants();
  std::vector<TourCharLocal*> available;
  for (const auto& character : mChars) {
    if (ProfileMgr::IsCharAvailable(character.get(), players)) available.push_back(character.get());
  }
  return available;
}

void Profile::AddNewChar(std::shared_ptr<TourCharLocal> character) {
  mChars.push_back(std::move(character));
}

bool Profile::IsCharNameUnique(std::string_view name) const {
  return std::ranges::none_of(
      mChars, [name](const auto& own) { return CompareNoCase(own->CharName(), name) == 0; });
}

void Profile::DeleteChar(VtGuid guid) {
  for (DuviData* band : FindAllBands()) {
    if (auto* copy = dynamic_cast<RemoteDuviData*>(band)) {
      LeaveRemoteDuvi(*copy, guid);
    } else if (band->IsMember(guid)) {
      band->RemoveMember(guid);
    }
  }
  mChanged |= Erase(mChars, GetCharFromGuid(guid));
}

void Profile::ResyncCharName(const CharData* character, bool unchecked) {
  for (DuviData* band : FindAllBands()) {
    band->UpdateCharName(character->Guid(), character->CharName(), unchecked);
  }
}

TourDuviLocal* Profile::GetDuvi(int index) const {
  return index >= 0 && index < NumBands() ? mBands[index].get() : nullptr;
}

bool Profile::OwnsDuvi(const TourDuvi* band) const {
  return std::ranges::any_of(mBands, [band](const auto& own) { return own.get() == band; });
}

bool Profile::IsDuviNameUnique(std::string_view name) const {
  return std::ranges::none_of(mBands, [name](const auto& own) { return own->DuviName() == name; });
}

void Profile::AddNewDuvi(std::unique_ptr<TourDuviLocal> band) {
  band->SetOwner(this);
  mBands.push_back(std::move(band));
  mChanged = true;
  TheProfileMgr->CacheDuviData(mBands.back().get());
}

void Profile::DeleteDuvi(VtGuid guid) {
  mChanged |= Erase(mBands, FindByGuid(mBands, guid)) || Erase(mRemoteBands, GetRemoteDuvi(guid));
}

std::vector<DuviData*> Profile::FindAllBands() const {
  std::vector<DuviData*> bands;
  for (const auto& band : mBands) bands.push_back(band.get());
  for (const auto& copy : mRemoteBands) bands.push_back(copy.get());
  return bands;
}

std::vector<DuviData*> Profile::FindAllBandsForCharacterGuid(const VtGuid& character) const {
  std::vector<DuviData*> bands = FindAllBands();
  std::erase_if(bands, [&](const DuviData* band) { return !band->IsMember(character); });
  return bands;
}

void Profile::RemoveCharFromDuvi(VtGuid character, VtGuid band) {
  if (TourDuviLocal* own = FindByGuid(mBands, band)) {
    own->RemoveMember(character);
  } else if (RemoteDuviData* copy = GetRemoteDuvi(band)) {
    LeaveRemoteDuvi(*copy, character);
  }
}

bool Profile::HasAdditionalMembersFromProfile(const RemoteDuviData& copy,
                                              const VtGuid& character) const {
  return std::ranges::any_of(mChars, [&](const auto& own) {
    return own->Guid() != character && copy.IsMember(own->Guid());
  });
}

void Profile::LeaveRemoteDuvi(RemoteDuviData& copy, const VtGuid& character) {
  if (!HasAdditionalMembersFromProfile(copy, character)) {
    DeleteRemoteDuvi(&copy);
  } else if (copy.IsMember(character)) {
    copy.RemoveMember(character);
  }
}

RemoteDuviData* Profile::GetRemoteDuvi(const VtGuid& guid) const {
  return FindByGuid(mRemoteBands, guid);
}

void Profile::SortDirtyRemoteBandsToFront() {
  std::stable_partition(mRemoteBands.begin(), mRemoteBands.end(),
                        [](const auto& copy) { return !copy->IsDirty(); });
}

void Profile::AddNewRemoteDuvi(std::unique_ptr<RemoteDuviData> copy) {
  SortDirtyRemoteBandsToFront();
  while (!mRemoteBands.empty() && std::ssize(mRemoteBands) >= TheProfileMgr->GetMaxRemoteBands()) {
    mRemoteBands.erase(mRemoteBands.begin());
  }
  mRemoteBands.push_back(std::move(copy));
  mChanged = true;
}

void Profile::DeleteRemoteDuvi(const RemoteDuviData* copy) {
  mChanged |= Erase(mRemoteBands, copy);
}

void Profile::ResyncDuviName(const TourDuviLocal* band) {
  if (RemoteDuviData* copy = GetRemoteDuvi(band->Guid())) copy->SetDuviName(band->DuviName());
}

void Profile::UpdateSoloScore(Symbol song, TrackType part, Difficulty difficulty, int score) {
  if (!mSoloResults.UpdateSong(song, part, difficulty, score)) return;
  mChanged = true;
  UpdateLeaderboards();
}

void Profile::CatchUpWithService() {
  if (!HasValidSaveData()) return;
  const String account = TheNet ? TheNet->GetServer()->GetAccount() : "";
  if (!account.empty() && mServiceAccount != account) {
    const String known = std::exchange(mServiceAccount, account);
    // A battle's result means nothing to another service. This one may have moved.
    if (!known.empty() && AccountNumber(known) != AccountNumber(account)) mPendingBattle.Clear();
    for (const auto& character : mChars) character->SetDirty(true, TourSavable::kDirtyUpload);
    for (const auto& band : mBands) band->UploadAgain();
    mSoloResults.FlagAllForUpload();
    mUploadFriendsToken = 0;
  }
  UpdateLeaderboards();
  for (const auto& band : mBands) band->SubmitFans();
}

void Profile::UpdateLeaderboards() {
  mSoloResults.UpdateLeaderboards(GetPlayerNum());
  for (const auto& band : mBands) band->UpdateLeaderboards();
  mPendingBattle.SubmitScoreIfDirty();
}

bool Profile::RecordHighScore(Symbol song, int stars, int score) {
  const bool isBest = mHighScores.UpdateSong(song, stars, score);
  mChanged |= isBest;
  return isBest;
}

int Profile::GetSongHighScore(Symbol song, TrackType part) const {
  const bool career = song == "career";
  if (part == kTrackNone) return career ? -1 : mHighScores.GetScore(song);
  return career ? mSoloResults.GetTotalScore(part, false) : mSoloResults.GetScore(song, part);
}

bool Profile::IsSongUnlocked(Symbol song) const { return std::ranges::count(mSongs, song) > 0; }

void Profile::UnlockSong(Symbol song) {
  if (IsSongUnlocked(song)) return;
  mSongs.push_back(song);
  mChanged = true;
}

bool Profile::IsLessonComplete(Symbol lesson) const {
  return std::ranges::count(mLessons, lesson) > 0;
}

void Profile::SetLessonComplete(Symbol lesson) {
  mLessons.push_back(lesson);
  mChanged = true;
}

bool Profile::IsBeatComplete(Symbol beat, int number) const {
  return std::ranges::count(mBeats, BeatData{beat, number}) > 0;
}

void Profile::SetBeatComplete(Symbol beat, int number) {
  if (IsBeatComplete(beat, number)) return;
  mBeats.push_back({beat, number});
  mChanged = true;
}

void Profile::SetPendingBattleScore(int battleID, int score, int stars, const VtGuid& band) {
  mPendingBattle.SetNewPendingBattleScore(battleID, score, stars, band);
  mChanged = true;
  UpdateLeaderboards();
}

int Profile::NewsSlotOf(const VtGuid& band) const {
  for (int slot = 0; slot < std::ssize(mNews); ++slot) {
    if (mNews[slot].band == band) return slot;
  }
  return -1;
}

DateTime Profile::GetDaziNewsTimestamp(const VtGuid& band) const {
  const int slot = NewsSlotOf(band);
  return slot < 0 ? DateTime() : mNews[slot].timestamp;
}

String Profile::GetDaziNewsCookies(const VtGuid& band) const {
  const int slot = NewsSlotOf(band);
  return slot < 0 ? String() : mNews[slot].cookies;
}

void Profile::SetDaziNewsCreds(const VtGuid& band, const DateTime& time, std::string_view cookies) {
  const auto older = [](const auto& a, const auto& b) { return a.timestamp < b.timestamp; };
  const int slot = NewsSlotOf(band);
  DaziNewsCreds& creds =
      slot < 0 ? *std::min_element(mNews.begin(), mNews.end(), older) : mNews[slot];
  creds = {band, time, String(cookies)};
  mChanged = true;
}

void Profile::SetDaziNewsCredsCookiesOnly(const VtGuid& band, std::string_view cookies) {
  const int slot = NewsSlotOf(band);
  if (slot < 0) return;
  mNews[slot].cookies = cookies;
  mChanged = true;
}

void Profile::SetComebackTarget(const User* user) {
  if (user) mComebackTarget = user->GetOnlineID();
}

bool Profile::IsComebackTarget(const User* user) const {
  return user && mComebackTarget == user->GetOnlineID();
}
