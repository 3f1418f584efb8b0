#include "engine/char/skeleton/CharWeightable.h"

#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"

namespace {

constexpr int32_t kRevision = 2;

}  // namespace

CharWeightable::CharWeightable() { mWeightOwner = this; }

DataNode CharWeightable::Handle(DataArray* msg, bool warn) {
  return Vtn::Object::Handle(msg, warn);
}

bool CharWeightable::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<CharWeightable> kProperties{
      {"weight", &CharWeightable::mWeight, &CharWeightable::SetWeight},
      {"weight_owner", &CharWeightable::mWeightOwner, &CharWeightable::SetWeightOwner},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void CharWeightable::Save(BinStream& out) { out << kRevision << mWeight << mWeightOwner; }

void CharWeightable::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  in >> mWeight;
  if (rev < 2) return;
  ObjPtr<CharWeightable> owner(this);
  in >> owner;
  SetWeightOwner(owner);
}

void CharWeightable::Copy(const Vtn::Object* from, CopyType type) {
  const auto* source = dynamic_cast<const CharWeightable*>(from);
  if (!source) return;
  mWeight = source->mWeight;
  const bool shares = type == kCopyShallow || source->WeightOwner() != source;
  SetWeightOwner(shares ? source->WeightOwner() : nullptr);
}

void CharWeightable::Replace(Vtn::Object* from, Vtn::Object* to) {
  Vtn::Object::Replace(from, to);
  if (mWeightOwner.Is(from)) SetWeightOwner(dynamic_cast<CharWeightable*>(to));
}
