#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

struct VocalNote;

/// What singing is worth: time is weighted by the song's own curve, and a note by its length. All
/// weights are in weighted milliseconds. A vocal player owns it.
class NoteWeights {
 public:
  /// The time that one byte of a curve covers.
  static constexpr float kSliceMs = 1000.0f / 60;

  /// At a factor of 1 every millisecond counts alike; below it, long notes count for less.
  explicit NoteWeights(float lengthFactor) : mLengthFactor(lengthFactor) {}

  /// Reads the curve that goes with the song's audio. Without one, all of the song weighs the same.
  void LoadWeights(std::string_view songRoot);
  /// Bytes from 0 to 255 stand for weights from 1 to 2.
  void SetCurve(std::vector<uint8_t> curve) { mCurve = std::move(curve); }

  /// Between two times, in either order.
  float IntegrateWeights(float a, float b) const;
  /// What singing the note between those times is worth.
  float GetNoteSliceWeight(float a, float b, const VocalNote& note) const;
  float GetNoteWeight(const VocalNote& note) const;

 private:
  float GetWeight(int slice) const;
  float NoteK(const VocalNote& note) const;

  float mLengthFactor;
  std::vector<uint8_t> mCurve;
};
