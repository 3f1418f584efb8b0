#include "game/band/profile/ProfileMgr.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/input/Joypad.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/os/user/PlatformMsgs.h"
#include "engine/system/SystemConfig.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/tour/RemoteDuviData.h"
#include "game/band/tour/TourDuvi.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/net/server/Server.h"
#include "game/online/gateway/OrbhallGateway.h"

ProfileMgr* TheProfileMgr = nullptr;

void ProfileMgr::Init() {
  TheProfileMgr = new ProfileMgr;
  TheProfileMgr->SetName("profile_mgr", ObjectDir::sMainDir);
}

void ProfileMgr::Terminate() { delete std::exchange(TheProfileMgr, nullptr); }

ProfileMgr::ProfileMgr() {
  const DataArray* limits = SystemConfig("profile_mgr");
  limits->FindData("max_characters", mMaxChars);
  limits->FindData("max_bands", mMaxBands);
  limits->FindData("max_remote_bands", mMaxRemoteBands);
  mProfile.AddSink(this);
  ThePlatformMgr->AddSink(this, SigninChangedMsg::kType);
  if (!Orbhall) return;
  Orbhall->AddSink(this, ServerStatusChangedMsg::kType);
  AddSink(Orbhall, ProfileChangedMsg::kType);
}

ProfileMgr::~ProfileMgr() = default;

DataNode ProfileMgr::Handle(DataArray* msg, bool warn) {
  static const MessageTable<ProfileMgr> kMessages{
      {"get_profile",
       [](ProfileMgr& self, const DataNode& user) {
         return self.GetProfile(user.Type() == kDataInt ? TheDuviUserMgr->GetUser(user.Int())
                                                        : user.Obj<User>());
       }},
      {"get_save_data", &ProfileMgr::GetSaveData},
      {"get_profile_from_pad", &ProfileMgr::GetProfileFromPad},
      {"is_pad_active", &ProfileMgr::IsPadActive},
      {"has_unsaved_data", &ProfileMgr::HasUnsavedData},
      {"has_unsaved_data_for_pad", &ProfileMgr::HasUnsavedDataForPad},
      {"purge_old_data", &ProfileMgr::PurgeOldData},
      {"needs_upload", &ProfileMgr::NeedsUpload},
      {"can_any_profile_own_a_new_duvi", &ProfileMgr::CanAnyProfileOwnANewDuvi},
      {"can_user_create_char", &ProfileMgr::CanCreateChar},
      {"is_char_name_unique", &ProfileMgr::IsCharNameUnique},
      {"is_duvi_name_unique", &ProfileMgr::IsDuviNameUnique},
      {"get_player_num_from_char", &ProfileMgr::FindPlayerNumFromTourchar},
      {"get_max_chars", &ProfileMgr::mMaxChars},
      {"get_max_bands", &ProfileMgr::mMaxBands},
      {"unlock_all_songs", &ProfileMgr::UnlockAllSongs},
      {"relock_songs", &ProfileMgr::RelockSongs},
      {"get_all_unlocked", &ProfileMgr::mAllSongsUnlocked},
      // The profile is never inactive, so there is nothing for a sign-in to activate.
      {"enable_signin_activation", [](ProfileMgr&) {}},
      {SigninChangedMsg::kType, &ProfileMgr::OnSigninChanged},
      {ServerStatusChangedMsg::kType, &ProfileMgr::OnServerStatusChanged},
  };
  const DataNode result = HandleOption(msg);
  return result.IsUnhandled() ? kMessages.Dispatch<Vtn::Object, MsgSource>(*this, msg, warn)
                              : result;
}

bool ProfileMgr::OnSigninChanged(const SigninChangedMsg& msg) {
  if (msg.ChangedMask() != 0) mProfile.SetSaveState(kSaveStatePurge);
  return true;
}

bool ProfileMgr::OnServerStatusChanged() {
  if (IsSignedIn()) mProfile.CatchUpWithService();
  return true;
}

bool ProfileMgr::IsSignedIn() const { return ThePlatformMgr->IsSignedIn(mProfile.GetPadNum()); }

Profile* ProfileMgr::GetProfile(const User* user) {
  return user && user->GetPadNum() >= 0 ? &mProfile : nullptr;
}

Profile* ProfileMgr::GetSaveData(const DuviUser* user) {
  const bool canSave = user && user->IsLocalPlayer() && ThePlatformMgr->IsUserSignedIn(user) &&
                       !ThePlatformMgr->IsUserAGuest(user);
  return canSave ? GetProfile(user) : nullptr;
}

std::vector<Profile*> ProfileMgr::GetUniqueProfiles(bool participantsOnly) {
  const std::vector<DuviUser*> users = participantsOnly ? TheDuviUserMgr->GetLocalParticipants()
                                                        : TheDuviUserMgr->GetLocalDuviUsers();
  return ProfileIf(
      std::any_of(users.begin(), users.end(), std::mem_fn(&DuviUser::CanGetAchievements)));
}

std::vector<Profile*> ProfileMgr::GetNewlySignedIn() {
  return ProfileIf(IsSignedIn() && mProfile.GetSaveState() == kSaveStateNone);
}

