#include "engine/rnd/anim/RndAnimFilter.h"

#include <algorithm>
#include <cmath>

#include "engine/math/Rand.h"
#include "engine/math/Scalar.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/obj/PropertyTable.h"
#include "engine/rnd/anim/ReadObject.h"
#include "engine/rnd/scene/RndUtl.h"

DataNode RndAnimFilter::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RndAnimFilter> kMessages{
      {"safe_anims", &RndAnimFilter::SafeAnims},
  };
  return kMessages.Dispatch<RndAnimatable, Vtn::Object>(*this, msg, warn);
}

bool RndAnimFilter::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  using Self = RndAnimFilter;
  static const PropertyTable<Self> kProperties{
      {"anim", &Self::mAnim, &Self::SetAnim},
      {"scale", [](Self& self) { return self.mMap.scale; },
       [](Self& self, float scale) { self.mMap.scale = std::abs(scale); }},
      {"offset", [](Self& self) -> float& { return self.mMap.offset; }},
      {"period", [](Self& self) -> float& { return self.mMap.period; }},
      {"start", [](Self& self) -> float& { return self.mMap.start; }},
      {"end", [](Self& self) -> float& { return self.mMap.end; }},
      {"snap", [](Self& self) -> float& { return self.mMap.snap; }},
      {"jitter", [](Self& self) -> float& { return self.mMap.jitter; },
       [](Self& self) { self.mLastJitteredFrame = 0; }},
      {"type", [](Self& self) -> RangeType& { return self.mMap.type; }},
  };
  return kProperties.Sync<RndAnimatable>(*this, value, path, index, op);
}

void RndAnimFilter::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndAnimatable::Copy(from, type);
  const auto* source = dynamic_cast<const RndAnimFilter*>(from);
  if (!source || type == kCopyMerge) return;
  Attach(source->mAnim);
  mMap = source->mMap;
}

void RndAnimFilter::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  Vtn::Object::Load(in);
  RndAnimatable::Load(in);
  Attach(ReadObject<RndAnimatable>(in, this));
  in >> mMap.scale >> mMap.offset >> mMap.start >> mMap.end;
  if (rev >= 1) {
    in >> mMap.type >> mMap.period;
  } else {
    mMap.type = in.Get<bool>() ? kLoop : kRange;
  }
  if (rev >= 2) in >> mMap.snap >> mMap.jitter;
}

void RndAnimFilter::Attach(RndAnimatable* anim) {
  if (anim && AnimContains(anim, this)) {
    return Warn("%s can't filter %s, which plays it", PathName(this), PathName(anim));
  }
  mAnim = anim;
}

void RndAnimFilter::SetAnim(RndAnimatable* anim) {
  Attach(anim);
  if (!anim || mAnim != anim) return;
  SetRate(anim->GetRate());
  mMap.start = anim->StartFrame();
  mMap.end = anim->EndFrame();
}

void RndAnimFilter::ListAnimChildren(std::vector<RndAnimatable*>& children) const {
  if (mAnim) children.push_back(mAnim);
}

float RndAnimFilter::Scale() const {
  if (mMap.period != 0) return (mMap.end - mMap.start) / (mMap.period * FramesPerUnit());
  return mMap.end < mMap.start ? -mMap.scale : mMap.scale;
}

float RndAnimFilter::FrameOffset() const {
  return mMap.offset + std::max(mMap.start - mMap.end, 0.0f);
}

float RndAnimFilter::Unmapped(float frame) const {
  const float scale = Scale();
  return (frame - FrameOffset()) / (scale == 0 ? 1 : scale);
}

float RndAnimFilter::StartFrame() { return mAnim ? Unmapped(mMap.start) : 0; }

float RndAnimFilter::EndFrame() {
  const int passes = mMap.type == kBackAndForth ? 2 : 1;
  return mAnim ? Unmapped(mMap.end) * passes : 0;
}

void RndAnimFilter::SetFrame(float frame, float blend) {
  RndAnimatable::SetFrame(frame, blend);
  if (!mAnim) return;
  float mapped = frame * Scale() + FrameOffset();
  if (mMap.snap != 0) mapped = mMap.snap * TruncateToInt(mapped / mMap.snap + 0.5f);
  mAnim->SetFrame(FitToRange(Jittered(mapped)), blend);
}

float RndAnimFilter::Jittered(float frame) {
  if (mMap.jitter == 0 || frame == mLastJitteredFrame) return frame;
  mLastJitteredFrame = frame;
  return frame + RandomFloat(-mMap.jitter, mMap.jitter);
}

float RndAnimFilter::FitToRange(float frame) const {
  const auto [low, high] = std::minmax(mMap.start, mMap.end);
  const float length = high - low;
  switch (mMap.type) {
    case kRange:
      return std::clamp(frame, low, high);
    case kLoop: {
      if (length == 0) return low;
      const float into = std::fmod(frame - low, length);
      return low + (into < 0 ? into + length : into);
    }
    case kBackAndForth: {
      if (length == 0) return low;
      const int passes = TruncateToInt(std::floor((frame - low) / length));
      frame -= passes * length;
      return passes % 2 == 0 ? frame : mMap.end - (frame - mMap.start);
    }
  }
  return frame;
}

DataArrayPtr RndAnimFilter::SafeAnims(ObjectDir* dir) const {
  DataArrayPtr choices = DataArray::New();
  for (RndAnimatable* anim : ObjDirItr<RndAnimatable>(dir, true)) {
    if (!AnimContains(anim, this)) choices->Append(anim);
  }
  choices->Append(nullptr);
  return choices;
}
