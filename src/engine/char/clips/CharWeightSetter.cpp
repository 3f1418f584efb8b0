#include "engine/char/clips/CharWeightSetter.h"

#include <algorithm>
#include <cmath>

#include "engine/char/clips/CharDriver.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/BinStream.h"

CharWeightSetter::CharWeightSetter() = default;

CharWeightSetter::~CharWeightSetter() = default;

DataNode CharWeightSetter::Handle(DataArray* msg, bool warn) {
  return MessageTable<CharWeightSetter>::DispatchToBases<RndPollable, Vtn::Object>(*this, msg,
                                                                                   warn);
}

bool CharWeightSetter::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<CharWeightSetter> kProperties{
      {"driver", &CharWeightSetter::mDriver},
      {"flags", &CharWeightSetter::mFlags},
      {"base", &CharWeightSetter::mBase},
      {"base_weight", &CharWeightSetter::mBaseWeight},
      {"offset", &CharWeightSetter::mOffset},
      {"scale", &CharWeightSetter::mScale},
      {"min_weight", &CharWeightSetter::mMinWeight},
      {"beats_per_weight", &CharWeightSetter::mBeatsPerWeight},
  };
  return kProperties.Sync<CharWeightable>(*this, value, path, index, op);
}

void CharWeightSetter::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  CharWeightable::Copy(from, type);
  const auto* source = dynamic_cast<const CharWeightSetter*>(from);
  if (!source) return;
  mDriver = source->mDriver;
  mFlags = source->mFlags;
  mBase = source->mBase;
  mBaseWeight = source->mBaseWeight;
  mOffset = source->mOffset;
  mScale = source->mScale;
  mMinWeight = source->mMinWeight;
  mBeatsPerWeight = source->mBeatsPerWeight;
}

void CharWeightSetter::Load(BinStream& in) {
  in.SkipRevision();
  Vtn::Object::Load(in);
  CharWeightable::Load(in);
  in >> mDriver >> mFlags >> mBase >> mBaseWeight >> mOffset >> mScale >> mMinWeight >>
      mBeatsPerWeight;
}

float CharWeightSetter::TargetWeight() const {
  const float source = mDriver ? mDriver->EvaluateFlags(static_cast<uint32_t>(mFlags))
                       : mBase ? mBase->Weight()
                               : mBaseWeight;
  return std::max(mMinWeight, source * mScale + mOffset);
}

void CharWeightSetter::Poll() {
  if (!(mBeatsPerWeight > 0)) return SetWeight(TargetWeight());
  const float step = std::abs(TheTaskMgr->DeltaBeat()) / mBeatsPerWeight;
  SetWeight(std::clamp(TargetWeight(), OwnWeight() - step, OwnWeight() + step));
}

void CharWeightSetter::PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>&) {
  changedBy.push_back(mDriver);
  changedBy.push_back(mBase);
}
