#include "engine/synth/sequence/GroupSeq.h"

#include <algorithm>

#include "engine/math/Rand.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"

namespace {

/// Has a slot for each child, filled from the start so that settings made before Start reach them
/// all. A slot empties when its instance is deleted, here or by the child's own poll.
class GroupSeqInst : public SeqInst {
 public:
  explicit GroupSeqInst(GroupSeq& group) : SeqInst(group) {
    for (Sequence* child : group.Children()) mSlots.push_back(child ? child->MakeInst() : nullptr);
    mPosition = NumSlots();
  }
  ~GroupSeqInst() override { DiscardFrom(0); }

  bool IsRunning() const override { return mPosition < NumSlots(); }

  void UpdateVolume() override {
    ForEachChild(&SeqInst::SetVolume, FadedVolume() + RandomVolume());
  }
  void SetPan(float pan) override { ForEachChild(&SeqInst::SetPan, pan + RandomPan()); }
  void SetTranspose(float semitones) override {
    ForEachChild(&SeqInst::SetTranspose, semitones + RandomTranspose());
  }

 protected:
  int NumSlots() const { return static_cast<int>(mSlots.size()); }
  /// Null for an empty slot, and past the last.
  SeqInst* Child(int slot) const { return slot < NumSlots() ? mSlots[slot].Get() : nullptr; }
  bool IsChildRunning(int slot) const { return Child(slot) && Child(slot)->IsRunning(); }
  void StartChild(int slot) {
    if (SeqInst* child = Child(slot)) child->Start();
  }
  void StopChild(int slot) {
    if (SeqInst* child = Child(slot)) child->Stop();
  }
  void Discard(int slot) { delete Child(slot); }
  void DiscardFrom(int first) {
    for (int slot = first; slot < NumSlots(); ++slot) Discard(slot);
  }

  int mPosition = 0;  ///< The first slot that has not finished.

 private:
  void ForEachChild(void (SeqInst::*set)(float), float value) {
    for (SeqInst* child : mSlots) {
      if (child) (child->*set)(value);
    }
  }

  ObjVector<ObjPtr<SeqInst>> mSlots{this};
};

class SerialGroupSeqInst : public GroupSeqInst {
 public:
  using GroupSeqInst::GroupSeqInst;

  void Poll() override {
    while (IsRunning() && !IsChildRunning(mPosition)) StartChild(++mPosition);
  }
  void Stop() override {
    StopChild(mPosition);
    DiscardFrom(mPosition + 1);
  }

 private:
  void StartImpl() override {
    mPosition = 0;
    StartChild(0);
  }
};

class ParallelGroupSeqInst : public GroupSeqInst {
 public:
  using GroupSeqInst::GroupSeqInst;

  void Poll() override {
    while (IsRunning() && !IsChildRunning(mPosition)) ++mPosition;
  }
  void Stop() override {
    for (int slot = mPosition; slot < NumSlots(); ++slot) StopChild(slot);
  }

 private:
  virtual void StartChildren() {
    for (int slot = 0; slot < NumSlots(); ++slot) StartChild(slot);
  }
  void StartImpl() override {
    StartChildren();
    mPosition = 0;
    Poll();
  }
};

class RandomGroupSeqInst : public ParallelGroupSeqInst {
 public:
  explicit RandomGroupSeqInst(RandomGroupSeq& group)
      : ParallelGroupSeqInst(group), mNumToPlay(std::clamp(group.GetNumSimul(), 0, NumSlots())) {}

 private:
  void StartChildren() override { mNumToPlay == 1 ? StartOne() : StartSeveral(); }

  void StartOne() {
    const int pick = RandomInt(0, NumSlots());
    for (int slot = 0; slot < NumSlots(); ++slot) slot == pick ? StartChild(slot) : Discard(slot);
  }

  /// Selection sampling: every subset is as likely as any other.
  void StartSeveral() {
    for (int slot = 0, wanted = mNumToPlay; wanted > 0; ++slot) {
      const int left = NumSlots() - slot;
      if (left == wanted || RandomFloat() <= static_cast<float>(wanted) / left) {
        StartChild(slot);
        --wanted;
      } else {
        Discard(slot);
      }
    }
  }

  const int mNumToPlay;
};

/// Of the random, serial and parallel groups' records.
constexpr int kGroupKindRevision = 1;

}  // namespace

bool GroupSeq::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<GroupSeq> kProperties{{"children", &GroupSeq::mChildren}};
  return kProperties.Sync<Sequence>(*this, value, path, index, op);
}

void GroupSeq::Load(BinStream& in) {
  constexpr int kRevision = 3;
  const int rev = in.Get<int32_t>();
  if (rev > kRevision) return;
  if (rev >= 2) Sequence::Load(in);
  if (rev >= 3) return mChildren.Load(in);

  // These keep an entry for a child that is missing.
  ObjVector<ObjPtr<Sequence>> children(this);
  in >> children;
  mChildren.clear();
  for (Sequence* child : children) mChildren.push_back(child);
}

void GroupSeq::Copy(const Vtn::Object* from, CopyType type) {
  Sequence::Copy(from, type);
  const auto* group = dynamic_cast<const GroupSeq*>(from);
  if (group && group != this && type != kCopyMerge) mChildren = group->mChildren;
}

std::unique_ptr<SeqInst> RandomGroupSeq::MakeInstImpl() {
  return std::make_unique<RandomGroupSeqInst>(*this);
}

bool RandomGroupSeq::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<RandomGroupSeq> kProperties{{"num_simul", &RandomGroupSeq::mNumSimul}};
  return kProperties.Sync<GroupSeq>(*this, value, path, index, op);
}

void RandomGroupSeq::Load(BinStream& in) {
  if (in.Get<int32_t>() > kGroupKindRevision) return;
  GroupSeq::Load(in);
  in >> mNumSimul;
}

void RandomGroupSeq::Copy(const Vtn::Object* from, CopyType type) {
  GroupSeq::Copy(from, type);
  const auto* group = dynamic_cast<const RandomGroupSeq*>(from);
  if (group && type != kCopyMerge) mNumSimul = group->mNumSimul;
}

std::unique_ptr<SeqInst> SerialGroupSeq::MakeInstImpl() {
  return std::make_unique<SerialGroupSeqInst>(*this);
}

void SerialGroupSeq::Load(BinStream& in) {
  if (in.Get<int32_t>() <= kGroupKindRevision) GroupSeq::Load(in);
}

std::unique_ptr<SeqInst> ParallelGroupSeq::MakeInstImpl() {
  return std::make_unique<ParallelGroupSeqInst>(*this);
}

void ParallelGroupSeq::Load(BinStream& in) {
  if (in.Get<int32_t>() <= kGroupKindRevision) GroupSeq::Load(in);
}

void SfxSeq::Load(BinStream& in) {
  constexpr int kRevision = 4;
  const int rev = in.Get<int32_t>();
  if (rev > kRevision) return;
  if (rev == 4) return SerialGroupSeq::Load(in);

  rev == 3 ? Sequence::Load(in) : Vtn::Object::Load(in);
  ObjPtr<Sequence> child(this);
  in >> child;
  Children().clear();
  if (child) Children().push_back(child);
  if (rev == 2) LoadAveragesAndSpreads(in);
}
