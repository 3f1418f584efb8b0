#pragma once

#include "engine/obj/ObjectDir.h"

/// A sound bank: a scene of sequences, samples, faders and sends. TheSynth looks names up in it for
/// as long as it exists.
class SynthDir : public ObjectDir {
 public:
  OBJ_CLASS_NAME("SynthDir")

  SynthDir();
  ~SynthDir() override;

  void Save(BinStream&) override {}
  void PreLoad(BinStream& in) override;
};
