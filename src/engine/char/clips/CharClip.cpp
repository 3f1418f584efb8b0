#include "engine/char/clips/CharClip.h"

#include <algorithm>
#include <cmath>

#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"

bool CharClip::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<CharClip> kProperties{
      {"start_frame", &CharClip::StartFrame},
      {"end_frame", &CharClip::EndFrame},
      {"frames_per_second", &CharClip::mFramesPerSecond},
      {"play_flags", &CharClip::mPlayFlags},
      {"blend_width", &CharClip::mBlendWidth},
      {"beat_align", &CharClip::mBeatAlign},
  };
  return kProperties.Sync<Vtn::Object>(*this, value, path, index, op);
}

void CharClip::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  const auto* source = dynamic_cast<const CharClip*>(from);
  if (!source) return;
  SetFrames(source->mStartFrame, source->mEndFrame);
  mFramesPerSecond = source->mFramesPerSecond;
  mFlags = source->mFlags;
  mPlayFlags = source->mPlayFlags;
  mBlendWidth = source->mBlendWidth;
  mBeatAlign = source->mBeatAlign;
  mEvents = source->mEvents;
  mRelative = source->mRelative;
}

void CharClip::Load(BinStream& in) {
  in.SkipRevision();
  Vtn::Object::Load(in);
  in >> mStartFrame >> mEndFrame >> mFramesPerSecond >> mFlags >> mPlayFlags >> mBlendWidth >>
      mBeatAlign >> mRelative;
  mEvents.resize(in.ReadCount());
  for (FrameEvent& event : mEvents) in >> event.name >> event.frame;
  if (!std::isfinite(Length()) || Length() < 0) in.SetFailed("a clip ends before it starts");
}

void CharClip::SetFrames(float start, float end) {
  mStartFrame = start;
  mEndFrame = std::max(start, end);
}

std::optional<float> CharClip::EventFrame(Symbol name) const {
  const auto event = std::ranges::find(mEvents, name, &FrameEvent::name);
  return event == mEvents.end() ? std::nullopt : std::optional(event->frame);
}

void CharClip::MakeMRU() {
  static uint64_t sUses = 0;
  mLastUse = ++sUses;
}

void CharClip::BlendInto(CharBones& bones, float weight, float frame) const {
  if (mRelative) {
    mRelative->ScaleDown(bones, 1 - weight);
    mRelative->ScaleAdd(bones, weight, mRelative->StartFrame());
    RotateTo(bones, weight, frame);
  } else {
    ScaleDown(bones, 1 - weight);
    ScaleAdd(bones, weight, frame);
  }
}