bool ProfileMgr::HasUnsavedDataForPad(int pad) const {
  return ThePlatformMgr->IsSignedIn(pad) && mProfile.GetSaveState() == kSaveStateValid &&
         mProfile.IsUnsaved();
}

bool ProfileMgr::HasUnsavedData(int player) const {
  return HasUnsavedDataForPad(JoypadGetUsersPadNum(player));
}

void ProfileMgr::PurgeOldData() {
  if (mProfile.GetSaveState() != kSaveStatePurge) return;
  mProfile.DeleteAll();
  mProfile.SetSaveState(kSaveStateNone);
  Handle(ProfileChangedMsg(&mProfile), false);
}

void ProfileMgr::MarkAllSaveDataAsCheated() {
  if (mProfile.HasValidSaveData()) mProfile.MarkSaveDataAsCheated();
}

void ProfileMgr::MarkCheatersForPurge() {
  if (mProfile.HasCheated()) mProfile.SetSaveState(kSaveStatePurge);
}

bool ProfileMgr::CanCreateChar(const User* user) {
  return GetProfile(user) && mProfile.NumChars() < mMaxChars;
}

std::vector<DuviUser*> ProfileMgr::OwnerIf(bool test) const {
  DuviUser* owner = TheDuviUserMgr->GetDuviUser(mProfile.GetPlayerNum());
  if (!test || !owner || !mProfile.HasValidSaveData()) return {};
  return {owner};
}

bool ProfileMgr::IsCharAvailable(const CharData* character, std::span<DuviUser* const> users) {
  return std::none_of(users.begin(), users.end(),
                      [character](const DuviUser* user) { return user->GetChar() == character; });
}

bool ProfileMgr::IsCharNameUnique(const User* user, std::string_view name) {
  return GetProfile(user) && mProfile.IsCharNameUnique(name);
}

bool ProfileMgr::IsDuviNameUnique(const User* user, std::string_view name) {
  return GetProfile(user) && mProfile.IsDuviNameUnique(name);
}

TourCharLocal* ProfileMgr::FindCharFromGuid(const VtGuid& guid) const {
  return mProfile.HasValidSaveData() ? mProfile.GetCharFromGuid(guid) : nullptr;
}

std::vector<TourCharLocal*> ProfileMgr::FindDuviMembers(const TourDuvi* band) const {
  std::vector<TourCharLocal*> members;
  if (!mProfile.HasValidSaveData()) return members;
  for (const auto& character : mProfile.GetAllChars()) {
    if (band->IsMember(character->Guid())) members.push_back(character.get());
  }
  return members;
}

int ProfileMgr::FindPlayerNumFromTourchar(const CharData* character) const {
  return mProfile.HasChar(character) ? mProfile.GetPlayerNum() : -1;
}

int ProfileMgr::FindPlayerNumFromTourDuvi(const TourDuvi* band) const {
  return mProfile.OwnsDuvi(band) ? mProfile.GetPlayerNum() : -1;
}

DuviUser* ProfileMgr::GetUserFromCharData(const CharData* character) const {
  return TheDuviUserMgr->GetDuviUser(FindPlayerNumFromTourchar(character));
}

void ProfileMgr::ResyncCharName(const CharData* character, bool unchecked) {
  if (mProfile.HasValidSaveData()) mProfile.ResyncCharName(character, unchecked);
}

void ProfileMgr::ResyncDuviName(const TourDuviLocal* band) {
  if (mProfile.HasValidSaveData()) mProfile.ResyncDuviName(band);
}

void ProfileMgr::ResyncAllBandsAndChars() {
  for (int i = 0; i < mProfile.NumBands(); ++i) ResyncDuviName(mProfile.GetDuvi(i));
  for (const auto& character : mProfile.GetAllChars()) {
    ResyncCharName(character.get(), character->IsNameUnchecked());
  }
}

void ProfileMgr::DeleteCharFromAllProfiles(const VtGuid& character) {
  if (mProfile.HasValidSaveData()) mProfile.DeleteChar(character);
}

void ProfileMgr::DeleteDuviFromAllProfiles(const VtGuid& band) {
  if (mProfile.HasValidSaveData()) mProfile.DeleteDuvi(band);
}

void ProfileMgr::RemoveCharFromDuvi(const VtGuid& character, const VtGuid& band) {
  if (mProfile.HasValidSaveData()) mProfile.RemoveCharFromDuvi(character, band);
}

void ProfileMgr::CacheDuviData(const TourDuvi* band) {
  if (!mProfile.HasValidSaveData() || mProfile.OwnsDuvi(band)) return;
  RemoteDuviData* copy = mProfile.GetRemoteDuvi(band->Guid());
  if (FindDuviMembers(band).empty()) {
    mProfile.DeleteRemoteDuvi(copy);
  } else if (copy) {
    copy->Load(band);
  } else {
    auto fresh = std::make_unique<RemoteDuviData>();
    fresh->Load(band);
    mProfile.AddNewRemoteDuvi(std::move(fresh));
  }
}

bool ProfileMgr::IsSongUnlocked(Symbol song) const {
  return mProfile.HasValidSaveData() && mProfile.IsSongUnlocked(song);
}

void ProfileMgr::UnlockSong(Symbol song) {
  for (Profile* profile : GetUniqueProfiles(true)) profile->UnlockSong(song);
}
