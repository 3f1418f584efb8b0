#include "game/band/users/DuviUser.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/os/input/Joypad.h"
#include "engine/os/stream/MemStream.h"
#include "engine/os/user/PlatformMgr.h"
#include "game/band/characters/CharCache.h"
#include "game/band/characters/PrefabChar.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/characters/TourCharRemote.h"
#include "game/band/profile/GameplayOptions.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/setup/SongInPlay.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/band/users/PadKinds.h"
#include "game/net/session/NetSession.h"

namespace {

constexpr char kNoAward[] = "none";

/// Returns whether the value is from 0 to `last`, and so was stored.
template <class Enum>
bool StoreInRange(Enum& field, int value, Enum last) {
  if (value < 0 || value > last) return false;
  field = Enum{value};
  return true;
}

/// Calls `set` with a script's number or name; any other kind of value changes nothing.
template <class Enum>
int SetFromScript(DuviUser& user, void (DuviUser::*set)(Enum), Enum (*fromSymbol)(Symbol),
                  const DataNode& value) {
  if (value.Type() == kDataInt) {
    (user.*set)(Enum{value.Int()});
  } else if (value.IsText()) {
    (user.*set)(fromSymbol(value.ForceSym()));
  }
  return 1;
}

int OnSetChar(DuviUser& user, const DataNode& value) {
  if (value.Type() == kDataObject) user.SetChar(value.Obj<CharData>(), true);
  if (value.Type() == kDataInt) user.SetChar(nullptr, true);
  return 1;
}

void OnLockPad(const DuviUser& user, bool locked) {
  locked ? LockWiiJoypad(user.GetPadNum()) : UnlockWiiJoypad(user.GetPadNum());
}

/// The character's name as others may read it.
String CharNameForOthers(const DuviUser& user) {
  String name = user.CharacterName();
  if (user.GetCharLocal() && user.GetCharLocal()->IsNameUnchecked()) CensorString(name);
  return name;
}

bool SessionHolds(int userNum) { return TheNetSession && TheNetSession->HasPlayer(userNum); }

}  // namespace

DuviUser::DuviUser(int userNum)
    : User(userNum), mOwnOptions(std::make_unique<GameplayOptions>()), mPreviousAward(kNoAward) {}

DuviUser::~DuviUser() = default;

void DuviUser::Reset() {
  User::Reset();
  mDifficulty = DefaultDifficulty();
  mTrackType = kTrackNone;
  mControllerType = kControllerNone;
  if (TheCharCache) TheCharCache->Free(UserNum());
  mChar.reset();
  mAutoplay = false;
  mPreviousAward = kNoAward;
  mNetUIState = kNetUIEnabled;
  if (TheGameConfig) TheGameConfig->SetPlayerSlotNum(UserNum(), kNoSlot);
}

void DuviUser::UpdateData(uint32_t mask) {
  if (SessionHolds(UserNum())) TheNetSession->UpdateUserData(UserNum(), mask);
}

void DuviUser::SetDifficulty(Difficulty difficulty) {
  if (StoreInRange(mDifficulty, difficulty, kDifficultyExpert)) UpdateData(kSyncSettings);
}

void DuviUser::SetTrackType(TrackType type) {
  if (StoreInRange(mTrackType, type, kTrackNone)) UpdateData(kSyncSettings);
}

void DuviUser::SetControllerType(ControllerType type) {
  if (StoreInRange(mControllerType, type, kControllerNone)) UpdateData(kSyncSettings);
}

void DuviUser::SetNetUIState(NetUIState state) {
  if (std::exchange(mNetUIState, state) != state) UpdateData(kSyncSettings);
}

TourCharLocal* DuviUser::GetCharLocal() const { return dynamic_cast<TourCharLocal*>(GetChar()); }

void DuviUser::SetChar(CharData* character, bool notify) {
  if (character == GetChar()) return;
  mChar = character ? std::static_pointer_cast<CharData>(character->shared_from_this()) : nullptr;
  if (notify) UpdateData(kSyncAll);
}

