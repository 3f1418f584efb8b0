#include "game/band/setup/GameConfig.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "engine/beatmatch/chart/PlayerTrackConfig.h"
#include "engine/math/Rand.h"
#include "engine/math/SongTime.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/system/SystemConfig.h"
#include "game/band/characters/PrefabChar.h"
#include "game/band/session/FrontEnd.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/setup/Controllers.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/setup/PracticeSectionProvider.h"
#include "game/band/setup/SongInPlay.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/band/users/ScriptLoop.h"
#include "game/hud/SongClock.h"
#include "game/hud/meters/TrackInstrument.h"
#include "game/net/Net.h"
#include "game/net/session/NetSession.h"

GameConfig* TheGameConfig = nullptr;

namespace {

constexpr char kDefaultIntroCategory[] = "INTRO";
/// A practice range that ends this near the coda's start has no room for it.
constexpr float kCodaRoomMs = 3000;

Symbol FirstVenue() { return SystemConfig("venues")->Sym(1); }

DuviUserMgr::Users Participants() { return TheDuviUserMgr->GetParticipatingDuviUsers(); }

ControllerType BestKnownController(const DuviUser& user) {
  for (const ControllerType type :
       {TrackTypeToControllerType(user.GetTrackType()), user.GetControllerType()}) {
    if (type != kControllerNone) return type;
  }
  return user.ConnectedControllerType();
}

int FirstFreeSlot(std::initializer_list<int> slots) {
  for (const int slot : slots) {
    if (!TheDuviUserMgr->GetUserFromSlot(slot)) return slot;
  }
  return kNoSlot;
}

int SlotForNewcomer(const DuviUser& user) {
  if (TheGameMode->Rules().isH2HArrangement) return TheDuviUserMgr->GetUserFromSlot(0) ? 1 : 0;
  switch (BestKnownController(user)) {
    case kControllerDrum:
      return FirstFreeSlot({kSlotDrum});
    case kControllerGuitar:
      return FirstFreeSlot({kSlotGuitar, kSlotBass});
    case kControllerVocals:
      return FirstFreeSlot({kSlotVocals});
    default:
      return kNoSlot;
  }
}

bool OnIsInstrumentConnected(const DataNode& controller, std::optional<GameControllerState> state) {
  const ControllerType type = controller.Type() == kDataInt
                                  ? ControllerType{controller.Int()}
                                  : SymToControllerType(Symbol(controller.LiteralText()));
  return controllers::IsControllerConnected(type, state.value_or(kAnyUser));
}

template <int kFilter>
constexpr auto kForEachUser = [](GameConfig&, DataArray* msg) {
  RunScriptLoop(msg, TheDuviUserMgr->GetDuviUsers(kFilter), std::identity());
};

template <int kFilter>
constexpr auto kForEachPlayer = [](GameConfig&, DataArray* msg) {
  RunScriptLoop(msg, TheDuviUserMgr->GetDuviUsers(kFilter), std::mem_fn(&DuviUser::PlayerObject));
};

}  // namespace

GameConfig::GameConfig()
    : Synchronizable("gamecfg"),
      mTrackConfigs(std::make_unique<PlayerTrackConfigList>()),
      mRandomSeed(RandomInt()),
      mProviders(std::make_unique<Providers>()),
      mVenue(FirstVenue()),
      mCoopIntroCategory(kDefaultIntroCategory) {
  PrefabChar::SetRandomSeed(mRandomSeed);
  TheGameConfig = this;
  TheNet->SetGameData(this);
}

GameConfig::~GameConfig() {
  TheNet->SetGameData(nullptr);
  TheGameConfig = nullptr;
}

void GameConfig::Reset() {
  TheSessionMgr->ClearLeaderNum();
  mSongLimitMs = kNoSongLimit;
  mActiveRoster = false;
  TheDuviUserMgr->ResetSlots();
  SetVenue(FirstVenue());
  mCoopIntroCategory = kDefaultIntroCategory;
  MetaPerformer::Current()->Clear();
  TheFrontEnd->ForgetSession();
}

void GameConfig::SetVenue(Symbol venue) {
  mVenue = venue;
  MirrorChange();
}

String GameConfig::GetVenueDir(Symbol venue) const {
  return String(venue.View().substr(0, venue.View().rfind('_')));
}

DataArray* GameConfig::VenueData(Symbol venue) const {
  const DataArray* types = SystemConfig("objects", "WorldDir", "types");
  DataArray* own = types->FindArray(Symbol(GetVenueDir(venue)), false);
  return own ? own : types->FindArray("variant");
}

bool GameConfig::IsVenueAvailable(Symbol venue) const {
  return !VenueData(venue)->FindOr("multi_only", false);
}

void GameConfig::AutoAssignMissingSlots() {
  for (const DuviUser* user : TheDuviUserMgr->GetDuviUsers(kUserNotParticipating)) {
    if (TheNetSession->HasPlayer(user->UserNum())) {
      TheDuviUserMgr->SetSlot(user->UserNum(), SlotForNewcomer(*user));
    }
  }
}

