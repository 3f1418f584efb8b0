// The song clock, and starting, pausing, jumping and restarting.

#include "engine/beatmatch/conductor/BeatMaster.h"
#include "engine/beatmatch/conductor/MasterAudio.h"
#include "engine/beatmatch/conductor/MidiParserMgr.h"
#include "engine/beatmatch/matcher/Playback.h"
#include "engine/math/SongTime.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/rnd/wii/WiiRnd.h"
#include "engine/synth/Synth.h"
#include "engine/system/Timer.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/hud/SongClock.h"
#include "game/net/session/NetSession.h"
#include "game/play/ensemble/Duvi.h"
#include "game/play/player/Player.h"
#include "game/play/session/Game.h"
#include "game/play/session/GamePanel.h"
#include "game/play/song/SongDB.h"

namespace {

// A machine that falls further behind the others of its session is taken to where they are.
constexpr float kMaxLagMs = 1000;
constexpr float kRefillMs = 500;

}  // namespace

void Game::Poll() {
  KeepUp();
  if (!HandleWait()) return;
  // The clock that somebody runs on over a paused song is for the stage.
  if (mPaused && !TheGamePanel->DrivesClock()) return;
  const ModeRules& rules = TheGameMode->Rules();
  float ms = TheGamePanel->DrivesClock() ? AdvanceClock() : 0;
  if ((!mPaused && !mRealtime && IsReady()) || rules.isDrumTrainer) {
    ms = SongClockMs();
    mSongPos = mConductor->GetSongData()->CalcSongPos(ms);
    TheTaskMgr->SetSongPos(mSongPos);
  }
  if (ms < 0) return mConductor->GetMidiParserMgr()->Poll();

  mConductor->Poll(ms);
  for (const auto& band : mBands) band->Poll(ms, mSongPos);
  if (IsTugOfWar()) mTugOfWar.Settle({mBands[0]->MainPerformer(), mBands[1]->MainPerformer()});
}

// The song goes on elsewhere while this machine stands still. What it misses counts as missed.
void Game::KeepUp() {
  if (TheNetSession->IsLocal() || mWait != kWaitNone || mPaused || mRealtime) return;
  if (GetAudio()->IsFinished() || TheGamePanel->IsGameOver()) return;
  const float ms = GetSharedMs() + kRefillMs;
  if (ms - GetSongMs() < kMaxLagMs + kRefillMs || ms > mSongDB->GetSongDurationMs()) return;
  GetAudio()->Jump(ms);
  mJumpMs = ms;
  mWait = kWaitCatchUp;
}

float Game::GetSharedMs() const { return static_cast<float>(SystemMs() - mBeganMs); }

float Game::AdvanceClock() {
  const float songMs = mRealtime ? mRealtimeBaseMs + mRealtimeTimer.Ms() : GetSongMs();
  const float ms = TheGamePanel->DeJitter(songMs + GetPictureLeadMs());
  TheTaskMgr->SetSeconds(ms / kMsPerSecond, false);
  return ms;
}

float Game::GetSongMs() const { return mActivePlayers.front()->GetSongMs(); }

void Game::SetRealtime(bool realtime) {
  if (TheGameMode->Rules().isDrumTrainer) {
    realtime = true;
  } else {
    for (Player* player : mActivePlayers) player->SetRealtime(realtime);
  }
  mRealtime = realtime;
  if (realtime) SetTimeOffset();
  UpdateScreenDimming();
}

void Game::SetIntroRealTime(float seconds) {
  TheTaskMgr->SetSeconds(seconds, true);
  SetRealtime(true);
}

void Game::SetTimeOffset() {
  mRealtimeBaseMs = SongClockMs() - mRealtimeTimer.Ms() - GetPictureLeadMs();
}

void Game::UpdateScreenDimming() const {
  // A singer touches no button, and yet is not idle.
  if (TheWiiRnd) TheWiiRnd->SetScreenDimming(!mHasVocalPlayer || mPaused || mRealtime);
}

// A lag is a time in the room, in which a slowed song goes less far.

float Game::GetPictureLeadMs() const { return TheProfileMgr->GetSongToTaskMgrMs() * mMusicSpeed; }

float Game::GetSyncOffset(int padNum) const {
  return TheProfileMgr->GetSyncOffset(padNum) * mMusicSpeed;
}

void Game::SetMusicSpeed(float speed) {
  mMusicSpeed = speed;
  TheTaskMgr->SetAVOffset(GetPictureLeadMs() / kMsPerSecond);
  for (Player* player : mActivePlayers) player->SetMusicSpeed(speed);
}

void Game::SetPaused(bool paused, bool affectAudio) {
  if (!paused) ThePlatformMgr->VerifyDisc();
  for (Player* player : mActivePlayers) player->SetPaused(paused);
  if (!affectAudio) return;
  if (paused || (!TheGamePanel->IsGameOver() && GetAudio()->IsReady()))
    GetAudio()->SetPaused(paused);
  mPaused = paused;
  UpdateScreenDimming();
}

void Game::SetGamePaused(bool paused, bool affectAudio) {
  SetPaused(paused, affectAudio);
  TheSynth->PauseAllSfx(paused);
  if (paused) {
    // Leaves the clock with no step, which all that moves by it would go on taking.
    TheTaskMgr->SetSeconds(TheTaskMgr->VideoSeconds(), false);
  } else if (mRealtime) {
    SetTimeOffset();
  }
}

