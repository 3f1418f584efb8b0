// The tracks and the panel's life. TrackPanelMeters.cpp feeds the meters.

#include "game/track/panel/TrackPanel.h"

#include <algorithm>

#include "engine/beatmatch/conductor/MasterAudio.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/system/Debug.h"
#include "engine/system/data/DataContext.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/hud/SongClock.h"
#include "game/hud/panel/TrackPanelDirBase.h"
#include "game/hud/widgets/SceneEvents.h"
#include "game/play/player/Player.h"
#include "game/play/session/Game.h"
#include "game/play/session/GamePanel.h"
#include "game/play/song/SongDB.h"
#include "game/track/Track.h"

TrackPanel* GetTrackPanel() {
  if (!TheGameMode) return nullptr;
  return ObjectDir::sMainDir->Find<TrackPanel>(TheGameMode->Property("track_panel").Str());
}

TrackPanelDirBase* GetTrackPanelDir() {
  const TrackPanel* panel = GetTrackPanel();
  return panel ? panel->Scene() : nullptr;
}

TrackPanel::TrackPanel() = default;

TrackPanel::~TrackPanel() { CleanUpTracks(); }

template <void (Track::*kOperation)()>
void TrackPanel::OnEveryTrack() {
  for (const auto& track : mTracks) (*track.*kOperation)();
}

