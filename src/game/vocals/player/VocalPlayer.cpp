// The singer's life in a song, and the microphone.

#include "game/vocals/player/VocalPlayer.h"

#include <algorithm>

#include "engine/beatmatch/chart/VocalNoteList.h"
#include "engine/beatmatch/conductor/BeatMaster.h"
#include "engine/beatmatch/conductor/MasterAudio.h"
#include "engine/beatmatch/conductor/MidiParser.h"
#include "engine/math/SongTime.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/input/Joypad.h"
#include "engine/synth/Synth.h"
#include "engine/synth/mic/Mic.h"
#include "engine/synth/stream/Stream.h"
#include "engine/system/SystemConfig.h"
#include "game/band/profile/GameplayOptions.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/users/DuviUser.h"
#include "game/hud/lane/VocalTrackDir.h"
#include "game/net/session/NetSession.h"
#include "game/net/voice/TalkMic.h"
#include "game/play/ensemble/CommonPhraseCapturer.h"
#include "game/play/song/SongDB.h"
#include "game/vocals/analysis/MurvoMic.h"
#include "game/vocals/lane/VocalTrack.h"

namespace {

constexpr float kCentsPerSemitone = 100;
constexpr int kMaxMultiplier = 4;

}  // namespace

VocalPlayer::VocalPlayer(DuviUser* user, BeatMaster* conductor, Duvi* band, int trackNum)
    : Player(user, band, trackNum),
      mConductor(conductor),
      mNoteList(TheSongDB->GetVocalNoteList()),
      mSong(MetaPerformer::Current()->Song()),
      mRules(VocalRules::Read(user->GetDifficulty())),
      mTuningOffset(-TheSongMgr->TuningOffset(mSong) / kCentsPerSemitone),
      mSmoothUpdate(ModeHas("vocal_smooth_update")),
      mWeights(mRules.noteLengthFactor),
      mMatcher(mWeights, mRules.slopMs, mRules.pitchMargin),
      mScorer(user->GetDifficulty()),
      mTambourine(*this, mRules.tambourine) {
  SetTypeDef(SystemConfig("player", "handlers"));
  for (const char* name : {"tambourine", "play_tambourine"}) {
    if (auto* parser = ObjectDir::sMainDir->Find<MidiParser>(name)) parser->AddSink(this);
  }
  JoypadSubscribe(this, "button_down");
  JoypadSubscribe(this, "button_up");

  if (TheNetSession->HasLocalPlayer(UserNum())) {
    mMic = std::make_unique<MurvoMic>(PadNum());
    mMic->SetVolumeClamp(mRules.micVolumeClamp);
    mJukebox = TheGameMode->Rules().isJukebox;
    if (mJukebox) mMic->SetMute(true);
  }
  if (!SystemConfig("generate_wavdata")->Bool(1)) mWeights.LoadWeights(TheSongMgr->SongPath(mSong));
}

VocalPlayer::~VocalPlayer() {
  if (Mic* mic = GetMic()) {
    mMicFx.Poll(mic, false);
    mic->StopPlayback();
    mic->SetFxSend(nullptr);
  }
  JoypadUnsubscribe(this);
  if (mTrack) mTrack->ClearPlayer();
}

MasterAudio& VocalPlayer::Audio() const { return *mConductor->GetAudio(); }

int VocalPlayer::PadNum() const { return JoypadGetUsersPadNum(UserNum()); }

Mic* VocalPlayer::GetMic() const { return TheSynth->GetMic(PadNum()); }

VocalTrackDir* VocalPlayer::Lane() const { return mTrack ? mTrack->Lane() : nullptr; }

// Loading

void VocalPlayer::SetTrack(int trackNum) {
  Audio().ChangeTrack(UserNum(), GetTrackNum(), trackNum);
  Player::SetTrack(trackNum);
  if (IsRemote()) Audio().SetNonmutable(trackNum);
}

void VocalPlayer::ConfigureBehavior() {
  EditBehavior().streakType = GetUser()->GetTrackSym();
  EditBehavior().maxMultiplier = kMaxMultiplier;
}

void VocalPlayer::PostLoad() {
  mPhrase = FirstPhraseFrom(0);
  mTambourine.PostLoad();

  FxSend* send = mMicFx.GetFxSend();
  if (Mic* mic = GetMic()) mic->SetFxSend(send);
}

void VocalPlayer::HookupTrack() {
  UnHookTrack();
  mTrack = dynamic_cast<VocalTrack*>(GetTrack());
  if (mTrack) mTrack->Restart(this);
  SendCanChat();
}

