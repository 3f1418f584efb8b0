#include "engine/char/motion/CharStroke.h"

#include <algorithm>

#include "engine/math/Rotation.h"
#include "engine/obj/MathProperties.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/scene/RndTransformable.h"

DataNode CharStroke::Handle(DataArray* msg, bool warn) {
  static const MessageTable<CharStroke> kMessages{
      {"strike", &CharStroke::Strike},
  };
  return kMessages.Dispatch<RndPollable, Vtn::Object>(*this, msg, warn);
}

bool CharStroke::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<CharStroke> kProperties{
      {"bone", &CharStroke::mBone},     {"move", &CharStroke::mMove},
      {"turn", &CharStroke::mTurn},     {"stretch", &CharStroke::mStretch},
      {"attack", &CharStroke::mAttack}, {"release", &CharStroke::mRelease},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void CharStroke::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  const auto* source = dynamic_cast<const CharStroke*>(from);
  if (!source) return;
  mBone = source->mBone;
  mMove = source->mMove;
  mTurn = source->mTurn;
  mStretch = source->mStretch;
  mAttack = source->mAttack;
  mRelease = source->mRelease;
}

void CharStroke::Load(BinStream& in) {
  in.SkipRevision();
  Vtn::Object::Load(in);
  in >> mBone >> mMove >> mTurn >> mStretch >> mAttack >> mRelease;
}

void CharStroke::Enter() {
  mRising = false;
  mProgress = 0;
  CharPollable::Enter();
}

void CharStroke::PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) {
  changedBy.push_back(mBone);
  change.push_back(mBone);
}

// A picture may come late, so a stroke always gets all the way there before it turns back.
void CharStroke::Advance(float seconds) {
  const float duration = mRising ? mAttack : mRelease;
  const float step = duration > 0 ? seconds / duration : 1;
  mProgress = std::clamp(mProgress + (mRising ? step : -step), 0.0f, 1.0f);
  if (mProgress == 1) mRising = false;
}

void CharStroke::Poll() {
  if (!mRising && mProgress == 0) return;
  Advance(TheTaskMgr->DeltaSeconds());
  if (!mBone) return;
  const float share = SmoothStep(mProgress);
  Transform& xfm = mBone->DirtyLocalXfm();
  xfm.v += mMove * share;
  xfm.m = MakeRotMatrix(mTurn * (share * kRadiansPerDegree)) * xfm.m;
  xfm.m = Scaled(xfm.m, Vector3{1, 1, 1} + mStretch * share);
}