void Game::SetTimePaused(bool paused) {
  mTimePaused = paused;
  SetPaused(paused, true);
  if (!paused && mRealtime) SetTimeOffset();
}

void Game::Reset() {
  TheTaskMgr->SetAVOffset(GetPictureLeadMs() / kMsPerSecond);
  TheTaskMgr->SetSeconds(0, true);
  mRealtime = mTimePaused = false;
  mRealtimeBaseMs = 0;
  mRealtimeTimer.Restart();
  mSongPos = {};
  TheTaskMgr->SetSongPos(mSongPos);
  mTugOfWar.Reset();
  TheGamePanel->ResetJitter();
}

void Game::StartIntro() {
  for (Player* player : mActivePlayers) player->StartIntro();
}

void Game::Restart(bool resetConductor) {
  TheGamePanel->ResetJitter();
  TheSynth->StopPausedSfx();
  LetGo();
  if (resetConductor) {
    mConductor->Reset();
    GetAudio()->SetMuckWithPitch(true);
  }
  Await(kWaitRestart);
}

// A note that is released any later falls silent, and loses its tail, in the new attempt.
void Game::LetGo() const {
  for (Player* player : mActivePlayers) player->LetGo();
}

void Game::Jump(float ms, bool seekConductor) {
  LetGo();
  if (seekConductor) mConductor->Jump(ms);
  for (const auto& band : mBands) band->Restart();
  for (Player* player : mActivePlayers) player->Jump(ms, seekConductor);
  mJumpMs = ms;
  // A Start before the audio is ready takes the place of this wait.
  TheGamePanel->ResetJitter();
  Await(kWaitJump);
}

void Game::ResetAudio() {
  mWait = kWaitNone;
  mConductor->ResetAudio();
}

bool Game::UseSyncedWait() const { return TheGameMode->Rules().isDrumTrainer; }

bool Game::IsWaiting() const {
  MasterAudio* audio = GetAudio();
  if (UseSyncedWait() || audio->Fail()) return false;
  return mWait != kWaitNone || (!audio->IsReady() && !audio->IsFinished());
}

void Game::Await(Wait wait) {
  if (!UseSyncedWait()) {
    mWait = wait;
    return;
  }
  WaitUntilReady();
  FinishWait(wait);
}

void Game::WaitUntilReady() const {
  while (!GetAudio()->Fail() && !GetAudio()->IsReady()) TheSynth->Poll();
}

bool Game::HandleWait() {
  if (mWait == kWaitNone || GetAudio()->Fail()) return true;
  if (!GetAudio()->IsReady()) {
    TheSynth->Poll();
    return false;
  }
  if (mWait == kWaitCatchUp && GetSharedMs() < mJumpMs) return false;
  // Finishing one wait may begin another.
  FinishWait(std::exchange(mWait, kWaitNone));
  return mWait == kWaitNone;
}

void Game::FinishWait(Wait wait) {
  switch (wait) {
    case kWaitNone:
      return;
    case kWaitStart:
      return PostWaitStart();
    case kWaitJump:
      return PostWaitJump();
    case kWaitRestart:
      return PostWaitRestart();
    case kWaitCatchUp:
      TheGamePanel->ResetJitter();
      return GetAudio()->Play();
  }
}

void Game::PostWaitStart() {
  if (GetAudio()->Fail()) return;
  GetAudio()->Play();
  if (TheGameMode->Rules().hasTrack) {
    for (Player* player : mActivePlayers) player->Start();
  }
  mPaused = false;
  SetRealtime(false);
  mBeganMs = SystemMs() - TruncateToInt(GetSongMs());
}

void Game::PostWaitJump() {
  TheGamePanel->ResetJitter();
  if (mRealtime) {
    mRealtimeTimer.Restart();
    mRealtimeBaseMs = mJumpMs;
  }
  if (TheGameMode->Rules().isPractice) PostWaitStart();
}

void Game::PostWaitRestart() {
  // The count-in has stood still meanwhile. Machines that play together keep to their common time.
  if (mRealtime && TheNetSession->IsLocal()) SetTimeOffset();
  RecordSongStart();
  for (const auto& band : mBands) band->Restart();
  MetaPerformer* performer = MetaPerformer::Current();
  if (performer->IsFirstSong()) {
    for (const auto& band : mBands) band->SetAccumulatedScore(0);
  } else if (const PersistentGameData* carried = performer->GetPersistentGameData()) {
    LoadPersistentGameData(*carried);
  }
  SetMusicSpeed(1);

  // The jump rewinds the tracks too.
  if (TheGameMode->Rules().isPractice) Jump(mStartMs, true);
}

void Game::RecordSongStart() const {
  TheBeatMatchOutput->Print(MakeString("(SONG %s)\n", MetaPerformer::Current()->Song()));
  for (const Player* player : mActivePlayers) {
    const int difficulty = player->GetUser()->GetDifficulty();
    TheBeatMatchOutput->Print(MakeString("(%d DIFFICULTY %d)\n", player->UserNum(), difficulty));
  }
}
