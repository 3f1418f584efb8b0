#include "engine/synth/FaderGroup.h"

#include <algorithm>

#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/synth/Fader.h"

namespace {

bool BelongsToScene(const Fader& fader) { return fader.Dir() && fader.LocalName().Null(); }

}  // namespace

/// The group's reference to one fader. The group is that fader's client for as long as it exists.
class FaderGroup::Member : public ObjPtr<Fader> {
 public:
  Member(FaderGroup& group, Fader* fader) : ObjPtr(group.mOwner, fader), mGroup(group) {
    fader->AddClient(&group);
  }
  ~Member() override { Get()->RemoveClient(&mGroup); }

  void Replace(Vtn::Object*, Vtn::Object* to) override {
    mGroup.Add(dynamic_cast<Fader*>(to));
    mGroup.Remove(Get());
  }

 private:
  FaderGroup& mGroup;
};

FaderGroup::FaderGroup(Vtn::Object* owner) : mOwner(owner) {}

FaderGroup::~FaderGroup() { mMembers.clear(); }

float FaderGroup::GetVal() const {
  float sum = 0.0f;
  for (const Member& fader : mMembers) sum += fader->GetVal();
  return sum;
}

void FaderGroup::Add(Fader* fader) {
  if (!fader || std::find(mMembers.begin(), mMembers.end(), fader) != mMembers.end()) return;
  mMembers.emplace_back(*this, fader);
  SetDirty();
}

void FaderGroup::Remove(Fader* fader) {
  mMembers.remove_if([fader](const Member& member) { return member.Get() == fader; });
}

Fader* FaderGroup::AddLocal(Symbol name) {
  if (Fader* existing = FindLocal(name)) return existing;
  Fader* fader = mLocals.emplace_back(std::make_unique<Fader>()).get();
  fader->mLocalName = name;
  Add(fader);
  return fader;
}

Fader* FaderGroup::FindLocal(Symbol name) const {
  if (name.Null()) return nullptr;
  for (const Member& fader : mMembers) {
    if (fader->LocalName() == name) return fader;
  }
  return nullptr;
}

ObjPtrList<Fader> FaderGroup::SceneFaders() const {
  ObjPtrList<Fader> faders(mOwner);
  for (const Member& fader : mMembers) {
    if (BelongsToScene(*fader)) faders.push_back(fader);
  }
  return faders;
}

void FaderGroup::SetSceneFaders(const ObjPtrList<Fader>& faders) {
  mMembers.remove_if([](const Member& fader) { return BelongsToScene(*fader); });
  for (Fader* fader : faders) Add(fader);
}

void FaderGroup::Load(BinStream& in) {
  in.SkipRevision();
  ObjPtrList<Fader> faders(mOwner);
  faders.Load(in, /*warn=*/false);
  SetSceneFaders(faders);
}

bool FaderGroup::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  ObjPtrList<Fader> faders = SceneFaders();
  if (!faders.SyncProperty(value, path, index, op)) return false;
  if (!IsReadOp(op)) SetSceneFaders(faders);
  return true;
}
