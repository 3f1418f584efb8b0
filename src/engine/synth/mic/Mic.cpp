#include "engine/synth/mic/Mic.h"

void Mic::Set(const DataArray* config) {
  SetGain(config->Find<float>("gain"));
  SetDMA(config->Find<bool>("dma"));
  const DataArray* compressor = config->FindArray("compressor");
  SetCompressor(compressor->Int(1) != 0);
  SetCompressorParam(compressor->Float(2));
}
