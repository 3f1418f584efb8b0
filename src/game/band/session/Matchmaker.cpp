#include "game/band/session/Matchmaker.h"

#include <array>

#include "engine/math/Rand.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/obj/PropertyTable.h"
#include "engine/system/SystemConfig.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIScreen.h"
#include "game/band/session/FrontEnd.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/setup/GameMode.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/band/users/DuviUser.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/net/Net.h"
#include "game/net/NetGameData.h"
#include "game/net/search/SessionSearcher.h"
#include "game/net/session/NetSession.h"

namespace {

// The service's numbers for the modes that go by the first player's part, in the order of
// TrackType.
constexpr int kFilterByPart = -1;
constexpr std::array kSeparatePartsFilters{10, 8, 9, 11, 12};
constexpr std::array kSharedPartFilters{6, 4, 5, 7, 12};

/// A count for each ControllerType, of which the last, for no controller, goes unread.
using Places = std::array<int, kControllerNone + 1>;

bool IsRanked() { return TheNet->GetGameData()->IsRanked(); }
Places NeededPlaces() {
  Places places{};
  for (const DuviUser* user : TheDuviUserMgr->GetParticipatingDuviUsers()) {
    ++places[user->GetControllerType()];
  }
  return places;
}

Places OpenPlaces() {
  Places places{};
  if (!ModeHas("is_h2h_arrangement")) {
    places[kControllerDrum] = places[kControllerVocals] = 1;
    places[kControllerGuitar] = 2;
  } else if (TheDuviUserMgr->GetNumParticipants() == 1) {
    places[TheDuviUserMgr->GetParticipantConfig(0)->GetControllerType()] = 2;
  }
  const Places taken = NeededPlaces();
  for (size_t type = 0; type < places.size(); ++type) places[type] -= taken[type];
  return places;
}

int RankedDifficulty() {
  const auto* panel = ObjectDir::sMainDir->Find<Vtn::Object>("main_h2h_seldiff_panel");
  return panel ? SymToDifficulty(panel->Property("difficulty").ForceSym()) : 0;
}

void AddBandIdentity(MatchmakingSettings& settings, bool forSearch) {
  const int mode = TourMode();
  const bool known = mode == Tour::kLocalBand || mode == Tour::kLocalBandOnline ||
                     (forSearch && mode == Tour::kRemoteBandSought);
  if (forSearch && !known) return;
  const VtGuid identity = known ? TheTour->GetDuvi()->Guid() : VtGuid();
  for (int word = 0; word < VtGuid::kNumChunks; ++word) {
    settings.AddCustomSetting(kSettingFirstBandWord + word, identity.Chunk32(word));
  }
}

}  // namespace

Matchmaker::Matchmaker()
    : mSearchingIntervalMs(SystemConfig("net", "session_mgr")->Find<float>("searching_interval")) {
  SetName("matchmaker", ObjectDir::sMainDir);
  TheNetSession->AddSink(this, JoinResultMsg::kType);
  TheGameMode->AddSink(this, ModeChangedMsg::kType);
  TheNet->GetSearcher()->AddSink(this, SessionSearcher::kSearchFinished);
}

