#include "game/play/session/Game.h"

#include "engine/beatmatch/conductor/BeatMaster.h"
#include "engine/beatmatch/conductor/MasterAudio.h"
#include "engine/beatmatch/conductor/MidiParserMgr.h"
#include "engine/math/SongTime.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/input/Joypad.h"
#include "engine/synth/Synth.h"
#include "engine/synth/mic/Mic.h"
#include "engine/synth/stream/Stream.h"
#include "engine/system/Debug.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataContext.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/setup/Controllers.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/songs/SongMgr.h"
#include "game/net/session/NetSession.h"
#include "game/play/ensemble/Duvi.h"
#include "game/play/player/Player.h"
#include "game/play/session/GamePanel.h"
#include "game/play/song/SongDB.h"

Game* TheGame = nullptr;

namespace {

template <class Items>
auto* ElementOrNull(const Items& items, int index) {
  return index >= 0 && index < std::ssize(items) ? std::to_address(items[index]) : nullptr;
}

SongDataValidate ValidationFor(Symbol song) {
  if (TheSongMgr->IsExported(song)) return kSongDataValidateByName;
  return TheSongMgr->IsOnDisc(song) ? kSongDataValidateByPath : kSongDataNoValidation;
}

}  // namespace

Game::Game()
    : mSongDB(std::make_unique<SongDB>()),
      mConductor(
          std::make_unique<BeatMaster>(mSongDB->GetData(), TheDuviUserMgr->GetNumParticipants())) {
  TheGame = this;
  TheSongInPlay = this;
  SetName("beatmatch", ObjectDir::sMainDir);
  SetUpAudio();
  TheGameConfig->AssignTracks();
  CreateBands();
  PopulatePlayerLists();
  ReadContestRules();
  for (Player* player : mActivePlayers) {
    if (!TheNetSession->HasPlayer(player->UserNum())) player->EnterDisconnectedState();
    mHasVocalPlayer |= player->GetTrackType() == kTrackVocals;
  }
  if (!TheGameMode->Rules().isDuviArrangement && !mActivePlayers.empty()) {
    mConductor->SetActivePlayerTrack(mActivePlayers.front()->GetTrackNum());
  }
  LoadSong();
}

Game::~Game() {
  PersistentGameData* carried = MetaPerformer::Current()->GetPersistentGameData();
  const bool completed = TheGamePanel->IsGameOver() && TheGamePanel->GetResult() != kGameLost;
  if (carried && completed) SavePersistentGameData(*carried);
  TheGameConfig->ChangeRandomSeed();
  mPaused = true;
  UpdateScreenDimming();
  TheSynth->StopPausedSfx();
  TheSynth->StopAllMics();
  TheGame = nullptr;
  TheSongInPlay = nullptr;
}

void Game::SetUpAudio() {
  GetAudio()->SetLevels(nullptr);
  SetBackgroundVolume(TheProfileMgr->GetBackgroundVolumeDb());
  SetForegroundVolume(TheProfileMgr->GetForegroundVolumeDb());
  SetStereo(!TheProfileMgr->GetMono());
  for (int i = 0; i < TheSynth->GetNumMics(); ++i) {
    Mic* mic = TheSynth->GetMic(i);
    if (!mic) continue;
    mic->Stop();
    mic->Start();
  }
}

void Game::CreateBands() {
  const bool headToHead = !TheGameMode->Rules().isDuviArrangement;
  if (headToHead) {
    for (const DuviUser* user : TheDuviUserMgr->GetParticipatingDuviUsers()) {
      mBands.push_back(std::make_unique<Duvi>(true, user->UserNum(), mConductor.get()));
    }
  } else {
    mBands.push_back(std::make_unique<Duvi>(false, 0, mConductor.get()));
  }
  GetAudio()->SetHeadToHead(headToHead);
}

void Game::PopulatePlayerLists() {
  for (const DuviUser* user : TheDuviUserMgr->GetParticipatingDuviUsers()) {
    Player* player = user->GetPlayer();
    mAllPlayers[user->UserNum()] = player;
    mActivePlayers.push_back(player);
    if (!player->IsNet()) mLocalPlayers.push_back(player);
  }
}

void Game::ReadContestRules() {
  const bool inBand = TheGameMode->Rules().isDuviArrangement;
  const DataArray* rules = SystemConfig("scoring", inBand ? "battle_of_the_bands" : "tug_of_war");
  const int row = inBand ? NumActivePlayers() : 1;
  mTugOfWar.SetMaxDelta(
      rules->FindArray("max_delta")->Array(row)->Int(TheGameConfig->GetMaxDifficulty()));
  // Elsewhere only equal scores tie, also on the meters, which ask before the first note.
  if (!TheGameMode->Rules().maxDelta) return;
  mTieWindow =
      rules->FindArray("tie_window")->Array(row)->Int(TheGameConfig->GetAverageDifficulty());
}

void Game::LoadSong() {
  const Symbol song = MetaPerformer::Current()->Song();
  PlayerTrackConfigList* tracks = &TheGameConfig->GetConfigList();
  mSongDB->PreLoad(tracks);
  GetAudio()->AddFaders(!TheGameMode->Rules().isJukebox);
  mConductor->Load(TheSongMgr->SongAudioData(song), kNumDifficulties, tracks, false,
                   ValidationFor(song));
}

