// Phrases: what they are worth, and what happens at the end of each.

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/beatmatch/chart/VocalNoteList.h"
#include "engine/obj/Message.h"
#include "game/band/setup/GameMode.h"
#include "game/hud/lane/VocalTrackDir.h"
#include "game/play/ensemble/CommonPhraseCapturer.h"
#include "game/play/song/SongDB.h"
#include "game/vocals/lane/VocalTrack.h"
#include "game/vocals/player/VocalPlayer.h"

namespace {

using PitchRange = VocalPlayer::PitchRange;

constexpr PitchRange kEmptyRange{std::numeric_limits<float>::max(),
                                 std::numeric_limits<float>::lowest()};
/// For passages without a tune.
constexpr PitchRange kSpeakingRange{50, 67};
/// To either side of a passage that stays on one note.
constexpr float kMonotoneMargin = 5;

void Widen(PitchRange& range, const VocalPhrase& phrase) {
  range = {std::min(range.low, phrase.minPitch), std::max(range.high, phrase.maxPitch)};
}

}  // namespace

// The chart

const VocalPhrase* VocalPlayer::FirstPhraseFrom(float ms) const {
  const std::vector<VocalPhrase>& phrases = mNoteList->GetPhrases();
  const auto found = std::ranges::lower_bound(phrases, ms, {}, &VocalPhrase::ms);
  return found == phrases.end() ? nullptr : &*found;
}

const VocalPhrase* VocalPlayer::GetNextPhraseMarker(const VocalPhrase* phrase) const {
  return phrase && phrase != &mNoteList->GetPhrases().back() ? phrase + 1 : nullptr;
}

float VocalPlayer::PhraseEndMs(const VocalPhrase* phrase) {
  return phrase ? phrase->EndMs() : TheSongDB->GetSongDurationMs();
}

bool VocalPlayer::Plays(const VocalPhrase& phrase) const {
  return !TheGameMode->Rules().separateParts || phrase.PlayableBy(GetSlot());
}

bool VocalPlayer::Plays(const VocalNote& note) const {
  return !TheGameMode->Rules().separateParts || note.PlayableBy(GetSlot());
}

bool VocalPlayer::InCommonPhrase() const {
  return mCommonPhrase != kNoCommonPhrase && GetEnabledState() == kPlayerEnabled;
}

bool VocalPlayer::InEmptyPhrase() const {
  return !mPhrase || (!mPhrase->HasNotes() && !mPhrase->tambourine);
}

/// The rests between lines are nobody's turn, so the next line tells.
bool VocalPlayer::AwaitsTurn() const {
  const VocalPhrase* line = mPhrase;
  while (line && !line->HasNotes() && !line->tambourine) line = GetNextPhraseMarker(line);
  return line && !Plays(*line);
}

bool VocalPlayer::ShouldDrainEnergy() const {
  const ModeRules& rules = TheGameMode->Rules();
  const bool restsAreFree = rules.separateParts || rules.isH2HArrangement;
  return Player::ShouldDrainEnergy() && !(restsAreFree && InEmptyPhrase());
}

void VocalPlayer::UpdateMinMaxPitch(const VocalPhrase* start) {
  PitchRange range = kEmptyRange;
  for (const VocalPhrase* phrase = start; phrase; phrase = GetNextPhraseMarker(phrase)) {
    Widen(range, *phrase);
    if (phrase->percentMarked) break;
  }
  if (range.low == range.high) range = {range.low - kMonotoneMargin, range.high + kMonotoneMargin};
  if (range.low > range.high) range = start ? kSpeakingRange : PitchRange{};
  mPhraseRange = range;
}

void VocalPlayer::UpdateSongPitchRange() {
  PitchRange range = kEmptyRange;
  for (const VocalPhrase& phrase : mNoteList->GetPhrases()) Widen(range, phrase);
  mSongRange = range.low < range.high ? range : kSpeakingRange;
}

// What there is to be had

int VocalPlayer::PhraseCount() const {
  return static_cast<int>(std::ranges::count_if(
      mNoteList->GetPhrases(),
      [&](const VocalPhrase& phrase) { return phrase.HasNotes() && Plays(phrase); }));
}

float VocalPlayer::CalcPhraseScoreMax(const VocalPhrase& phrase) const {
  float sum = 0;
  for (int note = phrase.firstNote; note < phrase.endNote; ++note) {
    sum += mWeights.GetNoteWeight(mNoteList->GetNotes()[note]);
  }
  return sum;
}

int VocalPlayer::GetBaseMaxPoints() const {
  return mTambourine.BasePoints() + PhraseCount() * mRules.phraseValue;
}