void DuviUser::UpdateRemoteChar(DataArray* description) {
  mChar = TourCharRemote::Create(description);
  if (TheCharCache) TheCharCache->UpdateCharData(this, GetChar());
}

String DuviUser::IntroName() const { return GetCharLocal() ? CharacterName() : UserName(); }

String DuviUser::CharacterName() const { return mChar ? mChar->CharName() : String(); }

int DuviUser::GetSlot() const { return TheDuviUserMgr->GetSlot(UserNum()); }

bool DuviUser::IsLocalPlayer() const {
  return SessionHolds(UserNum()) ? TheNetSession->IsLocalPlayer(UserNum()) : !IsParticipating();
}

bool DuviUser::IsJoypadConnected() const { return JoypadIsConnected(UserNum()); }

ControllerType DuviUser::ConnectedControllerType() const {
  return IsJoypadConnected() ? GetConnectedControllerType(GetPadNum()) : kControllerNone;
}

bool DuviUser::CanSaveData() const {
  return IsLocalPlayer() && ThePlatformMgr->IsUserSignedIn(this) &&
         !ThePlatformMgr->IsUserAGuest(this) && TheProfileMgr->IsPadActive(GetPadNum());
}

GameplayOptions* DuviUser::GetGameplayOptions() {
  GameplayOptions* options = TheProfileMgr->GetGameplayOptionsFromUser(this);
  return options ? options : mOwnOptions.get();
}

Vtn::Object* DuviUser::PlayerObject() const {
  return TheSongInPlay ? TheSongInPlay->PlayerObject(*this) : nullptr;
}

void DuviUser::SyncSave(BinStream& out, uint32_t mask) const {
  User::SyncSave(out, mask);
  if (mask & kSyncSettings) {
    for (const int value : {+mDifficulty, +mTrackType, +mControllerType, +mNetUIState}) {
      out << static_cast<uint8_t>(value);
    }
  }
  // The whole character includes its name and its record.
  if (mask & kSyncChar) return SaveChar(out);
  if (mask & kSyncCharName) out << CharNameForOthers(*this);
  if (mask & kSyncWinDiff) out << (mChar ? mChar->TourWinDiff(mControllerType) : kDifficultyEasy);
}

void DuviUser::SaveChar(BinStream& out) const {
  if (!mChar) return;
  const bool isTourChar = GetCharLocal() || dynamic_cast<TourCharRemote*>(GetChar());
  out << isTourChar;
  if (isTourChar) {
    const DataArrayPtr description = DataArray::New();
    mChar->SaveRemote(description);
    out << description << CharNameForOthers(*this);
  } else {
    out << mChar->GetCharData()->Sym(0);
  }
}

void DuviUser::SyncLoad(BinStream& in, uint32_t mask) {
  User::SyncLoad(in, mask);
  if (mask & kSyncSettings) LoadSettings(in);
  if (mask & kSyncChar) return LoadChar(in);

  auto* character = dynamic_cast<TourCharRemote*>(GetChar());
  if (mask & kSyncCharName) {
    const auto name = in.Get<String>();
    if (character && !in.Fail()) {
      character->SetCharName(name);
      TheProfileMgr->ResyncCharName(character, false);
    }
  }
  if (mask & kSyncWinDiff) {
    const Difficulty difficulty = in.GetEnum(kNumDifficulties);
    if (character && !in.Fail()) character->SetTourWinDiff(mControllerType, difficulty);
  }
}

void DuviUser::LoadSettings(BinStream& in) {
  std::array<uint8_t, 4> bytes{};
  in.Read(bytes.data(), bytes.size());
  if (in.Fail()) return;
  const auto [difficulty, trackType, controllerType, netUIState] = bytes;
  StoreInRange(mDifficulty, difficulty, kDifficultyExpert);
  StoreInRange(mTrackType, trackType, kTrackNone);
  StoreInRange(mControllerType, controllerType, kControllerNone);
  mNetUIState = NetUIState{netUIState};
}

