#include "engine/char/motion/CharIKMidi.h"

#include <algorithm>

#include "engine/char/skeleton/CharWeightable.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/obj/PropertyTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/scene/RndTransformable.h"

namespace {

constexpr int32_t kRevision = 5;

// In beats. They are doubles, so a script's 0.2 counts as longer.
constexpr double kShortestGlide = 0.1;
constexpr double kShortestBlendedGlide = 0.2;

float Ease(float fraction) { return 0.5f - 0.5f * Cosine(kPi * fraction); }

}  // namespace

DataNode CharIKMidi::Handle(DataArray* msg, bool warn) {
  static const MessageTable<CharIKMidi> kMessages{
      {"new_spot", &CharIKMidi::OnNewSpot},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

bool CharIKMidi::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<CharIKMidi> kProperties{
      {"bone", &CharIKMidi::mBone},
      {"anim_blend_weightable", &CharIKMidi::mAnimBlendWeightable},
      {"anim_blend_max", &CharIKMidi::mAnimBlendMax},
      {"cur_spot", &CharIKMidi::mCurSpot,
       [](CharIKMidi& self, RndTransformable* spot) { self.NewSpot(spot, 0); }},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void CharIKMidi::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  const auto* source = dynamic_cast<const CharIKMidi*>(from);
  if (!source) return;
  mBone = source->mBone;
  mAnimBlendWeightable = source->mAnimBlendWeightable;
  mAnimBlendMax = source->mAnimBlendMax;
}

void CharIKMidi::Save(BinStream& out) {
  out << kRevision;
  Vtn::Object::Save(out);
  out << mBone << mAnimBlendWeightable << mAnimBlendMax;
}

void CharIKMidi::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  Vtn::Object::Load(in);
  in >> mBone;
  if (rev < 3) ObjPtrList<RndTransformable>(this).Load(in);
  if (rev == 2 || rev == 3) in.ReadString();
  if (rev >= 5) in >> mAnimBlendWeightable >> mAnimBlendMax;
}

void CharIKMidi::Enter() {
  mCurSpot = nullptr;
  mNewSpot = nullptr;
  mSpotChanged = false;
  mFraction = mFractionPerBeat = 0;
  mStartOffset = mBlendOffset = {};
  RndPollable::Enter();
}

void CharIKMidi::PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) {
  change.push_back(mBone);
  changedBy.insert(changedBy.end(), {mBone.Get(), mCurSpot.Get()});
}

void CharIKMidi::OnNewSpot(const String& name, float beats) {
  NewSpot(Dir() ? Dir()->Find<RndTransformable>(name) : nullptr, beats);
}

void CharIKMidi::NewSpot(RndTransformable* spot, float beats) {
  if (spot == mNewSpot) return;
  mNewSpot = spot;
  mSpotChanged = true;
  if (static_cast<double>(beats) <= kShortestGlide) beats = static_cast<float>(kShortestGlide);
  mFraction = 0;
  mFractionPerBeat = 1 / beats;
  mBlendWeight = 0;
  if (static_cast<double>(beats) > kShortestBlendedGlide) mBlendPerBeat = mAnimBlendMax / beats;
}

void CharIKMidi::Poll() {
  if (!mBone) return;
  if (std::exchange(mSpotChanged, false)) TakeNewSpot();
  if (!mCurSpot) return;

  const float beats = TheTaskMgr->DeltaBeat();
  mFraction = std::clamp(mFraction + mFractionPerBeat * beats, 0.0f, 1.0f);
  BlendAnim(beats);

  const float eased = Ease(mFraction);
  mBlendOffset.v = mStartOffset.v * (1 - eased);
  mBlendOffset.m = Interp(mStartOffset.m, Vtn::Matrix3{}, eased);
  mBone->SetWorldXfm(mBlendOffset * mCurSpot->WorldXfm());
}

void CharIKMidi::TakeNewSpot() {
  if (!mCurSpot) {
    mCurSpot = mBone;
    mBlendOffset = {};
  }
  if (mNewSpot) {
    mStartOffset = mBlendOffset * (mCurSpot->WorldXfm() * FastInverse(mNewSpot->WorldXfm()));
  }
  mCurSpot = mNewSpot;
}

void CharIKMidi::BlendAnim(float beats) {
  if (!(mBlendPerBeat > 0) || !mAnimBlendWeightable) return;
  mBlendWeight += (mFraction < 0.5f ? mBlendPerBeat : -mBlendPerBeat) * beats;
  mBlendWeight = std::max(std::min(mBlendWeight, mAnimBlendMax), 0.0f);
  mAnimBlendWeightable->SetWeight(mBlendWeight);
}
