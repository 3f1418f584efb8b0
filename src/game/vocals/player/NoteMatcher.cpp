#include "game/vocals/player/NoteMatcher.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/beatmatch/chart/VocalNote.h"
#include "engine/math/Scalar.h"
#include "game/vocals/player/NoteWeights.h"

namespace {

constexpr float kOctave = 12;
/// Semitones from a note, octaves aside, within which the singer is taken to mean it.
constexpr float kOctaveTolerance = 2.5f;
constexpr float kScoreAtMargin = 0.1f;
constexpr float kLeastScore = 0.01f;

/// Outside the note, the pitch of its nearer end.
float PitchOf(const VocalNote& note, float ms) {
  const float fraction = note.durationMs > 0 ? (ms - note.ms) / note.durationMs : 0;
  return Interp(static_cast<float>(note.startPitch), static_cast<float>(note.endPitch),
                std::clamp(fraction, 0.0f, 1.0f));
}

}  // namespace

NoteMatcher::NoteMatcher(const NoteWeights& weights, float slopMs, float pitchMargin)
    : mWeights(weights),
      mSlopMs(slopMs),
      mFalloff(pitchMargin * pitchMargin / -std::log(kScoreAtMargin)) {}

NoteMatcher::Notes NoteMatcher::GetNoteRange(Notes notes, float ms) const {
  const auto end = std::ranges::upper_bound(notes, ms + mSlopMs, {}, &VocalNote::ms);
  auto first = end;
  while (first != notes.begin() && first[-1].GetEndMs() >= ms - mSlopMs) --first;
  return {first, end};
}

float NoteMatcher::CorrectOctave(float ms, Notes inPlay, float pitch) {
  if (pitch == 0) return 0;
  float nearest = std::numeric_limits<float>::max();
  for (const VocalNote& note : inPlay) {
    const float error = PitchOf(note, ms) - pitch;
    const float shift = kOctave * std::round(error / kOctave);
    if (std::abs(error) < nearest && std::abs(error - shift) <= kOctaveTolerance) {
      nearest = std::abs(error);
      mOctaveShift = shift;
    }
  }
  return pitch + mOctaveShift;
}

float NoteMatcher::GetSloppyPitch(float ms, const VocalNote& note, float pitch) const {
  const float early = PitchOf(note, ms - mSlopMs);
  const float late = PitchOf(note, ms + mSlopMs);
  return std::clamp(pitch, std::min(early, late), std::max(early, late));
}

NoteMatcher::Hit NoteMatcher::ScoreNote(const Frame& frame, const VocalNote& note) const {
  const float target = GetSloppyPitch(frame.ms, note, frame.pitch);
  const float error = target - frame.pitch;
  const float score = std::exp(-error * error / mFalloff);
  const bool counts =
      score >= kLeastScore && mWeights.GetNoteSliceWeight(frame.lastMs, frame.ms, note) != 0;
  return {&note, counts ? score : 0, target};
}

NoteMatcher::Hit NoteMatcher::GetBestHit(const Frame& frame, Notes inPlay) const {
  Hit best;
  for (const VocalNote& note : inPlay) {
    if (!note.unpitched && frame.pitch == 0) continue;
    const Hit hit = note.unpitched
                        ? Hit{&note, std::clamp(frame.voicing, 0.0f, 1.0f), best.targetPitch}
                        : ScoreNote(frame, note);
    if (hit.score >= best.score) best = hit;
  }
  return best;
}