DataNode Matchmaker::Handle(DataArray* msg, bool warn) {
  static const MessageTable<Matchmaker> kMessages{
      {"is_finding", &Matchmaker::IsFinding},
      {"cancel_find", &Matchmaker::CancelFind},
      {"set_channel", &Matchmaker::SetChannel},
      {SessionSearcher::kSearchFinished, &Matchmaker::OnSearchFinished},
      {"find_players", &Matchmaker::OnFindPlayers},
      {"update_matchmaking_settings", &Matchmaker::UpdateMatchmakingSettings},
      {JoinResultMsg::kType, &Matchmaker::OnJoinResult},
      {ModeChangedMsg::kType, [](Matchmaker& self) { return self.UpdateMode(), true; }},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

bool Matchmaker::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Matchmaker> kProperties{
      {"searching_interval", &Matchmaker::mSearchingIntervalMs},
  };
  return kProperties.Sync<Vtn::Object>(*this, value, path, index, op);
}

// Describing the players

int Matchmaker::CurrentModeFilter() const {
  const int filter = TheGameMode->Property("online_mode").Int();
  if (filter != kFilterByPart) return filter;
  const TrackType part = TheDuviUserMgr->GetNumParticipants() > 0
                             ? TheDuviUserMgr->GetParticipantConfig(0)->GetTrackType()
                             : kTrackNone;
  return (ModeHas("separate_parts") ? kSeparatePartsFilters : kSharedPartFilters)[part];
}

void Matchmaker::AddCustomSettings(MatchmakingSettings& settings, bool forSearch) const {
  settings.ClearCustomSettings();
  settings.AddCustomSetting(kSettingChannel, mChannel);
  if (settings.IsRanked()) return settings.AddCustomSetting(kSettingDifficulty, RankedDifficulty());

  const Places places = forSearch ? NeededPlaces() : OpenPlaces();
  settings.AddCustomSetting(kSettingDrumPlaces, places[kControllerDrum]);
  settings.AddCustomSetting(kSettingVocalPlaces, places[kControllerVocals]);
  settings.AddCustomSetting(kSettingGuitarPlaces, places[kControllerGuitar]);
  if (ModeHas("is_tour")) AddBandIdentity(settings, forSearch);
}

/// False where the settings are another machine's to change.
bool Matchmaker::UpdateMode() {
  SessionSettings& settings = TheNetSession->Settings();
  if (!settings.HasSyncPermission()) return false;
  settings.SetMode(TheGameMode->GetMode(), CurrentModeFilter());
  settings.SetRanked(IsRanked());
  return true;
}

void Matchmaker::UpdateMatchmakingSettings() {
  if (UpdateMode()) AddCustomSettings(TheNetSession->Settings(), false);
}

void Matchmaker::SetChannel(int channel) {
  mChannel = channel;
  UpdateMatchmakingSettings();
}

// Searching

bool Matchmaker::IsFinding() const { return mFinding || TheNetSession->Settings().IsPublic(); }

bool Matchmaker::MayLeave() const { return mFinding && TheNetSession->IsLocal(); }

bool Matchmaker::OnFindPlayers(std::optional<bool> hostOnly, std::optional<bool> searchOnly) {
  FindPlayers(hostOnly.value_or(false), searchOnly.value_or(false));
  return true;
}

void Matchmaker::FindPlayers(bool hostOnly, bool searchOnly) {
  if (hostOnly || !TheNetSession->IsLocal()) {
    TheNetSession->Settings().SetPublic(true);
  } else {
    mFinding = true;
    mAdvertiseWhenIdle = !searchOnly;
    mSearchClock.Restart();
    StartSearch();
  }
  UpdateUI();
}

void Matchmaker::StartSearch() {
  mNextSearchMs.reset();
  SearchSettings::SearchType type = SearchSettings::kRanked;
  if (!IsRanked()) {
    type = TourMode() == Tour::kRemoteBandSought ? SearchSettings::kOwnBand
                                                 : SearchSettings::kOrdinary;
  }
  SearchSettings settings(CurrentModeFilter(), IsRanked(), type);
  AddCustomSettings(settings, true);
  TheNet->GetSearcher()->StartSearching(TheNetSession->GetLocalHost(), settings);
}

void Matchmaker::Poll() {
  if (!mFinding) return;
  if (!TheNet->IsServerConnected()) return CancelFind();
  const bool due = mNextSearchMs ? mSearchClock.Ms() >= *mNextSearchMs
                                 : TheNetSession->IsLocal() && !TheNetSession->IsBusy() &&
                                       !TheNet->GetSearcher()->IsSearching();
  if (due) StartSearch();
}

void Matchmaker::OnSearchFinished() {
  if (!mFinding) return;
  if (!TheNetSession->IsLocal()) return mNextSearchMs.reset();
  if (NetSearchResult* result = TheNet->GetSearcher()->GetNextResult()) {
    TheNetSession->Join(result);
    UpdateUI();
    return;
  }
  // Two machines that search in step would each find the other busy for ever.
  mNextSearchMs = mSearchClock.Ms() + mSearchingIntervalMs + RandomFloat(0, mSearchingIntervalMs);
  if (mAdvertiseWhenIdle) TheNetSession->Settings().SetPublic(true);
}

bool Matchmaker::OnJoinResult(const JoinResultMsg& msg) {
  UpdateUI();
  if (msg.Error() == kJoinSuccess) {
    mFinding = false;
    TheFrontEnd->ClearAcceptedInvite();
    TheSessionMgr->ClearLeaderNum();
  } else {
    OnSearchFinished();
  }
  return true;
}

void Matchmaker::CancelFind() {
  mFinding = mAdvertiseWhenIdle = false;
  mNextSearchMs.reset();
  mSearchClock = {};
  SessionSettings& settings = TheNetSession->Settings();
  if (settings.HasSyncPermission()) settings.SetPublic(false);
  TheNet->GetSearcher()->StopSearching();
  UpdateUI();
}

void Matchmaker::UpdateUI() {
  TheFrontEnd->RefreshLobby();
  UIScreen* screen = TheUI->CurrentScreen();
  if (screen && screen->Name() == "finding_screen") {
    screen->Handle(Message("matchmaker_update"), false);
  }
}
