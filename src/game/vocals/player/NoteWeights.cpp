#include "game/vocals/player/NoteWeights.h"

#include <utility>

#include "engine/beatmatch/chart/VocalNote.h"
#include "engine/math/Scalar.h"
#include "engine/os/file/File.h"
#include "engine/os/file/Path.h"
#include "engine/system/MakeString.h"

namespace {

constexpr float kShortestScoredMs = 40;
/// A pitched note of this length has the factor 1.
constexpr float kTypicalNoteMs = 250;

}  // namespace

void NoteWeights::LoadWeights(std::string_view songRoot) {
  const String path =
      MakeString("%s/gen/%s_weights.bin", FileGetPath(songRoot), FileGetName(songRoot));
  SetCurve(FileReadAll(path).value_or(std::vector<uint8_t>()));
}

float NoteWeights::GetWeight(int slice) const {
  return slice >= 0 && slice < std::ssize(mCurve) ? 1 + mCurve[slice] / 255.0f : 1;
}

float NoteWeights::IntegrateWeights(float a, float b) const {
  if (a > b) std::swap(a, b);
  if (mCurve.empty()) return b - a;

  const int first = TruncateToInt(a / kSliceMs);
  const int last = TruncateToInt(b / kSliceMs);
  float wholeSlices = 0;
  for (int slice = first; slice < last; ++slice) wholeSlices += GetWeight(slice);
  return kSliceMs * wholeSlices - (a - kSliceMs * first) * GetWeight(first) +
         (b - kSliceMs * last) * GetWeight(last);
}

float NoteWeights::NoteK(const VocalNote& note) const {
  if (note.durationMs < kShortestScoredMs) return 0;
  if (note.unpitched) return 1;
  return mLengthFactor + kTypicalNoteMs * (1 - mLengthFactor) / note.durationMs;
}

float NoteWeights::GetNoteSliceWeight(float a, float b, const VocalNote& note) const {
  return IntegrateWeights(a, b) * NoteK(note);
}

float NoteWeights::GetNoteWeight(const VocalNote& note) const {
  return note.unpitched ? note.durationMs : GetNoteSliceWeight(note.ms, note.GetEndMs(), note);
}
