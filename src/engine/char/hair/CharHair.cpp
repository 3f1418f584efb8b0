#include "engine/char/hair/CharHair.h"

#include <algorithm>

#include "engine/char/hair/CharCollide.h"
#include "engine/char/motion/CharStage.h"
#include "engine/char/skeleton/Character.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/system/Debug.h"

namespace {

constexpr int32_t kRevision = 9;
constexpr size_t kUsualMaxShapes = 50;

bool SortCollides(const CharCollide* a, const CharCollide* b) { return a->Radius() > b->Radius(); }

}  // namespace

DataNode CharHair::Handle(DataArray* msg, bool warn) {
  static const MessageTable<CharHair> kMessages{
      {"reset", &CharHair::RequestReset},
      {"hookup", &CharHair::Hookup},
      {"set_cloth", &CharHair::SetCloth},
      {"validate", &CharHair::OnValidate},
  };
  return kMessages.Dispatch<RndPollable, Vtn::Object>(*this, msg, warn);
}

bool CharHair::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<CharHair> kProperties{
      {"stiffness", &CharHair::mStiffness}, {"torsion", &CharHair::mTorsion},
      {"inertia", &CharHair::mInertia},     {"gravity", &CharHair::mGravity},
      {"weight", &CharHair::mWeight},       {"friction", &CharHair::mFriction},
      {"min_slack", &CharHair::mMinSlack},  {"max_slack", &CharHair::mMaxSlack},
      {"strands", &CharHair::mStrands},     {"simulate", &CharHair::mSimulate},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void CharHair::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  const auto* source = dynamic_cast<const CharHair*>(from);
  if (!source) return;
  mStiffness = source->mStiffness;
  mTorsion = source->mTorsion;
  mInertia = source->mInertia;
  mGravity = source->mGravity;
  mWeight = source->mWeight;
  mFriction = source->mFriction;
  mMinSlack = source->mMinSlack;
  mMaxSlack = source->mMaxSlack;
  mStrands = source->mStrands;
  mSimulate = source->mSimulate;
}

void CharHair::Save(BinStream& out) {
  out << kRevision;
  Vtn::Object::Save(out);
  out << mStiffness << mTorsion << mInertia << mGravity << mWeight << mFriction;
  out << mMinSlack << mMaxSlack << static_cast<int32_t>(mStrands.size());
  for (const Strand& strand : mStrands) strand.Save(out);
  out << mSimulate;
}

void CharHair::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  Vtn::Object::Load(in);
  in >> mStiffness >> mTorsion >> mInertia >> mGravity >> mWeight >> mFriction;
  mMinSlack = rev >= 8 ? in.Get<float>() : 0;
  mMaxSlack = rev >= 8 ? in.Get<float>() : 0;
  mStrands.resize(in.ReadCount());
  for (Strand& strand : mStrands) strand.Load(in, rev);
  in >> mSimulate;
}

void CharHair::SetName(std::string_view name, ObjectDir* dir) {
  Vtn::Object::SetName(name, dir);
  mUsePostProcRate = dynamic_cast<Character*>(dir) || dynamic_cast<CharStage*>(dir);
}

void CharHair::PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) {
  for (const Strand& strand : mStrands) {
    changedBy.push_back(strand.Root());
    change.push_back(strand.Root());
  }
}

void CharHair::Hookup() {
  std::vector<CharCollide*> shapes;
  shapes.reserve(kUsualMaxShapes);
  for (CharCollide* shape : ObjDirItr<CharCollide>(Dir(), true)) shapes.push_back(shape);
  std::ranges::stable_sort(shapes, SortCollides);
  for (Strand& strand : mStrands) strand.Hookup(shapes);
}

void CharHair::SetCloth(bool on) {
  for (size_t i = 0; i < mStrands.size(); ++i) {
    ObjVector<Point>& points = mStrands[i].Points();
    const ObjVector<Point>& fellows = NextStrand(i).Points();
    for (size_t j = 0; j < points.size(); ++j) {
      const bool linked = on && j < fellows.size();
      points[j].sideLength =
          linked ? Distance(points[j].position, fellows[j].position) : Point::kNoLink;
    }
  }
}

void CharHair::OnValidate() const {
  for (const Strand& strand : mStrands) {
    if (!strand.Root()) {
      Warn("%s has a strand without a root", PathName(this));
      continue;
    }
    for (const Point& point : strand.Points()) {
      if (!point.bone) Warn("%s has a point without a bone", PathName(this));
    }
  }
}

void CharUtlResetHair(Character* character) {
  for (CharHair* hair : ObjDirItr<CharHair>(character, true)) hair->Enter();
}
