// The set-up in a session of several consoles: its mirror, and who may join.

#include "engine/math/Rand.h"
#include "engine/obj/MessageTable.h"
#include "engine/os/BinStream.h"
#include "engine/os/input/Joypad.h"
#include "engine/ui/UIManager.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/session/FrontEnd.h"
#include "game/band/session/Matchmaker.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/setup/Casting.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/SetupMessages.h"
#include "game/band/setup/SongInPlay.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/net/messages/NetMessenger.h"
#include "game/net/session/NetSession.h"
#include "game/net/session/SessionEvents.h"

namespace {

constexpr int kPublicID = 0x10000009;

/// How many more players of each ControllerType the session has room for.
using Places = std::array<int, kControllerNone>;

void UpdateMatchmaking() {
  if (TheSessionMgr) TheSessionMgr->GetMatchmaker().UpdateMatchmakingSettings();
}

int SlotForRemotePlayer(const DuviUser& user) {
  const bool firstTaken = TheDuviUserMgr->GetUserFromSlot(0) != nullptr;
  if (!TheGameMode->Rules().isDuviArrangement) return firstTaken ? 1 : 0;
  switch (user.GetControllerType()) {
    case kControllerVocals:
      return kSlotVocals;
    case kControllerDrum:
      return kSlotDrum;
    default:
      return firstTaken ? kSlotBass : kSlotGuitar;
  }
}

Places FreePlaces(bool ranked) {
  if (!ranked) {
    const SessionSettings& settings = TheNetSession->Settings();
    return {settings.GetCustomValueByID(kSettingDrumPlaces),
            settings.GetCustomValueByID(kSettingGuitarPlaces),
            settings.GetCustomValueByID(kSettingVocalPlaces)};
  }
  Places places{};
  const ControllerType own = TheDuviUserMgr->GetParticipantConfig(0)->GetControllerType();
  if (own != kControllerNone) places[own] = 1;
  return places;
}

bool ReadHasBandMember(BinStream& in) {
  const TourDuvi* band = TourBand();
  bool found = false;
  for (int count = in.Get<uint8_t>(); count > 0; --count) {
    const auto member = in.Get<VtGuid>();
    found |= band && band->IsMember(member);
  }
  return found;
}

bool ReadPlayersFit(BinStream& in, Places places) {
  for (int count = in.ReadInRange(0, kMaxUsers); count > 0; --count) {
    const int type = in.Get<uint8_t>();
    if (type < kControllerNone && --places[type] < 0) return false;
  }
  return !in.Fail();
}

}  // namespace

bool GameConfig::HasSyncPermission() const { return TheSessionMgr->IsLeaderLocal(); }

void GameConfig::MirrorChange() {
  if (HasSyncPermission()) SetSyncDirty(kSyncAll);
}

void GameConfig::SyncSave(BinStream& out, uint32_t) const {
  out << static_cast<int8_t>(TheSessionMgr->GetLeaderNum()) << mVenue;
  for (int user = 0; user < kMaxUsers; ++user) {
    out << static_cast<int8_t>(TheDuviUserMgr->GetSlot(user));
  }
  out << mActiveRoster << mRandomSeed;
}

void GameConfig::SyncLoad(BinStream& in, uint32_t) {
  const auto readIndex = [&] {
    const int index = in.Get<int8_t>();
    if (index < -1 || index >= kMaxUsers) in.SetFailed("no such user or slot");
    return index;
  };
  const int leader = readIndex();
  const auto venue = in.Get<Symbol>();
  std::array<int, kMaxUsers> slots{};
  std::ranges::generate(slots, readIndex);
  const bool activeRoster = in.Get<bool>();
  const int seed = in.Get<int32_t>();
  if (in.Fail()) return;

  TheSessionMgr->SetLeaderNum(leader);
  mVenue = venue;
  for (int user = 0; user < kMaxUsers; ++user) TheDuviUserMgr->SetSlot(user, slots[user]);
  mActiveRoster = activeRoster;
  mRandomSeed = seed;
}

void GameConfig::OnSynchronized(uint32_t) { TheUI->Handle(Message("game_changed"), false); }

void GameConfig::ChangeRandomSeed() {
  if (!HasSyncPermission()) return;
  mRandomSeed = RandomInt();
  MirrorChange();
}

void GameConfig::LoadAllChars(bool net, bool world) {
  if (net) TheNetSession->SendMsgToAll(LoadAllCharsMsg());
  CastCharacters({.randomSeed = mRandomSeed, .jukeboxBand = mJukeboxBand, .world = world});
}

/// {gamecfg load_all_chars [(world TRUE)] [(net TRUE)]}
void GameConfig::OnLoadAllChars(DataArray* msg) {
  LoadAllChars(msg->FindOr("net", false), msg->FindOr("world", false));
}

void GameConfig::SetPlayerSlotNum(int userNum, int slot) {
  TheDuviUserMgr->SetSlot(userNum, slot);
  MirrorChange();
  UpdateMatchmaking();
}

void GameConfig::SetActiveRoster(bool active) {
  if (!HasSyncPermission()) return;
  for (const DuviUser* user : TheDuviUserMgr->GetParticipatingDuviUsers()) {
    const int userNum = user->UserNum();
    if (!active && !TheNetSession->HasPlayer(userNum)) SetPlayerSlotNum(userNum, kNoSlot);
  }
  mActiveRoster = active;
  MirrorChange();
}

void GameConfig::SetJoiningAllowed(bool allowed) {
  mJoiningAllowed = allowed;
  if (TheSessionMgr->IsLeaderLocal() && TourMode() != Tour::kRemoteBandSought) {
    TheNetSession->SetInvitesAllowed(allowed);
  }
}

