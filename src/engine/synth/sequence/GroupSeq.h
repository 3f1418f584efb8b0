#pragma once

#include "engine/synth/sequence/Sequence.h"

/// A sequence that plays others of its bank as one sound. Its volume, pan and transposition add to
/// theirs. A child that is null, or that leads back to the group, counts as one that has finished.
class GroupSeq : public Sequence {
 public:
  ObjPtrList<Sequence>& Children() { return mChildren; }

  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Load(BinStream& in) override;
  void Copy(const Vtn::Object* from, CopyType type) override;

 private:
  ObjPtrList<Sequence> mChildren{this};
};

/// Plays some of its children, chosen afresh each time.
class RandomGroupSeq : public GroupSeq {
 public:
  OBJ_CLASS_NAME("RandomGroupSeq")

  int GetNumSimul() const { return mNumSimul; }

  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Load(BinStream& in) override;
  void Copy(const Vtn::Object* from, CopyType type) override;

 private:
  std::unique_ptr<SeqInst> MakeInstImpl() override;

  int32_t mNumSimul = 1;
};

/// Plays its children one after another.
class SerialGroupSeq : public GroupSeq {
 public:
  OBJ_CLASS_NAME("SerialGroupSeq")

  void Load(BinStream& in) override;

 private:
  std::unique_ptr<SeqInst> MakeInstImpl() override;
};

/// Plays all its children at once.
class ParallelGroupSeq : public GroupSeq {
 public:
  OBJ_CLASS_NAME("ParallelGroupSeq")

  void Load(BinStream& in) override;

 private:
  std::unique_ptr<SeqInst> MakeInstImpl() override;
};

/// What older scenes have in place of a serial group with one child.
class SfxSeq : public SerialGroupSeq {
 public:
  OBJ_CLASS_NAME("SfxSeq")

  void Load(BinStream& in) override;
};