/// Counts the multiplier up from 1 to 4 over the first phrases.
int VocalPlayer::GetBaseMaxStreakPoints() const {
  const int phrases = PhraseCount();
  return mTambourine.BasePoints() + (phrases < 2 ? phrases : 4 * phrases - 6) * mRules.phraseValue;
}

void VocalPlayer::SetTargetGhostScore(float score) {
  const int phrases = PhraseCount();
  mGhostScoreStep = phrases > 0 ? score / static_cast<float>(phrases) : 0;
}

float VocalPlayer::GetNotesHitFraction() const {
  if (IsCopy()) return GetStats().mNotesHitFraction;
  const auto best = static_cast<float>(VocalRules::kBestRating * PhraseCount());
  return best > 0 ? std::min(std::sqrt(static_cast<float>(mRatingSum) / best), 1.0f) : 1;
}

// From one phrase to the next

void VocalPlayer::BeginPhrase(const VocalPhrase* phrase) {
  mPhrase = phrase;
  mMeter.Begin(phrase && Plays(*phrase) ? CalcPhraseScoreMax(*phrase) : 0);
}

void VocalPlayer::HandlePhraseEnd() {
  if (!TheGameMode->Rules().hasTrack) return;
  if (mPhrase->HasNotes()) AddGhostScore(mGhostScoreStep);
  mMeter.SettleVibrato();
  const int rating = RatePhrase();
  const bool unison = SettleCommonPhrase(rating);
  const int points = static_cast<int>(mMeter.Points());

  const VocalPhrase* next = GetNextPhraseMarker(mPhrase);
  if (next && next->HasNotes() && Plays(*next)) {
    const int tick = mNoteList->GetNotes()[next->firstNote].tick;
    mCommonPhrase = TheSongDB->GetCommonPhraseID(GetTrackNum(), tick);
  }
  if (mPhrase->percentMarked) UpdateMinMaxPitch(next);
  HandleType(Message("send_vocal_phrase_over"));
  BeginPhrase(next);
  mTambourine.BeginPhrase(next);

  if (mTrack)
    mTrack->OnPhraseComplete(PhraseEndMs(next), PhraseEndMs(GetNextPhraseMarker(next)), points);
  if (mTrack && !IsNet()) {
    const int shown = GetEnabledState() == kPlayerEnabled ? rating : kUnrated;
    LocalScorePhrase(shown, unison);
    HandleType(Message("send_score_phrase", shown, unison));
  }
  Handle(Message("phrase_end"), false);
  if (rating != kUnrated) Handle(Message("phrase_rating", rating), false);
}

int VocalPlayer::RatePhrase() {
  if (IsNet() || GetEnabledState() != kPlayerEnabled || mPhrase->ms < mScoringStartMs ||
      mMeter.Maximum() == 0) {
    return kUnrated;
  }
  const int rating = mRules.CalculatePhraseRating(mMeter.Fraction());
  mRatingSum += rating;
  if (!mSmoothUpdate) {
    for (const float fraction : {mMeter.Fraction(), mMeter.ExtraFraction()}) {
      const float points = std::round(static_cast<float>(mRules.phraseValue) * fraction);
      AddPoints(points * static_cast<float>(GetIndividualMultiplier()), false, false, true);
    }
  }
  UpdateSmoothScore();
  UpdateCrowdMeter(rating);
  return rating;
}

void VocalPlayer::UpdateCrowdMeter(int rating) {
  const float result = static_cast<float>(rating) / VocalRules::kBestRating;
  Crowd().UpdatePhrase(result, result > Crowd().GetValue() ? GetCrowdBoost() : 1);
  HandleType(Message("send_update_crowd"));
  CheckCrowdFailure();
  if (rating == VocalRules::kBestRating) {
    BuildStreak();
    Hit();
  } else {
    EndStreak();
    if (VocalTrackDir* lane = Lane()) lane->BreakStreak();
  }
}

bool VocalPlayer::SettleCommonPhrase(int rating) {
  if (!InCommonPhrase()) return false;
  const bool completed = rating == VocalRules::kBestRating;
  const int phrase = std::exchange(mCommonPhrase, kNoCommonPhrase);
  PhraseCapturer().HandleVocalPhrase(this, GetTrackNum(), phrase, completed);
  return completed;
}

void VocalPlayer::LocalScorePhrase(int rating, bool unison) {
  VocalTrackDir* lane = Lane();
  if (!lane) return;
  if (rating != kUnrated) lane->SetFeedbackState(rating);
  if (unison) lane->SpotlightPhraseSuccess();
}
