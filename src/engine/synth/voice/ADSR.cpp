#include "engine/synth/voice/ADSR.h"

#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"

void ADSR::Load(BinStream& in) {
  constexpr int kRevision = 1;
  if (in.Get<int32_t>() > kRevision) return;
  in >> attackRate >> decayRate >> sustainRate >> releaseRate >> sustainLevel;
  in >> attackMode >> sustainMode >> releaseMode;
}

bool ADSR::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<ADSR> kProperties{
      {"attack_rate", &ADSR::attackRate},     {"decay_rate", &ADSR::decayRate},
      {"sustain_rate", &ADSR::sustainRate},   {"release_rate", &ADSR::releaseRate},
      {"sustain_level", &ADSR::sustainLevel}, {"attack_mode", &ADSR::attackMode},
      {"sustain_mode", &ADSR::sustainMode},   {"release_mode", &ADSR::releaseMode},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

BinStream& operator>>(BinStream& in, ADSR& adsr) {
  adsr.Load(in);
  return in;
}
