#include "engine/math/MeasureMap.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <utility>

#include "engine/math/Scalar.h"

namespace {

constexpr int64_t kTicksPerWholeNote = 4 * kTicksPerBeat;

int Saturate(int64_t value) {
  using Limits = std::numeric_limits<int>;
  return static_cast<int>(std::clamp<int64_t>(value, Limits::min(), Limits::max()));
}

}  // namespace

bool MeasureMap::AddTimeSignature(int measure, int numerator, int denominator) {
  const Signature last = mSignatures.back();
  if (measure < last.measure || denominator <= 0) return false;
  const int64_t length = numerator * kTicksPerWholeNote / denominator;
  const int64_t tick = last.tick + int64_t{measure - last.measure} * last.ticksPerMeasure;
  if (length <= 0 || !std::in_range<int>(tick + length)) return false;

  if (measure == last.measure) mSignatures.pop_back();
  mSignatures.push_back({measure, static_cast<int>(tick), numerator, static_cast<int>(length)});
  return true;
}

int MeasureMap::MeasureBeatTickToTick(int measure, int beat, int tick) const {
  const Signature& signature = SignatureInForce(&Signature::measure, measure);
  return Saturate(signature.tick +
                  int64_t{measure - signature.measure} * signature.ticksPerMeasure +
                  int64_t{beat} * kTicksPerBeat + tick);
}

void MeasureMap::TickToMeasureBeatTick(int tick, int& measure, int& beat, int& tickInBeat) const {
  int beatsPerMeasure = 0;
  TickToMeasureBeatTick(tick, measure, beat, tickInBeat, beatsPerMeasure);
}

void MeasureMap::TickToMeasureBeatTick(int tick, int& measure, int& beat, int& tickInBeat,
                                       int& beatsPerMeasure) const {
  const Signature& signature = SignatureInForce(&Signature::tick, tick);
  const int elapsed = tick - signature.tick;
  const int inMeasure = Mod(elapsed, signature.ticksPerMeasure);
  measure =
      Saturate(signature.measure + (int64_t{elapsed} - inMeasure) / signature.ticksPerMeasure);
  beat = inMeasure / kTicksPerBeat;
  tickInBeat = inMeasure % kTicksPerBeat;
  beatsPerMeasure = signature.numerator;
}

const MeasureMap::Signature& MeasureMap::SignatureInForce(int Signature::*position,
                                                          int value) const {
  return *(std::ranges::upper_bound(mSignatures, std::max(value, 0), {}, position) - 1);
}

std::string TickFormat(int tick, const MeasureMap& map) {
  constexpr size_t kTickDigits = 3;
  int measure = 0;
  int beat = 0;
  int tickInBeat = 0;
  map.TickToMeasureBeatTick(tick, measure, beat, tickInBeat);
  const std::string digits = std::to_string(tickInBeat);
  return std::to_string(int64_t{measure} + 1) + ':' + std::to_string(beat + 1) + ':' +
         std::string(kTickDigits - digits.size(), '0') + digits;
}
