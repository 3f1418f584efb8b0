// A frame of singing or shouting.

#include <algorithm>

#include "engine/beatmatch/chart/VocalNoteList.h"
#include "engine/math/SongTime.h"
#include "engine/obj/Message.h"
#include "engine/obj/TaskMgr.h"
#include "engine/synth/mic/Mic.h"
#include "engine/world/venue/WorldDir.h"
#include "game/band/setup/GameMode.h"
#include "game/hud/track/DuviTrack.h"
#include "game/play/ensemble/Duvi.h"
#include "game/play/session/Game.h"
#include "game/vocals/analysis/MurvoMic.h"
#include "game/vocals/player/VocalPlayer.h"

namespace {

constexpr float kFrameMs = kMsPerSecond / 60;
constexpr float kMsPerMinute = 60 * kMsPerSecond;
/// Any pitch puts the arrow on the lane.
constexpr float kTutorialPitch = 0.5f;
/// A shorter gap between spoken notes leaves the lane as it is for them.
constexpr float kSpokenGapMs = 500;

constexpr float kFaintestEnergy = 0.01f;
constexpr float kEndgamePeriodMs = 250;
constexpr int kNumEndgameLevels = 4;

bool IsSpoken(const VocalNote* note) { return note && note->unpitched; }

}  // namespace

void VocalPlayer::Poll(float ms, const SongPos& pos) {
  if (HasLost()) return;
  if (mTrack) {
    const float scoredMs = GetCompensatedTime(ms);
    if (mMic) UpdateMic(scoredMs);
    PollFrame(scoredMs);
    if (mFreestyle) {
      mMicFx.SetMicFxTempo(kMsPerMinute / TheTempoMap->GetTempo(TruncateToInt(pos.totalTick)));
    }
    if (HasReachedEnd()) PollEndgameEnergy(ms);
  }
  Player::Poll(ms, pos);
}

/// Never runs backwards.
float VocalPlayer::GetCompensatedTime(float ms) {
  mCompensatedMs = std::max(mCompensatedMs, ms + TheGame->GetSyncOffset(PadNum()));
  return mCompensatedMs;
}

void VocalPlayer::UpdateMic(float ms) {
  mMic->Update();
  const bool spokenNext = IsSpoken(mNoteList->NoteAt(ms + kFrameMs));
  mMic->setProcessMode(spokenNext ? MurvoMic::kSpeechMode : MurvoMic::kPitchMode);
  mMic->SetMute(InTambourinePhrase() || mJukebox);
}

void VocalPlayer::PollFrame(float ms) {
  Voice voice = mMic ? HearMic(ms) : Voice{};
  if (IsNet() || mAutoplay) voice = ImagineVoice(ms, voice.pitch);
  if (GetEnabledState() != kPlayerEnabled) voice = {.voicing = 0};

  if (CanChat() != mCanChat) SendCanChat();
  UpdateFreestyle(ms);
  mMicFx.Poll(TheGameMode->Rules().isTutorial ? nullptr : GetMic(), IsDeployingDuviEnergy());
  if (InCoda() && ms > mCodaEndMs) mCodaClosed = true;

  mFrame = {.seconds = TheTaskMgr->VideoSeconds(),
            .pitch = voice.pitch,
            .energy = voice.energy,
            .voicing = voice.voicing,
            .referenceVoiced = mPhrase && mFrame.referenceVoiced,
            .style = mFreestyle             ? kDisplayFreestyle
                     : InTambourinePhrase() ? kDisplayTambourine
                                            : kDisplayPitched};
  if (!mPhrase && !IsNet()) return DetectScream(ms);

  ScoreSinging(ms, voice);
  const bool heard = mFrame.pitch != 0 || mFrame.score != 0;
  if (std::exchange(mHeard, heard) != heard) Export(Message("voice", heard), false);
  const bool mayShout = mFreestyle && (CanDeployStarPower() || InCoda()) && !IsNet() && !mAutoplay;
  mayShout ? DetectScream(ms) : CancelScream();
  SendVocalState(ms);
  mTambourine.Poll(ms);
  if (mPhrase && ms > mPhrase->EndMs()) HandlePhraseEnd();
  mLastFrameMs = ms;
}

VocalPlayer::Voice VocalPlayer::HearMic(float ms) {
  Voice voice{.energy = mMic->Loudness(), .voicing = 0};
  if (mMic->Pitch() > 0) voice.pitch = mMic->Pitch() + mTuningOffset;
  if (IsSpoken(mNoteList->NoteAt(ms))) {
    voice.voicing = mScorer.ScoreFrame(ms, mMic->Speech());
    mFrame.referenceVoiced = mScorer.IsLastRefVoiced();
  }
  return voice;
}

VocalPlayer::Voice VocalPlayer::ImagineVoice(float ms, float heardPitch) const {
  if (!mAutoplay && !mRemote.singing) return {.voicing = 0};
  if (const float charted = mNoteList->PitchAt(ms); charted != 0) {
    return {charted + mRemote.detune, 1};
  }
  if (mTutorialArrow) return {kTutorialPitch, 1};
  return {heardPitch, mRemote.singing ? 1.0f : 0.0f};
}

void VocalPlayer::UpdateFreestyle(float ms) {
  const bool inWindow = !mPhrase || (ms >= mPhrase->ms + mPhrase->freestylePadMs &&
                                     ms < mPhrase->ms + mPhrase->freestyleMs);
  mFreestyle = inWindow && (CanDeployStarPower() || InCoda() || IsDeployingDuviEnergy());
}