void VocalPlayer::UnHookTrack() {
  if (mTrack) mTrack->ClearPlayer();
  mTrack = nullptr;
}

void VocalPlayer::UpdateVocalStyle() {
  if (mTrack) mTrack->SetVocalStyle(GetUser()->GetGameplayOptions()->GetVocalStyle());
}

// Transport

void VocalPlayer::StartIntro() {
  // The first words may be due as the count-in ends.
  if (!mTrack) HookupTrack();
  EnableController();
}

void VocalPlayer::Start() {
  HookupTrack();
  mButtonsEnabled = true;
  mAutoplay = GetUser()->IsAutoplay();
}

void VocalPlayer::Restart() {
  mMicFx.Restart(GetMic());
  UpdateSongPitchRange();
  Rewind(FirstPhraseFrom(0), 0);
  if (mMic) {
    mScorer.Initialize(TheSongMgr->GetPanPath(mSong));
    mMic->StartDetection();
  }
  Audio().SetVocalFailFader(0);
  SendCanChat();
  Player::Restart();
  if (mTrack) mTrack->Restart(this);
}

void VocalPlayer::Jump(float ms, bool) {
  Rewind(FirstPhraseFrom(ms), ms);
  mTambourine.BeginPhrase(mPhrase);
  if (mTrack) mTrack->RebuildHUD();
}

void VocalPlayer::Rewind(const VocalPhrase* phrase, float ms) {
  mFrame = {};
  mLastFrameMs = ms;
  mCompensatedMs = std::min(mCompensatedMs, ms);
  mCapNote = phrase ? std::max(phrase->firstNote, 0) : 0;
  mRatingSum = 0;
  mScoringStartMs = mEndgameReportMs = mNextSendMs = 0;
  mFreestyle = mHeard = mCodaClosed = false;
  mRemote.detune = mRemote.meter = 0;
  mCommonPhrase = kNoCommonPhrase;
  CancelScream();
  BeginPhrase(phrase);
  UpdateMinMaxPitch(phrase);
  mTambourine.Reset();
}

float VocalPlayer::GetSongMs() const { return Audio().GetTime(); }

void VocalPlayer::SetMusicSpeed(float speed) {
  if (Stream* stream = Audio().GetStream()) stream->SetSpeed(speed);
}

void VocalPlayer::SetPaused(bool paused) {
  mButtonsEnabled = !paused;
  if (mMic) mMic->SetMute(paused || InTambourinePhrase() || mJukebox);
  if (VocalTrackDir* lane = Lane()) lane->SetEnableVocalsOptions(!paused);
}

void VocalPlayer::OnGameOver() {
  mButtonsEnabled = false;
  mTambourine.Silence();
  if (!MetaPerformer::Current()->SongEndsWithEndgameSequence()) DisableController();
}

// Dropping out and coming back

void VocalPlayer::LocalSetEnabledState(EnabledState state, int tick, int userNum) {
  Player::LocalSetEnabledState(state, tick, userNum);
  const bool enabled = state == kPlayerEnabled;
  if (state == kPlayerBeingSaved) {
    ReturnAtNextPhrase();
  } else {
    PhraseCapturer().Enabled(this, GetTrackNum(), MsToTickI(GetSongMs()), enabled);
  }
  Audio().SetVocalFailFader(enabled ? 0 : kSilentDb);
  if (enabled) mTambourine.ShowSolo();
}

void VocalPlayer::ReturnAtNextPhrase() {
  if (const VocalPhrase* phrase = FirstPhraseFrom(GetEnableMs())) {
    SetEnableMs(phrase->ms);
    mScoringStartMs = phrase->ms;
  }
  if (mTrack) mTrack->RebuildHUD();
}

// Input

void VocalPlayer::SetAutoplay(bool autoplay) {
  mAutoplay = autoplay;
  if (!IsNet()) GetUser()->SetAutoplay(autoplay);
}

void VocalPlayer::EnableController() {
  if (Mic* mic = GetMic()) {
    mic->StartPlayback();
    mic->SetMute(mJukebox);
  }
}

void VocalPlayer::DisableController() {
  if (Mic* mic = GetMic()) mic->StopPlayback();
}

bool VocalPlayer::PressingToTalk() const {
  return !IsNet() && TalkMic::IsPressingToTalk(UserNum());
}

bool VocalPlayer::CanChat() const { return !TheNetSession->IsLocal() && PressingToTalk(); }

void VocalPlayer::SendCanChat() {
  mCanChat = CanChat();
  if (VocalTrackDir* lane = Lane()) lane->CanChat(mCanChat);
}
