#pragma once

#include <span>

class NoteWeights;
struct VocalNote;

/// Finds which note of the chart a frame of singing matches best, in whatever octave it is sung. A
/// vocal player owns it. Pitches are note numbers, with 0 for none.
class NoteMatcher {
 public:
  using Notes = std::span<const VocalNote>;

  struct Frame {
    float lastMs = 0;  ///< The time of the frame before.
    float ms = 0;
    float pitch = 0;
    float voicing = 0;  ///< What it scores against a spoken note.
  };

  struct Hit {
    const VocalNote* note = nullptr;
    float score = 0;        ///< From 0 to 1.
    float targetPitch = 0;  ///< Of the best pitched note; 0 without one.
  };

  NoteMatcher(const NoteWeights& weights, float slopMs, float pitchMargin);

  /// The notes that may be sung at that time.
  Notes GetNoteRange(Notes notes, float ms) const;
  /// Moves a pitch to the octave of a note that it is near. When it is near none, it moves as far
  /// as the last one did.
  float CorrectOctave(float ms, Notes inPlay, float pitch);
  /// Of equal matches, the later.
  Hit GetBestHit(const Frame& frame, Notes inPlay) const;

 private:
  /// The pitch nearest to the sung one that the note has within the slop.
  float GetSloppyPitch(float ms, const VocalNote& note, float pitch) const;
  Hit ScoreNote(const Frame& frame, const VocalNote& note) const;

  const NoteWeights& mWeights;
  float mSlopMs;
  float mFalloff;  ///< The squared error at which the score has fallen to 1 / e.
  float mOctaveShift = 0;
};
