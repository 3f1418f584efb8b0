#include "game/play/scoring/Performer.h"

#include "engine/beatmatch/conductor/MasterAudio.h"
#include "engine/math/SongTime.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/TaskMgr.h"
#include "game/band/setup/GameMode.h"
#include "game/net/session/NetSession.h"
#include "game/play/ensemble/Duvi.h"
#include "game/play/player/Player.h"
#include "game/play/session/Game.h"
#include "game/play/session/GamePanel.h"
#include "game/play/session/PlayMessages.h"
#include "game/play/song/SongDB.h"

Performer::Performer(const DuviUser* user, Duvi* band)
    : mCrowd(user, user ? user->GetDifficulty() : TheGameConfig->GetAverageDifficulty()),
      mDuvi(band) {}

void Performer::Poll(float ms, const SongPos& pos) {
  mCrowd.Poll(GetFractionComplete());
  if (!TheGameMode->Rules().isPractice) PollSongEnd(ms);
  mPollMs = ms;
  if (!mLost) mProgressMs = ms;
  mSongPos = pos;
}

void Performer::Restart() {
  mPollMs = mProgressMs = 0;
  mScore = 0;
  mStats = {};
  mGameOver = mLost = mReachedEnd = mFinishedSong = false;
  mCrowd.Reset();
}

int Performer::GetMultiplier(bool) const { return mDuvi->EnergyMultiplier(); }

void Performer::AddPoints(float points, bool useMultiplier, bool withIndividual, bool) {
  const int multiplier = useMultiplier ? GetMultiplier(withIndividual) : 1;
  mScore += std::max(points, 0.0f) * static_cast<float>(multiplier);
}

float Performer::GetNumStarsFloat(bool useDifficulty) const {
  return TheScoring->GetNumStarsFloat(GetScore(), GetStarBasis(), useDifficulty);
}

int Performer::GetScoreForStars(int stars) const {
  return TheScoring->GetScoreForStars(stars, GetStarBasis());
}

void Performer::Hit() {
  if (!IsNet()) mStats.Hit();
}

void Performer::BuildStreak() {
  if (IsNet()) return;
  mStats.Streak();
  SendStreak();
}

void Performer::EndStreak() {
  if (IsNet()) return;
  mStats.EndStreak();
  SendStreak();
}

void Performer::SendStreak() {
  if (mSendsUpdates) HandleType(Message("send_streak"));
}

float Performer::GetPartialStreakFraction() const {
  return TheScoring->GetPartialStreakFraction(GetCurrentStreak(), GetStreakType());
}

int Performer::GetNotesPerStreak() const {
  return TheScoring->GetNotesPerMultiplier(GetStreakType());
}

void Performer::FinalizeStats() {
  mStats.mNotesHitFraction = GetNotesHitFraction();
  mStats.mFinalized = true;
}

bool Performer::IsInCrowdWarning() const {
  return mCrowd.IsInWarning() && !TheGameConfig->IsMultiplayerVs();
}

float Performer::GetCrowdBoost() const { return static_cast<float>(mDuvi->EnergyCrowdBoost()); }

float Performer::GetFractionComplete() const {
  const float duration = TheSongDB->GetSongDurationMs();
  return duration > 0 ? std::min(mProgressMs / duration, 1.0f) : 1;
}

int Performer::GetPercentComplete() const {
  if (mReachedEnd && !mLost) return 100;
  return std::min(static_cast<int>(100 * GetFractionComplete()), 99);
}

void Performer::PollSongEnd(float ms) {
  const bool audioRanOut = !TheGameMode->Rules().isDrumTrainer && HasAudioRunOut(ms);
  if (!mFinishedSong && !mLost && (ms > TheSongDB->GetSongDurationMs() || audioRanOut)) {
    mStallStart = 0;
    mReachedEnd = true;
    WinGame(0);
  }
  CheckGameWon();
}

bool Performer::HasAudioRunOut(float ms) {
  const float now = TheTaskMgr->UISeconds();
  if (ms == mLastPollMs && mStallStart == 0) mStallStart = now;
  mLastPollMs = ms;
  const float msLeft = TheSongDB->GetSongDurationMs() - ms;
  return msLeft <= (now - mStallStart) * kMsPerSecond && TheGame->GetAudio()->IsFinished();
}

void Performer::WinGame(int stars) {
  if (stars > 0) {
    mDuvi->ForceStars(stars);
    TrulyWinGame();
  }
  if (IsNet()) return;
  mFinishedSong = true;
  HandleType(Message("send_finished_song"));
}

void Performer::CheckGameWon() {
  if (!mFinishedSong) return;
  const auto isDone = [](const Player* player) {
    return player->HasFinishedSong() || player->HasLeft();
  };
  if (TheGameMode->Rules().isJukebox || std::ranges::all_of(TheGame->GetActivePlayers(), isDone)) {
    TrulyWinGame();
  }
}

void Performer::TrulyWinGame() {
  if (mGameOver || !TheGameConfig->CanEndGame()) return;
  TheGamePanel->SetGameOver(true);
  mGameOver = true;
}