bool Game::IsLoaded() {
  if (mLoadState == kLoadingChart) {
    if (!mConductor->IsLoaded()) return mConductor->LoadFailed();
    mSongDB->PostLoad(mConductor->GetMidiParserMgr()->GetEventsList());
    PostLoad();
    controllers::AssignUSBMics();
    mLoadState = kLoadingAudio;
  }
  if (mLoadState == kLoadingAudio) {
    if (GetAudio()->Fail()) return true;
    if (!GetAudio()->IsReady()) {
      TheSynth->Poll();
      return false;
    }
    mLoadState = kLoaded;
    TheProfileMgr->PushAllOptions();
  }
  return true;
}

bool Game::IsReady() {
  return IsLoaded() && (Fail() || std::ranges::all_of(mActivePlayers, &Player::IsReady));
}

bool Game::Fail() const {
  if (mConductor->LoadFailed()) return true;
  const bool hasNoEnd = mLoadState != kLoadingChart && mSongDB->GetSongDurationMs() <= 0;
  return hasNoEnd || (mConductor->IsLoaded() && GetAudio()->Fail());
}

void Game::PostLoad() {
  for (Player* player : mActivePlayers) {
    player->SetTrack(TheGameConfig->GetTrackNum(player->UserNum()));
    player->PostLoad();
    if (player->NeedsToCorrectBasePoints()) {
      mSongDB->CorrectBasePoints(player->UserNum(), player->GetBaseMaxPoints(),
                                 player->GetBaseMaxStreakPoints(), player->GetBaseBonusPoints());
    }
  }
  SetUpCodaEnd();
  SetUpGhostScores();
  if (DataVariable("print_base_points").Bool()) PrintBasePoints();
}

void Game::SetUpCodaEnd() {
  int endTick = -1;
  for (const Player* player : mActivePlayers) {
    Extent freestyle;
    if (player->GetCodaFreestyleExtents(freestyle)) endTick = std::max(endTick, freestyle.end);
  }
  const float endMs = endTick >= 0 ? TickToMs(endTick) : mSongDB->GetSongDurationMs();
  for (Player* player : mActivePlayers) {
    if (player->NeedsToSetCodaEnd()) player->SetCodaEndMs(endMs);
  }
}

void Game::SetUpGhostScores() {
  const MetaPerformer* performer = MetaPerformer::Current();
  const float target = std::trunc(performer->GetDaziTargetEndAccumScore() -
                                  performer->GetDaziTargetStartAccumScore());
  int total = 0;
  for (const Player* player : mActivePlayers) total += player->GetBaseMaxPoints();
  if (total == 0) return;
  for (Player* player : mActivePlayers) {
    const float share = static_cast<float>(player->GetBaseMaxPoints()) / static_cast<float>(total);
    player->SetTargetGhostScore(share * target);
  }
}

void Game::PrintBasePoints() const {
  Log("%s: (base_points %d)\n", MetaPerformer::Current()->Song(), mSongDB->TotalBasePoints());
}

MasterAudio* Game::GetAudio() const { return mConductor->GetAudio(); }

void Game::SetMusicVolume(float db) { GetAudio()->SetMasterVolume(db); }

void Game::SetBackgroundVolume(float db) { GetAudio()->SetBackgroundVolume(db); }

void Game::SetForegroundVolume(float db) { GetAudio()->SetForegroundVolume(db); }

void Game::SetVocalCueVolume(float db) { GetAudio()->SetVocalCueFader(db); }

void Game::ApplyOptions() {
  SetBackgroundVolume(TheProfileMgr->GetBackgroundVolumeDb());
  SetForegroundVolume(TheProfileMgr->GetForegroundVolumeDb());
  GetAudio()->SetBaseCrowdFader(TheProfileMgr->GetCrowdVolumeDb());
  SetVocalCueVolume(TheProfileMgr->GetVocalCueVolumeDb());
  for (Player* player : mActivePlayers) {
    player->SetSyncOffset(GetSyncOffset(JoypadGetUsersPadNum(player->UserNum())));
  }
}

void Game::SetStereo(bool stereo) { GetAudio()->SetStereo(stereo); }

void Game::AddMusicFader(Fader* fader) {
  if (Stream* stream = GetAudio()->GetStream()) stream->Faders().Add(fader);
}

Duvi* Game::GetDuvi(int index) const { return ElementOrNull(mBands, index); }

int Game::DuviOfPlayer(int userNum) const {
  const Player* player = GetPlayer(userNum);
  for (int band = 0; player && band < NumBands(); ++band) {
    if (GetDuvi(band) == player->GetDuvi()) return band;
  }
  return 0;
}

Player* Game::GetPlayer(int userNum) const { return ElementOrNull(mAllPlayers, userNum); }

// A player is its user's from the first, before the lists know it.
Vtn::Object* Game::PlayerObject(const DuviUser& user) const { return user.GetPlayer(); }

Player* Game::GetActivePlayer(int index) const { return ElementOrNull(mActivePlayers, index); }

Player* Game::GetLocalPlayer(int index) const { return ElementOrNull(mLocalPlayers, index); }

int Game::GetActivePlayerID(int userNum) const {
  const auto player = std::ranges::find(mActivePlayers, userNum, &Player::UserNum);
  return player == mActivePlayers.end() ? -1 : static_cast<int>(player - mActivePlayers.begin());
}

Player* Game::GetPlayerFromTrack(int track) const {
  const auto player = std::ranges::find(mActivePlayers, track, &Player::GetTrackNum);
  return player == mActivePlayers.end() ? nullptr : *player;
}

Performer* Game::GetMainPerformer() const { return mBands.front()->MainPerformer(); }

// In a duel, whoever pleases the crowd more sets its mood.
ExcitementLevel Game::GetCrowdExcitement() const {
  const auto excitement = [](const auto& band) {
    return band->MainPerformer()->Crowd().GetExcitement();
  };
  return excitement(*std::ranges::max_element(mBands, {}, excitement));
}
