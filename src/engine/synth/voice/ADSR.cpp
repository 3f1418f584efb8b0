#include "engine/synth/voice/ADSR.h"

#include "engine/os/BinStream.h"

void ADSR::Load(BinStream& in) {
  constexpr int kRevision = 1;
  if (in.Get<int32_t>() > kRevision) return;
  in >> attackRate >> decayRate >> sustainRate >> releaseRate >> sustainLevel;
  in >> attackMode >> sustainMode >> releaseMode;
}

BinStream& operator>>(BinStream& in, ADSR& adsr) {
  adsr.Load(in);
  return in;
}
