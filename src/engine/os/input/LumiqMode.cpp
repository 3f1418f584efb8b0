#include "engine/os/input/LumiqMode.h"

#include "engine/os/input/JoypadData.h"

namespace {

constinit std::array<std::optional<LumiqMode>, kNumJoypads> sModes;

bool IsPad(int pad) { return pad >= 0 && pad < kNumJoypads; }

}  // namespace

void JoypadSetLumiqMode(int pad, LumiqMode mode) {
  if (IsPad(pad)) sModes[pad] = mode;
}

LumiqMode JoypadGetLumiqMode(int pad) {
  return IsPad(pad) ? sModes[pad].value_or(kLumiqNormal) : kLumiqNormal;
}
