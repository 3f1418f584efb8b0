#include "engine/synth/sequence/SynthDir.h"

#include "engine/os/BinStream.h"
#include "engine/synth/Synth.h"

SynthDir::SynthDir() { TheSynth->RegisterBank(this); }

SynthDir::~SynthDir() {
  if (TheSynth) TheSynth->UnregisterBank(this);
}

void SynthDir::PreLoad(BinStream& in) {
  in.SkipRevision();
  ObjectDir::PreLoad(in);
}