// Singing

void VocalPlayer::ScoreSinging(float ms, const Voice& voice) {
  const NoteMatcher::Notes inPlay = mMatcher.GetNoteRange(mNoteList->GetNotes(), ms);
  mFrame.pitch = mMatcher.CorrectOctave(ms, inPlay, voice.pitch);
  mMeter.SetEnergyMultiplier(GetDuvi()->EnergyMultiplier());
  GrowCap(inPlay);

  NoteMatcher::Hit hit;
  if (!mPhrase || Plays(*mPhrase)) {
    hit = mMatcher.GetBestHit({mLastFrameMs, ms, mFrame.pitch, voice.voicing}, inPlay);
  }
  mFrame.score = hit.score;
  mFrame.targetPitch = hit.targetPitch;
  if (hit.score != 0) AddScore(ms, *hit.note, hit.score);
  if ((hit.score != 0 && hit.note->unpitched) || BetweenSpokenNotes(ms)) {
    mFrame.style = kDisplayUnpitched;
  }

  mMeter.ForgiveFrames(mVibrato.Analyze(hit.targetPitch != 0 ? mFrame.pitch : 0));
  mMeter.PayVibrato();
  UpdateSmoothScore();
}

void VocalPlayer::GrowCap(NoteMatcher::Notes inPlay) {
  if (!mPhrase || inPlay.empty()) return;
  const std::vector<VocalNote>& notes = mNoteList->GetNotes();
  const int lastInPlay = static_cast<int>(&inPlay.back() - notes.data());
  for (; mCapNote <= lastInPlay && mCapNote < mPhrase->endNote; ++mCapNote) {
    mMeter.RaiseCap(mRules.capGrowth * mWeights.GetNoteWeight(notes[mCapNote]));
  }
}

void VocalPlayer::AddScore(float ms, const VocalNote& note, float score) {
  float multiplier = note.unpitched ? mRules.unpitchedMultiplier : mRules.pitchedMultiplier;
  if (note.unpitched && note.caretMarked) multiplier *= mRules.easyUnpitchedMultiplier;
  if (note.durationMs < mRules.shortNoteMs) multiplier *= mRules.shortNoteMultiplier;
  const float weight = mWeights.GetNoteSliceWeight(mLastFrameMs, ms, note);
  const float points = multiplier * score * weight;

  // Silence where the song's own singer is silent lowers what the phrase asks for.
  const bool rightlySilent = note.unpitched && mMic && mScorer.IsLastCorrectUnvoiced() &&
                             mMeter.Maximum() > ms - mLastFrameMs;
  const float excused =
      rightlySilent ? mWeights.IntegrateWeights(mLastFrameMs, ms) - score * weight : 0;
  if (excused > 0) mMeter.LowerMaximum(excused);
  mMeter.AddFrame(points, excused > 0 ? points : multiplier * weight);
}

void VocalPlayer::UpdateSmoothScore() {
  const int points = mSmoothUpdate ? mMeter.TakePayment(mRules.phraseValue) : 0;
  if (points > 0) AddPoints(static_cast<float>(points), true, true, true);
}

bool VocalPlayer::BetweenSpokenNotes(float ms) const {
  const std::vector<VocalNote>& notes = mNoteList->GetNotes();
  const int next = mNoteList->NextNoteIndex(ms);
  return next > 0 && notes[next - 1].unpitched && notes[next].unpitched &&
         notes[next].ms - ms < kSpokenGapMs;
}

// Shouting

void VocalPlayer::SetScreamThresholds(float level, float seconds) {
  mShout.level = level;
  mShout.lengthMs = seconds * kMsPerSecond;
}

void VocalPlayer::DetectScream(float ms) {
  if (mFrame.energy < mShout.level) return CancelScream();
  if (!mShout.startMs) mShout.startMs = ms;
  if (ms - *mShout.startMs <= mShout.lengthMs) return;

  if (InCoda() && !mCodaClosed) {
    mCodaClosed = true;
    HitCoda();
  } else {
    HandleType(Message("scream"));
    CancelScream();
  }
}

void VocalPlayer::HitCoda() {
  LocalHitCoda();
  HandleType(Message("send_hit_last_coda_gem", UserNum()));
}

void VocalPlayer::LocalHitCoda() {
  GetDuvi()->LocalFinishedCoda(UserNum());
  Deploy();
}

// After the song, when the crowd answers the singer

void VocalPlayer::PollEndgameEnergy(float ms) {
  if (!mMic) return;
  if (DuviTrack* track = GetDuviTrack(); track && mMic->Loudness() > kFaintestEnergy) {
    track->ClearFinaleHelp();
  }
  const Mic* mic = GetMic();
  if (!mic || !mic->IsPlaying() || ms - mEndgameReportMs < kEndgamePeriodMs) return;
  mEndgameReportMs = ms;
  const int level =
      std::min(TruncateToInt(mFrame.energy * kNumEndgameLevels), kNumEndgameLevels - 1);
  LocalEndgameEnergy(level);
  HandleType(Message("send_vocal_energy", level));
}

void VocalPlayer::LocalEndgameEnergy(int level) {
  static constexpr std::array kMessages{"endgame_vocals_none", "endgame_vocals_low",
                                        "endgame_vocals_medium", "endgame_vocals_high"};
  const bool known = level >= 0 && level < std::ssize(kMessages);
  if (TheWorld) TheWorld->Handle(Message(known ? kMessages[level] : kMessages.back()), false);
}