DataNode TrackPanel::Handle(DataArray* msg, bool warn) {
  static constexpr auto kTrackByKey = [](TrackPanel& self, DataArray* call) {
    return self.GetTrack(call->Evaluate(Message::kFirstArg));
  };
  static const MessageTable<TrackPanel> kMessages{
      {"reset", &TrackPanel::Reset},
      {"reload", &TrackPanel::Reload},
      {"get_first_track", [](TrackPanel& self) { return self.GetTrack(); }},
      {"get_track", kTrackByKey},
      {"get_track_num", kTrackByKey},
      {"foreach_track", &TrackPanel::OnForEachTrack},
      {"set_smasher_glowing", &TrackPanel::SetSmasherGlowing},
      {"pop_smasher", &TrackPanel::PopSmasher},
      {"duvi_to_slot", &TrackPanel::DuviNumToSlot},
      {"set_dazi_target", &TrackPanel::SetDaziTarget},
      {"set_play_star_sfx", &TrackPanel::SetPlayStarSfx},
      {"toggle_phoneme_feedback", &TrackPanel::OnEveryTrack<&Track::TogglePhonemeFeedback>},
      {"toggle_lyric_mode", &TrackPanel::OnEveryTrack<&Track::ToggleDisplayMode>},
      {"toggle_score_debug", &TrackPanel::OnEveryTrack<&Track::ToggleScoreDebug>},
      {"toggle_cam_tweaking", &TrackPanel::ToggleCamTweaking},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

// Loading

void TrackPanel::Load() {
  UIPanel::Load();
  CreateTracks();
}

void TrackPanel::CreateTracks() {
  const DuviUserMgr::Users users = TheDuviUserMgr->ListParticipantConfigs();
  for (DuviUser* user : users) {
    std::unique_ptr<Track> track = NewTrack(user->UserNum(), user->GetTrackSym());
    track->SetName(MakeString("track%d", mTracks.size()), ObjectDir::sMainDir);
    track->GetTrackConfig().SetNumTracks(static_cast<int>(users.size()));
    user->SetTrack(track.get());
    mTracks.push_back(std::move(track));
  }
}

bool TrackPanel::IsLoaded() {
  if (!UIPanel::IsLoaded()) return false;
  if (!mScene) {
    mScene = dynamic_cast<TrackPanelDirBase*>(LoadedDir());
    if (mScene) mScene->SetTrackPanel(this);
  }
  return true;
}

void TrackPanel::FinishLoad() {
  Reload();
  UIPanel::FinishLoad();
}

void TrackPanel::Reload() {
  mDisplays.clear();
  if (!mScene) return Warn("%s has no track panel's scene", PathName(this));
  mScene->ResetPlayers();
  for (size_t i = 0; i < mTracks.size(); ++i) BindTrack(*mTracks[i], static_cast<int>(i));
  if (TheGame && TheGame->NumBands() > 1) {
    FindVersusDisplays();
  } else {
    FindBandDisplays();
  }
}

void TrackPanel::BindTrack(Track& track, int index) {
  const Symbol type = track.GetTrackConfig().Type();
  const bool byInstrument = TheGameMode->Rules().isDuviArrangement;
  if (byInstrument) mScene->SetProperty(type, 1);
  auto* scene =
      mScene->Parts().Find<RndDir>(byInstrument ? type.Str() : MakeString("track_%d", index));
  if (!scene) return;
  scene->SetProperty("instrument", type);
  track.SetDir(scene);
}

void TrackPanel::Unload() {
  mDisplays.clear();
  for (const auto& track : mTracks) track->Unload();
  if (mScene) mScene->SetProperty("gem_tracks", 0);
  CleanUpTracks();
  mScene = nullptr;
  mHasReset = false;
  UIPanel::Unload();
}

/// A user who has left since the load still points at a track, so all are asked.
void TrackPanel::CleanUpTracks() {
  if (mTracks.empty()) return;
  for (DuviUser* user : TheDuviUserMgr->GetDuviUsers()) {
    if (!user->GetTrack()) continue;
    user->SetTrack(nullptr);
    if (Player* player = user->GetPlayer()) player->UnHookTrack();
  }
  mTracks.clear();
}

// A song

void TrackPanel::Reset() {
  if (!mScene) return;
  if (!TheGameMode->Rules().isPractice) {
    for (const auto& track : mTracks) track->Jump(SongClockMs());
  }
  HandleType(Message("on_reset"));
  // Whoever has left before an attempt needs no lane in it.
  for (const auto& track : mTracks) {
    if (TheGameMode->Rules().isDuviArrangement && track->PlayerDisconnected())
      mScene->SetProperty(track->GetTrackConfig().Type(), 0);
  }
  mScene->ConfigureTracks();
  if (MetaPerformer::Current()->GetNoOverdrive()) OnEveryTrack<&Track::SetNoOverdrive>();
  if (TourBand() && TourBand()->IsInBattle()) TheGame->SetDaziReset(true);
  mScene->Reset();
  for (BandDisplay& display : mDisplays) display.score = display.stars = std::nullopt;
  SetUpBattle();
  mFrame = 0;
  mHasReset = true;
}

void TrackPanel::Poll() {
  if (!mScene || !TheGame || TheGame->IsWaiting()) return;
  if (!TheSongDB || TheSongDB->GetNumTrackData() == 0) return;
  const float ms = SongClockMs();
  if (mCameraTweaker) mCameraTweaker->Poll(*mScene, TheTaskMgr->DeltaUISeconds());
  for (const auto& track : mTracks) track->Poll(ms);
  PollMeters(ms);
  UIPanel::Poll();
  ++mFrame;
}

void TrackPanel::Draw() {
  if (mHasReset) UIPanel::Draw();
}

// Tracks

Track* TrackPanel::GetTrack() const { return mTracks.empty() ? nullptr : mTracks.front().get(); }

Track* TrackPanel::GetTrack(int player) const {
  const auto found = std::ranges::find(mTracks, player, &Track::GetPlayerNum);
  return found == mTracks.end() ? nullptr : found->get();
}

Track* TrackPanel::GetTrack(const DataNode& key) const {
  if (key.Type() == kDataInt) return GetTrack(key.Int());
  for (const auto& track : mTracks) {
    if (key.Type() == kDataSymbol && track->GetTrackConfig().Type() == key.Sym()) {
      return track.get();
    }
  }
  return nullptr;
}

int TrackPanel::GetTrackNum(int player) const {
  const auto found = std::ranges::find(mTracks, player, &Track::GetPlayerNum);
  return found == mTracks.end() ? 0 : static_cast<int>(found - mTracks.begin());
}

/// {panel foreach_track $track {command} ...}
void TrackPanel::OnForEachTrack(DataArray* msg) {
  DataNode& variable = msg->Var(Message::kFirstArg);
  const DataVarScope scope(variable);
  for (size_t i = 0; i < mTracks.size(); ++i) {
    variable = mTracks[i].get();
    for (const DataNode& command : msg->Nodes(Message::kFirstArg + 1)) command.Evaluate();
  }
}

void TrackPanel::SetSmasherGlowing(int lane, bool glowing) {
  for (const auto& track : mTracks) track->SetSmasherGlowing(lane, glowing);
}

void TrackPanel::PopSmasher(int lane) {
  for (const auto& track : mTracks) track->PopSmasher(lane);
}

void TrackPanel::ToggleCamTweaking() {
  if (!mCameraTweaker) {
    mCameraTweaker.emplace();
    return;
  }
  mCameraTweaker.reset();
  if (mScene) CameraTweaker::Restore(*mScene);
}

// What the scene asks

std::vector<TrackInstrument> TrackPanel::GetTrackOrder(bool leaveOutVocals) const {
  std::vector<TrackInstrument> order = TheGameConfig->GetInstrumentTrackOrder(leaveOutVocals);
  for (const auto& track : mTracks) {
    if (track->PlayerDisconnected())
      std::erase(order, GetTrackInstrument(track->GetTrackConfig().Type()));
  }
  return order;
}

int TrackPanel::GetNumPlayers() const { return TheDuviUserMgr->GetNumParticipants(); }

bool TrackPanel::InGame() const { return TheGame != nullptr; }

bool TrackPanel::IsGameOver() const { return TheGamePanel && TheGamePanel->IsGameOver(); }

bool TrackPanel::GetNoCrowdMeter() const { return MetaPerformer::Current()->GetNoCrowdMeter(); }

int TrackPanel::GetGameExcitement() const {
  return TheGame ? TheGame->GetCrowdExcitement() : kExcitementNorm;
}

void TrackPanel::PushCrowdReaction(bool cheer) {
  MasterAudio* audio = TheGame ? TheGame->GetAudio() : nullptr;
  if (audio && TheGameMode->Rules().crowdReacts) audio->SetCrowdFader(cheer ? 0 : kSilentDb);
}

bool TrackPanel::ShowApplauseMeter() const {
  const MetaPerformer* set = MetaPerformer::Current();
  return !set->GetDaziBattleIsBrandNew() && set->GetDaziTargetEndAccumScore() != 0;
}

void TrackPanel::SetWinningGlow(int winner, RndDir* first, RndDir* second) const {
  Send(first, Message("set_glowing", winner == kFirstSideWins));
  Send(second, Message("set_glowing", winner == kSecondSideWins));
}

int TrackPanel::MaxDeltaPoints() const { return TheGame ? TheGame->GetMaxDelta() : 0; }

int TrackPanel::GetTieWindow() const { return TheGame ? TheGame->GetTieWindow() : 0; }
