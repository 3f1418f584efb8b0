#include "game/play/player/DeployReverb.h"

#include <utility>

#include "engine/synth/voice/WiiFX.h"

namespace {

constexpr int kReverbBus = 0;

int sNumOn = 0;

}  // namespace

void DeployReverb::Set(bool on) {
  if (std::exchange(mOn, on) == on) return;
  sNumOn += on ? 1 : -1;
  TheWiiFX->SetReverb(kReverbBus, sNumOn > 0);
}
