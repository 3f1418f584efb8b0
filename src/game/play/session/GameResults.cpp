// How a song came out, what it hands on to the next, and what scripts can ask of it.

#include "engine/beatmatch/matcher/TrackWatcherParent.h"
#include "engine/math/SongTime.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/TaskMgr.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/users/ScriptLoop.h"
#include "game/play/ensemble/Duvi.h"
#include "game/play/player/Player.h"
#include "game/play/session/Game.h"
#include "game/play/song/SongDB.h"

bool Game::IsTugOfWar() const { return TheGameMode->Rules().maxDelta && NumBands() == 2; }

void Game::AddBonusPoints(int userNum, float points, int row) {
  if (IsTugOfWar()) {
    mTugOfWar.SetBonus(DuviOfPlayer(userNum), row, static_cast<int>(points));
  } else {
    GetPlayer(userNum)->AddPoints(points, false, false, false);
  }
}

GameResult Game::GetResult(bool won) const {
  if (NumBands() == 2) {
    const int lead =
        mBands[0]->MainPerformer()->GetScore() - mBands[1]->MainPerformer()->GetScore();
    if (std::abs(lead) <= mTieWindow) return kGameTie;
    return lead > 0 ? kGameWonDuvi0 : kGameWonDuvi1;
  }
  if (!won) return kGameLost;
  return MetaPerformer::Current()->SongEndsWithEndgameSequence() ? kGameWonFinale : kGameWon;
}

GameResult Game::GetResultForPlayer(int userNum) const {
  const GameResult result = GetResult(true);
  if (result == kGameTie) return kGameTie;
  const bool inFirstBand = IsActivePlayer(userNum) && DuviOfPlayer(userNum) == 0;
  return result == (inFirstBand ? kGameWonDuvi0 : kGameWonDuvi1) ? kGameWon : kGameLost;
}

int Game::LeadingPlayer() const {
  const GameResult result = GetResult(true);
  if (result != kGameWonDuvi0 && result != kGameWonDuvi1) return -1;
  return GetDuvi(result - kGameWonDuvi0)->GetActivePlayer(0)->UserNum();
}

void Game::SavePersistentGameData(PersistentGameData& data) const {
  data.accumulatedScore = GetMainPerformer()->GetAccumulatedScore();
  data.totalStars = GetMainPerformer()->GetTotalStars();
  data.longestStreak = mBands.front()->GetLongestStreak();
  for (const Player* player : mActivePlayers) {
    player->SavePersistentData(data.players[player->UserNum()]);
  }
}

void Game::LoadPersistentGameData(const PersistentGameData& data) {
  Duvi& band = *mBands.front();
  band.SetAccumulatedScore(data.accumulatedScore);
  band.SetTotalStars(data.totalStars);
  band.SetLongestStreak(data.longestStreak);
  for (Player* player : mActivePlayers) player->LoadPersistentData(data.players[player->UserNum()]);
}

void Game::ClearState() {
  for (Player* player : mActivePlayers) player->ClearFailedAtStart();
}

Symbol Game::GetSectionAtMs(float ms) const {
  const int tick = MsToTickI(ms);
  Symbol name;
  for (const PracticeSection& section : mSongDB->GetPracticeSections()) {
    name = section.name;
    if (section.endTick > tick) break;
  }
  return name;
}

void Game::OnSetShuttle(bool active) {
  if (active) {
    mShuttle.positionMs = GetSongMs();
  } else {
    Jump(mShuttle.positionMs, true);
    WaitUntilReady();
  }
  mShuttle.active = active;
}

DataNode Game::Handle(DataArray* msg, bool warn) {
  static const MessageTable<Game> kMessages{
      {"start", &Game::Start},
      {"jump", [](Game& self, float ms) { self.Jump(ms, true); }},
      {"set_start_time", &Game::SetStartTime},
      {"set_paused", [](Game& self, bool paused) { self.SetPaused(paused, true); }},
      {"set_time_paused", &Game::SetTimePaused},
      {"time_paused", &Game::mTimePaused},
      {"never_allow_input", &Game::SetNeverAllowInput},
      {"set_shuttle", &Game::OnSetShuttle},
      {"shuttle_active", [](Game& self) { return self.mShuttle.active; }},
      {"is_waiting", &Game::IsWaiting},
      {"using_synced_wait", &Game::UseSyncedWait},
      {"reset_audio", &Game::ResetAudio},

      {"get_song_ms", &Game::GetSongMs},
      {"get_section_at_ms", &Game::GetSectionAtMs},
      {"set_realtime", &Game::SetRealtime},
      {"set_intro_real_time", &Game::SetIntroRealTime},
      {"music_speed", &Game::mMusicSpeed},
      {"set_music_speed", &Game::SetMusicSpeed},
      {"set_music_volume", &Game::SetMusicVolume},
      {"ms_per_beat",
       [](Game&) {
         return TheTempoMap->GetTempo(TruncateToInt(TheTaskMgr->GetSongPos().totalTick));
       }},

      {"player", &Game::GetPlayer},
      {"local_player", &Game::GetLocalPlayer},
      {"active_player", &Game::GetActivePlayer},
      {"num_active_players", &Game::NumActivePlayers},
      {"is_active_player", &Game::IsActivePlayer},
      {"foreach_active_player",
       [](Game& self, DataArray* loop) {
         RunScriptLoop(loop, self.mActivePlayers, std::identity());
       }},
      {"duvi_of_player", &Game::DuviOfPlayer},
      {"main_performer", &Game::GetMainPerformer},

      {"get_result", [](Game& self) { return self.GetResult(false); }},
      {"get_result_for_player", &Game::GetResultForPlayer},
      {"max_delta_points", &Game::GetMaxDelta},
      {"get_tie_window", &Game::mTieWindow},
      {"base_max_score",
       [](Game& self, int user) { return static_cast<int>(self.mSongDB->GetBaseMaxPoints(user)); }},
      {"print_base_points", &Game::PrintBasePoints},

      {"set_fake_hit_gems_in_fill",
       [](Game& self, bool fake) { self.mSongDB->SetFakeHitGemsInFill(fake); }},
      {"set_kick_autoplay", [](Game&, bool on) { gKickAutoplay = on; }},
      {"set_dazi_reset", [](Game& self, bool reset) { self.mDaziReset = reset; }},
      {"dazi_reset", &Game::mDaziReset},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}