bool GameConfig::CanEndGame() const {
  return TheNetSession->GetState() == NetSession::kInGame &&
         (TheSessionMgr->GetLeaderNum() == SessionMgr::kNoLeader || TheSessionMgr->IsLeaderLocal());
}

int GameConfig::GetNumPlayersAllowed() const { return TheGameMode->Property("max_players").Int(); }

bool GameConfig::IsRanked() const { return ModeHas("ranked"); }

bool GameConfig::IsLocalNetwork() const { return ModeHas("local_network"); }

int GameConfig::PublicID() const { return kPublicID; }

int GameConfig::WinningPlayer() const {
  const auto users = TheNetSession->GetUserList();
  if (users.size() == 1) return users.front()->UserNum();
  return TheSongInPlay ? TheSongInPlay->LeadingPlayer() : -1;
}

bool GameConfig::IsLeadingMachine(uint32_t machine) const {
  return TheSessionMgr->IsLeadingMachine(machine);
}

int GameConfig::LeaderboardID() const {
  struct Boards {
    int separateParts;
    int sharedPart;
  };
  static constexpr Boards kUnranked{-131070, -131069};
  static constexpr Boards kRanked[] = {// By TrackType.
                                       {-65526, -65530},
                                       {-65528, -65532},
                                       {-65527, -65531},
                                       {-65525, -65529},
                                       {-1, -1}};
  const Boards& boards =
      IsRanked() ? kRanked[TheDuviUserMgr->GetParticipantConfig(0)->GetTrackType()] : kUnranked;
  return TheGameMode->Rules().separateParts ? boards.separateParts : boards.sharedPart;
}

void GameConfig::AuthenticationData(BinStream& out, const User* user) const {
  const bool invited = user || TheFrontEnd->IsInviteAccepted();
  const bool tour =
      !invited && (TourMode() == Tour::kRemoteBandOnline || TourMode() == Tour::kRemoteBandSought);
  out << invited << tour;
  if (tour) {
    const std::vector<TourCharLocal*> members = TheProfileMgr->FindDuviMembers(TheTour->GetDuvi());
    out << static_cast<uint8_t>(members.size());
    for (const TourCharLocal* member : members) out << member->Guid();
  }
  const DuviUserMgr::Users players = user
                                         ? std::vector{TheDuviUserMgr->GetDuviUser(user->UserNum())}
                                         : TheDuviUserMgr->GetParticipatingDuviUsers();
  out << static_cast<int32_t>(players.size());
  for (const DuviUser* player : players) out << static_cast<uint8_t>(player->GetControllerType());
}

bool GameConfig::AuthenticateJoin(BinStream& in, int& reason) const {
  // Anybody can say so. The further players of a machine that is already in come unasked.
  const bool invited =
      in.Get<bool>() &&
      (TheNetSession->HasInvited() || TheNetSession->HasPlayerOn(TheNetMessenger->LastSender()));
  const bool tour = in.Get<bool>();
  const auto refuse = [&](JoinRefusal refusal) {
    reason = refusal;
    if (tour && refusal != kRefuseNotMember) TheFrontEnd->ReportMemberJoinFailed();
    return false;
  };
  if (!mJoiningAllowed) return refuse(kRefuseJoiningClosed);
  if (!TheNetSession->Settings().IsPublic() && !invited && !tour) return refuse(kRefusePrivate);
  if (tour && !ReadHasBandMember(in) && !in.Fail()) return refuse(kRefuseNotMember);
  return ReadPlayersFit(in, FreePlaces(IsRanked())) || refuse(kRefuseNoRoom);
}

int GameConfig::OnNewRemotePlayer(const NewRemotePlayerMsg& msg) {
  const int userNum = msg.PlayerNum();
  JoypadReserveUserNum(userNum);
  if (TheSessionMgr->IsLeaderLocal()) {
    TheDuviUserMgr->SetSlot(userNum, SlotForRemotePlayer(*TheDuviUserMgr->GetDuviUser(userNum)));
    SetSyncDirty(kSyncAll);
  }
  UpdateMatchmaking();
  return 1;
}

int GameConfig::OnRemotePlayerLeft(const RemotePlayerLeftMsg& msg) {
  JoypadFreeUserNum(msg.PlayerNum());
  if (!mActiveRoster) TheDuviUserMgr->GetDuviUser(msg.PlayerNum())->Reset();
  UpdateMatchmaking();
  return 1;
}

DataNode GameConfig::HandleSessionMessage(DataArray* msg) {
  using Self = GameConfig;
  static const MessageTable<Self> kMessages{
      {"winning_player", &Self::WinningPlayer},
      {"set_active_roster", &Self::SetActiveRoster},
      {"set_joining_allowed", &Self::SetJoiningAllowed},
      {"is_joining_allowed", &Self::mJoiningAllowed},
      {"set_remote_player_track_type",
       [](Self&, int n, Symbol part) {
         TheNetSession->SendMsg(n, SetPlayerTrackTypeMsg(n, part));
       }},
      {"set_remote_player_difficulty",
       [](Self&, int n, Symbol level) {
         TheNetSession->SendMsg(n, SetPlayerDifficultyMsg(n, level));
       }},
      {"reassign_player_track_type",
       [](Self&, int n, int part) {
         TheNetSession->SendMsg(n, ReassignPlayerTrackTypeMsg(n, part));
       }},
      {"send_h2h_set_tracks_msg",
       [](Self&) { TheNetSession->SendMsgToAll(H2HSetTrackTypesMsg()); }},
      {NewRemotePlayerMsg::kType, &Self::OnNewRemotePlayer},
      {RemotePlayerLeftMsg::kType, &Self::OnRemotePlayerLeft},
  };
  return kMessages.Dispatch(*this, msg, false);
}
