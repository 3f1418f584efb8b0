#pragma once

#include "engine/synth/sequence/Sequence.h"

/// A silence of some seconds on the song clock, to space out the children of a serial group.
class WaitSeq : public Sequence {
 public:
  OBJ_CLASS_NAME("WaitSeq")

  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Load(BinStream& in) override;
  void Copy(const Vtn::Object* from, CopyType type) override;

 private:
  friend class WaitSeqInst;

  std::unique_ptr<SeqInst> MakeInstImpl() override;

  float mAvgWaitSeconds = 0.0f;
  float mWaitSpread = 0.0f;
};
