#include "engine/math/Rand.h"

#include <atomic>

#include "engine/math/Scalar.h"

// The state is a counter, and a draw is its scrambled value: one atomic addition makes it safe
// to share.

namespace {

constexpr uint64_t kStep = 0x9e3779b97f4a7c15;
constexpr int kFloatSteps = 1 << 16;

std::atomic<uint64_t> gSharedState = 0;

int Scramble(uint64_t state) {
  state = (state ^ state >> 30) * 0xbf58476d1ce4e5b9;
  state = (state ^ state >> 27) * 0x94d049bb133111eb;
  return static_cast<int>(state >> 33);
}

int ToRange(int draw, int low, int high) {
  return high > low ? static_cast<int>(low + draw % (int64_t{high} - low)) : low;
}

float ToFraction(int draw) { return static_cast<float>(draw % kFloatSteps) / kFloatSteps; }

}  // namespace

void Rand::Seed(int seed) { mState = static_cast<uint32_t>(seed); }
int Rand::Int() { return Scramble(mState += kStep); }
int Rand::Int(int low, int high) { return ToRange(Int(), low, high); }
float Rand::Float() { return ToFraction(Int()); }
float Rand::Float(float low, float high) { return Interp(low, high, Float()); }

void SeedRand(int seed) { gSharedState = static_cast<uint32_t>(seed); }
int RandomInt() { return Scramble(gSharedState += kStep); }
int RandomInt(int low, int high) { return ToRange(RandomInt(), low, high); }
float RandomFloat() { return ToFraction(RandomInt()); }
float RandomFloat(float low, float high) { return Interp(low, high, RandomFloat()); }