bool Performer::LoseGame() {
  const ModeRules& rules = TheGameMode->Rules();
  const bool playsAlone = TheGame->NumLocalPlayers() == 1 && TheGameConfig->IsLocalNetwork();
  const bool mayLose = playsAlone ? !rules.isDrumTrainer
                                  : !mGameOver && TheGameConfig->CanEndGame() && rules.canLose;
  if (!mayLose) return false;
  mCrowd.SetActive(false);
  TheGamePanel->SetGameOver(false);
  SetLost();
  return true;
}

void Performer::UpdateScore(int score) {
  if (IsNet() && !mStats.mFinalized) mScore = score;
}

void Performer::SetRemoteHits(int hits, float fraction) {
  if (!IsNet() || mStats.mFinalized) return;
  mStats.mHitCount = std::max(hits, 0);
  mStats.mNotesHitFraction = std::clamp(fraction, 0.0f, 1.0f);
}

void Performer::SetRemoteStreak(int streak) {
  if (IsNet()) SetStreak(std::max(streak, 0));
}

void Performer::RemoteUpdateCrowd(float raw) {
  if (IsNet()) mCrowd.SetRawValue(raw);
}

void Performer::SetStats(const Stats& stats, int score) {
  if (!IsNet()) return;
  mStats.mHitCount = stats.mHitCount;
  mStats.mLongestStreak = stats.mLongestStreak;
  mStats.mNotesHitFraction = stats.mNotesHitFraction;
  mStats.mSavedCount = stats.mSavedCount;
  mStats.mFillHitCount = stats.mFillHitCount;
  mStats.mDeployCount = stats.mDeployCount;
  mStats.mFailedDeploy |= stats.mFailedDeploy;
  mStats.mStrummedDown |= stats.mStrummedDown;
  mStats.mStrummedUp |= stats.mStrummedUp;
  mStats.UpdateBestSolo(stats.mBestSolo);
  mStats.mFinalized = true;
  mScore = score;
}

void Performer::SendRemoteStats(int playerNum) const {
  TheNetSession->SendMsgToAll(PlayerStatsMsg(playerNum, mStats, GetScore()), kPacketReliable);
}

DataNode Performer::Handle(DataArray* msg, bool warn) {
  static const MessageTable<Performer> kMessages{
      {"duvi", [](Performer& self) -> Vtn::Object* { return self.mDuvi; }},
      {"score", &Performer::GetScore},
      {"accumulated_score", &Performer::GetAccumulatedScore},
      {"total_stars", &Performer::GetTotalStars},
      {"num_stars", &Performer::GetNumStars},
      {"star_rating", &Performer::GetStarRating},
      {"percent_complete", &Performer::GetPercentComplete},
      {"progress_ms", &Performer::mProgressMs},
      {"win", &Performer::WinGame},
      {"lose", [](Performer& self) { self.LoseGame(); }},
      {"on_game_lost", &Performer::SetLost},

      {"notes_hit", &Performer::GetTotalHits},
      {"current_streak", &Performer::GetCurrentStreak},
      {"longest_streak", &Performer::GetLongestStreak},
      {"notes_per_streak", &Performer::GetNotesPerStreak},
      {"current_notes_hit_fraction", &Performer::GetNotesHitFraction},
      {"finalize_stats", &Performer::FinalizeStats},
      {"stats_finalized", [](Performer& self) { return self.mStats.mFinalized; }},
      {"notes_hit_fraction", [](Performer& self) { return self.mStats.mNotesHitFraction; }},
      {"failed_deploy", [](Performer& self) { return self.mStats.mFailedDeploy; }},
      {"saved_count", [](Performer& self) { return self.mStats.mSavedCount; }},
      {"deploy_count", [](Performer& self) { return self.mStats.mDeployCount; }},
      {"fill_hit_count", [](Performer& self) { return self.mStats.mFillHitCount; }},
      {"strummed_down", [](Performer& self) { return self.mStats.mStrummedDown; }},
      {"strummed_up", [](Performer& self) { return self.mStats.mStrummedUp; }},
      {"solo_percentage", [](Performer& self) { return self.mStats.mBestSolo; }},
      {"perfect_solo_with_solo_buttons",
       [](Performer& self) { return self.mStats.mPerfectSoloWithSoloButtons; }},

      {"crowd_rating", [](Performer& self) { return self.mCrowd.GetValue(); }},
      {"set_crowd_rating", [](Performer& self, float value) { self.mCrowd.SetValue(value); }},
      {"raw_crowd_rating", &Performer::GetRawCrowdRating},
      {"crowd_rating_active", [](Performer& self) { return self.mCrowd.IsActive(); }},
      {"set_crowd_rating_active", &Performer::SetCrowdMeterActive},
      {"was_never_bad",
       [](Performer& self) {
         return self.mCrowd.GetMinValue() > self.mCrowd.GetThreshold(kExcitementPoor);
       }},

      {"send_remote_stats", &Performer::SendRemoteStats},
      {"remote_update_score", &Performer::UpdateScore},
      {"remote_update_hits", &Performer::SetRemoteHits},
      {"remote_update_crowd", &Performer::RemoteUpdateCrowd},
      {"remote_streak", &Performer::SetRemoteStreak},
      {"remote_finished_song", [](Performer& self) { self.mFinishedSong = true; }},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}
