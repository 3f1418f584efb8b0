#include "engine/char/motion/CharMirror.h"

#include "engine/char/skeleton/CharServoBone.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"

namespace {

constexpr int32_t kRevision = 1;

Vector3 MirroredPosition(const Vector3& v, Symbol op) {
  static const Symbol kX("x");
  return op == kX ? Vector3{-v.x, v.y, v.z} : v;
}

Vtn::Quat MirroredRotation(const Vtn::Quat& q, Symbol op) {
  static const Symbol kZW("zw"), kXY("xy"), kMirrorX("mirror_x");
  if (op == kZW) return {q.x, q.y, -q.z, -q.w};
  if (op == kXY) return {-q.x, -q.y, q.z, q.w};
  if (op == kMirrorX) return {q.z, q.w, q.x, q.y};
  return q;
}

CharBones::Value Mirrored(const CharBones::Value& value, CharBones::Type type, Symbol op) {
  if (type == CharBones::kPos) return MirroredPosition(std::get<Vector3>(value), op);
  if (type == CharBones::kQuat) return MirroredRotation(std::get<Vtn::Quat>(value), op);
  return value;
}

}  // namespace

DataNode CharMirror::Handle(DataArray* msg, bool warn) {
  return MessageTable<CharMirror>::DispatchToBases<CharWeightable>(*this, msg, warn);
}

bool CharMirror::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<CharMirror> kProperties{
      {"servo", &CharMirror::mServo, &CharMirror::SetServo},
      {"mirror_servo", &CharMirror::mMirrorServo, &CharMirror::SetMirrorServo},
  };
  return kProperties.Sync<CharWeightable>(*this, value, path, index, op);
}

void CharMirror::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  CharWeightable::Copy(from, type);
  const auto* source = dynamic_cast<const CharMirror*>(from);
  if (!source) return;
  SetMirrorServo(source->mMirrorServo);
  SetServo(source->mServo);
}

void CharMirror::Save(BinStream& out) {
  out << kRevision;
  Vtn::Object::Save(out);
  CharWeightable::Save(out);
  out << mMirrorServo << mServo;
}

void CharMirror::Load(BinStream& in) {
  in.Skip(sizeof kRevision);
  Vtn::Object::Load(in);
  CharWeightable::Load(in);
  in >> mMirrorServo >> mServo;
  SyncBones();
}

void CharMirror::SetServo(CharServoBone* servo) {
  if (servo == mServo) return;
  mServo = servo;
  SyncBones();
}

void CharMirror::SetMirrorServo(CharServoBone* servo) {
  if (servo == mMirrorServo) return;
  mMirrorServo = servo;
  SyncBones();
}

void CharMirror::SyncBones() {
  mBones.ClearBones();
  mOps.clear();
  const DataArray* mappings = TypeDef() ? TypeDef()->FindArray("mappings", false) : nullptr;
  if (!mServo || !mMirrorServo || !mappings) return;

  std::vector<CharBones::Bone> bones;
  for (int i = 1; i < mappings->Size(); ++i) bones.push_back({mappings->Array(i)->Sym(0)});
  mBones.AddBones(bones);
  for (const CharBones::Channel& channel : mBones.Channels()) {
    const DataArray* mapping = mappings->FindArray(channel.name);
    mOps.push_back({mapping->Sym(1), mapping->Size() > 2 ? mapping->Sym(2) : Symbol()});
  }
}

void CharMirror::PollDeps(std::list<Vtn::Object*>&, std::list<Vtn::Object*>& change) {
  change.push_back(mServo);
}

void CharMirror::Poll() {
  const float weight = Weight();
  if (weight == 0 || !mServo || !mMirrorServo) return;

  // All is read before anything is scaled down, for the two servos may be one.
  for (size_t i = 0; i < mOps.size(); ++i) {
    CharBones::Channel& channel = mBones.Channels()[i];
    const CharBones::Channel* source = mMirrorServo->FindChannel(mOps[i].source);
    if (source && source->value.index() == channel.value.index()) {
      channel.value = Mirrored(source->value, channel.type, mOps[i].op);
    }
  }
  mBones.ScaleDown(*mServo, 1 - weight);
  mBones.ScaleAdd(*mServo, weight);
}