bool GameConfig::IsPlayerLocal(int userNum) const {
  const DuviUser* user = TheDuviUserMgr->GetDuviUser(userNum);
  return user && user->IsLocalPlayer();
}

Player* GameConfig::GetPlayer(int userNum) const {
  const DuviUser* user = TheDuviUserMgr->GetDuviUser(userNum);
  return user ? user->GetPlayer() : nullptr;
}

Track* GameConfig::GetTrack(int userNum) const {
  const DuviUser* user = TheDuviUserMgr->GetDuviUser(userNum);
  return user ? user->GetTrack() : nullptr;
}

bool GameConfig::IsMultiplayerVs() const {
  return TheGameMode->Rules().isH2HArrangement && TheDuviUserMgr->IsMultiplayerGame();
}

Difficulty GameConfig::GetAverageDifficulty() const {
  const DuviUserMgr::Users users = Participants();
  if (users.empty()) return DefaultDifficulty();
  int sum = 0;
  for (const DuviUser* user : users) sum += user->GetDifficulty();
  return Difficulty{sum / static_cast<int>(users.size())};
}

Difficulty GameConfig::GetMaxDifficulty() const {
  Difficulty hardest = kDifficultyEasy;
  for (const DuviUser* user : Participants()) hardest = std::max(hardest, user->GetDifficulty());
  return hardest;
}

bool GameConfig::IsInstrumentUsed(Symbol track) const {
  return std::ranges::count(Participants(), track, &DuviUser::GetTrackSym) > 0;
}

bool GameConfig::IsOnlyInstrumentUsed(Symbol track) const {
  return std::ranges::count(Participants(), track, &DuviUser::GetTrackSym) ==
         TheDuviUserMgr->GetNumParticipants();
}

void GameConfig::AssignTracks() {
  mTrackConfigs->Reset();
  for (const DuviUser* user : TheDuviUserMgr->GetDuviUsers()) {
    if (user->IsParticipating()) {
      mTrackConfigs->AddConfig(GetOriginalTrackNum(user->UserNum()), user->GetTrackSym(),
                               user->GetDifficulty(), user->GetSlot(), !user->IsLocalPlayer());
    } else {
      mTrackConfigs->AddNullConfig();
    }
  }
}

int GameConfig::GetOriginalTrackNum(int userNum) const {
  return TheSongMgr->TrackNumOfInstrument(MetaPerformer::Current()->Song(),
                                          TheDuviUserMgr->GetDuviUser(userNum)->GetTrackSym());
}

int GameConfig::GetTrackNum(int userNum) const {
  return mTrackConfigs->GetConfig(userNum).CurrentTrack();
}

std::vector<TrackInstrument> GameConfig::GetInstrumentTrackOrder(bool leaveOutVocals) const {
  const DuviUser* guitar = TheDuviUserMgr->GetUserFromSlot(kSlotGuitar);
  const DuviUser* drum = TheDuviUserMgr->GetUserFromSlot(kSlotDrum);
  const DuviUser* bass = TheDuviUserMgr->GetUserFromSlot(kSlotBass);
  const DuviUser* vocals = leaveOutVocals ? nullptr : TheDuviUserMgr->GetUserFromSlot(kSlotVocals);

  std::array<const DuviUser*, kNumCoopSlots> users{guitar, drum, vocals, bass};
  if (guitar && bass && drum && !drum->IsLocalPlayer() &&
      guitar->IsLocalPlayer() != bass->IsLocalPlayer()) {
    // The one track that is played here goes in the middle.
    users = {guitar, bass, vocals, drum};
    if (guitar->IsLocalPlayer()) std::swap(users[0], users[1]);
  } else if (guitar && !bass) {
    users = {guitar, vocals, drum, nullptr};
  }

  std::vector<TrackInstrument> order;
  for (const DuviUser* user : users) {
    if (!user) continue;
    order.push_back(user == drum     ? kInstDrum
                    : user == vocals ? kInstVocals
                                     : GetTrackInstrument(user->GetTrackSym()));
  }
  return order;
}

void GameConfig::GetPracticeSections(int& first, int& last) const {
  first = mPracticeSections.front();
  last = mPracticeSections.back();
}

Extent GameConfig::PracticeRange() const {
  return {mProviders->GetSection(mPracticeSections.front()).startTick,
          mProviders->GetSection(mPracticeSections.back()).endTick};
}

int& GameConfig::PracticeSectionAt(int which) { return mPracticeSections[which != 0]; }

void GameConfig::GetSectionBoundsTick(int section, int& startTick, int& endTick) const {
  startTick = mProviders->GetSection(section).startTick;
  endTick = mProviders->GetSection(section).endTick;
}

void GameConfig::GetSectionBounds(int section, float& startMs, float& endMs) const {
  startMs = TheSongInPlay ? TickToMs(mProviders->GetSection(section).startTick) : 0;
  endMs = TheSongInPlay ? TickToMs(mProviders->GetSection(section).endTick) : 0;
}