void DuviUser::LoadChar(BinStream& in) {
  const std::shared_ptr<CharData> before = mChar;
  const std::vector<uint8_t> record = CharRecord();
  mChar.reset();
  if (!in.Eof()) ReadChar(in);
  if (mChar && CharRecord() == record) {
    // Told again, as after a change of host. That character may be on stage.
    mChar = before;
    return;
  }
  if (!TheCharCache) return;
  TheCharCache->Free(UserNum());
  if (mChar) TheCharCache->Request(UserNum(), mControllerType, GetChar(), false);
}

std::vector<uint8_t> DuviUser::CharRecord() const {
  MemStream out;
  SaveChar(out);
  return out.TakeBytes();
}

void DuviUser::ReadChar(BinStream& in) {
  if (!in.Get<bool>()) return SetChar(PrefabChar::Find(in.Get<Symbol>()), false);
  const auto description = in.Get<DataArrayPtr>();
  const std::shared_ptr<TourCharRemote> character =
      description ? TourCharRemote::Create(description) : nullptr;
  if (!character) return;
  if (!in.Eof()) character->SetCharName(in.Get<String>());
  mChar = character;
  TheProfileMgr->ResyncCharName(GetChar(), false);
}

DataNode DuviUser::Handle(DataArray* msg, bool warn) {
  using Self = DuviUser;
  static const MessageTable<Self> kMessages{
      {"get_difficulty", &Self::mDifficulty},
      {"get_difficulty_sym", &Self::GetDifficultySym},
      {"set_difficulty",
       [](Self& self, const DataNode& value) {
         return SetFromScript(self, &Self::SetDifficulty, SymToDifficulty, value);
       }},
      {"get_track_type", &Self::mTrackType},
      {"get_track_sym", &Self::GetTrackSym},
      {"set_track_type",
       [](Self& self, const DataNode& value) {
         return SetFromScript(self, &Self::SetTrackType, SymToTrackType, value);
       }},
      {"get_controller_type", &Self::mControllerType},
      {"get_controller_sym", &Self::GetControllerSym},
      {"set_controller_type",
       [](Self& self, const DataNode& value) {
         return SetFromScript(self, &Self::SetControllerType, SymToControllerType, value);
       }},
      {"connected_controller_type", &Self::ConnectedControllerType},
      {"connected_controller_sym",
       [](Self& self) { return ControllerTypeToSym(self.ConnectedControllerType()); }},

      {"get_user_name", &Self::GetUserName},
      {"intro_name", &Self::IntroName},
      {"char_name", &Self::CharacterName},
      {"has_char", &Self::HasChar},
      {"get_char", &Self::GetChar},
      {"set_char", [](Self& self, const DataNode& value) { return OnSetChar(self, value); }},
      {"set_char_name_dirty", [](Self& self) { self.UpdateData(kSyncCharName); }},

      {"player", &Self::PlayerObject},
      {"get_gameplay_options", &Self::GetGameplayOptions},
      {"is_participating", &Self::IsParticipating},
      {"is_local_player", &Self::IsLocalPlayer},
      {"lock_pad", [](Self& self, bool locked) { OnLockPad(self, locked); }},
      {"has_as_friend", &Self::HasAsFriend},
      {"get_net_ui_state", &Self::mNetUIState},
      {"can_save_data", &Self::CanSaveData},
      {"can_get_achievements", &Self::CanGetAchievements},
  };
  return kMessages.Dispatch<User>(*this, msg, warn);
}

bool DuviUser::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<DuviUser> kProperties{
      {"autoplay", &DuviUser::mAutoplay},
      {"previous_award", &DuviUser::mPreviousAward},
  };
  return kProperties.Sync<User>(*this, value, path, index, op);
}
