#include "middleware/base/RandomNumberGenerator.h"

namespace Dideze {

void RandomNumberGenerator::SetRandomNumberSeed(uint32_t seed) {
  constexpr uint32_t kMultiplier = 69069;
  for (uint32_t& word : mState) {
    word = seed;
    seed *= kMultiplier;
  }
  mIndex = mState.size();
}

uint32_t RandomNumberGenerator::GetRandomNumber(uint32_t bound) {
  if (mIndex == mState.size()) Twist();
  uint32_t word = mState[mIndex++];
  word ^= word >> 11;
  word ^= word << 7 & 0x9D2C5680;
  word ^= word << 15 & 0xEFC60000;
  word ^= word >> 18;
  return bound > 0 ? word % bound : 0;
}

float RandomNumberGenerator::GetRealRandomNumber(float bound) {
  constexpr uint32_t kSteps = 65536;
  return static_cast<float>(GetRandomNumber(kSteps)) / kSteps * bound;
}

void RandomNumberGenerator::Twist() {
  constexpr size_t kMiddle = 397;
  constexpr uint32_t kUpperBit = 0x80000000;
  constexpr uint32_t kMatrix = 0x9908B0DF;
  const size_t size = mState.size();
  for (size_t i = 0; i < size; ++i) {
    const uint32_t mixed = (mState[i] & kUpperBit) | (mState[(i + 1) % size] & ~kUpperBit);
    mState[i] = mState[(i + kMiddle) % size] ^ mixed >> 1 ^ (mixed & 1 ? kMatrix : 0);
  }
  mIndex = 0;
}

}  // namespace Dideze