bool GameConfig::WantCoda() const {
  if (TheGameMode->Rules().isPractice) {
    float startMs = 0;
    float endMs = 0;
    GetSectionBounds(mPracticeSections.back(), startMs, endMs);
    const float nowMs = SongClockMs();
    if (std::abs(endMs - nowMs) < kCodaRoomMs) return false;
  }
  return !IsOnlyInstrumentUsed(TrackTypeToSym(kTrackVocals));
}

void GameConfig::OnGetSectionBounds(DataArray* msg) {
  float startMs = 0;
  float endMs = 0;
  GetSectionBounds(msg->Int(2), startMs, endMs);
  msg->Var(3) = startMs;
  msg->Var(4) = endMs;
}

void GameConfig::OnGetSectionBoundsTick(DataArray* msg) {
  int startTick = 0;
  int endTick = 1;
  if (TheSongInPlay) GetSectionBoundsTick(msg->Int(2), startTick, endTick);
  msg->Var(3) = static_cast<float>(startTick);
  msg->Var(4) = static_cast<float>(endTick);
}

DataNode GameConfig::Handle(DataArray* msg, bool warn) {
  using Self = GameConfig;
  constexpr int kLocalParticipants = kUserLocal | kUserParticipating;
  static const MessageTable<Self> kMessages{
      {"reset_config", &Self::Reset},
      {"get_venue", &Self::mVenue},
      {"set_venue", &Self::SetVenue},
      {"get_venue_dir", [](Self& self) { return self.GetVenueDir(self.mVenue); }},
      {"is_venue_available", &Self::IsVenueAvailable},
      {"set_song_limit",
       [](Self& self, float seconds) { self.mSongLimitMs = seconds * kMsPerSecond; }},
      {"load_all_chars", &Self::OnLoadAllChars},

      {"multiplayer", [](Self&) { return TheDuviUserMgr->IsMultiplayerGame(); }},
      {"get_num_participants", [](Self&) { return TheDuviUserMgr->GetNumParticipants(); }},
      {"get_num_local_players", [](Self&) { return TheDuviUserMgr->GetNumLocalPlayers(); }},
      {"is_player_local", &Self::IsPlayerLocal},
      {"is_player_participating", [](Self&, int n) { return TheDuviUserMgr->IsParticipating(n); }},
      {"get_player",
       [](Self&, int n) {
         const DuviUser* user = TheDuviUserMgr->GetDuviUser(n);
         return user ? user->PlayerObject() : nullptr;
       }},
      {"get_player_config", [](Self&, int n) { return TheDuviUserMgr->GetDuviUser(n); }},
      {"get_participant_config",
       [](Self&, int i) { return TheDuviUserMgr->GetParticipantConfig(i); }},
      {"foreach_player", kForEachPlayer<kUserParticipating>},
      {"foreach_local_player", kForEachPlayer<kLocalParticipants>},
      {"foreach_user", kForEachUser<kUserParticipating>},
      {"foreach_local_user", kForEachUser<kLocalParticipants>},

      {"auto_assign_missing_slots", &Self::AutoAssignMissingSlots},
      {"set_player_slot_num", &Self::SetPlayerSlotNum},
      {"get_slot_num_from_player_num", [](Self&, int n) { return TheDuviUserMgr->GetSlot(n); }},
      {"get_player_num_from_slot_num",
       [](Self&, int slot) { return TheDuviUserMgr->GetPlayerFromSlot(slot); }},

      {"is_only_instrument_used", &Self::IsOnlyInstrumentUsed},
      {"is_missing_mic", [](Self&, int n, bool two) { return controllers::IsMissingMic(n, two); }},
      {"is_instrument_connected",
       [](Self&, const DataNode& controller, std::optional<GameControllerState> state) {
         return OnIsInstrumentConnected(controller, state);
       }},
      {"is_instrument_available",
       [](Self&, Symbol name) {
         return controllers::IsControllerAvailable(SymToControllerType(name));
       }},
      {"has_participating_guitar_controller",
       [](Self&) { return controllers::HasParticipatingGuitarController(); }},
      {"is_controller_type_with_lowest_pad_num",
       [](Self&, int n, ControllerType type) {
         return controllers::IsControllerTypeWithLowestPadNum(n, type);
       }},

      {"get_section", [](Self& self, int which) { return self.PracticeSectionAt(which); }},
      {"set_section",
       [](Self& self, int which, int section) { self.PracticeSectionAt(which) = section; }},
      {"get_section_bounds", &Self::OnGetSectionBounds},
      {"get_section_bounds_tick", &Self::OnGetSectionBoundsTick},
      {"want_coda", &Self::WantCoda},
  };
  const DataNode result = HandleSessionMessage(msg);
  return result.IsUnhandled() ? kMessages.Dispatch<Vtn::Object>(*this, msg, warn) : result;
}

bool GameConfig::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<GameConfig> kProperties{
      {"net_random_seed", &GameConfig::mRandomSeed},
      {"practice_speed", &GameConfig::mPracticeSpeed},
      {"practice_mode", &GameConfig::mPracticeMode},
      {"coop_intro_category", &GameConfig::mCoopIntroCategory},
  };
  return kProperties.Sync<Vtn::Object>(*this, value, path, index, op);
}
