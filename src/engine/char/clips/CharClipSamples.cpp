#include "engine/char/clips/CharClipSamples.h"

#include <algorithm>

#include "engine/os/MathStream.h"

void CharClipSamples::Copy(const Vtn::Object* from, CopyType type) {
  CharClip::Copy(from, type);
  const auto* source = dynamic_cast<const CharClipSamples*>(from);
  if (!source) return;
  mChannels = source->mChannels;
  mBones = source->mBones;
  mNumSamples = source->mNumSamples;
  mValues = source->mValues;
}

void CharClipSamples::Load(BinStream& in) {
  in.SkipRevision();
  CharClip::Load(in);
  LoadChannels(in);
  mNumSamples = in.ReadInRange(0, INT32_MAX);
  mValues.resize(in.CheckCount(int64_t{mNumSamples} * std::ssize(mBones), sizeof(float)));
  for (size_t i = 0; i < mValues.size(); ++i) {
    mValues[i] = mChannels.Channels()[i % mBones.size()].value;
    std::visit([&in](auto& value) { in >> value; }, mValues[i]);
  }
  if (in.Fail()) ClearSamples(0, 0);
}

void CharClipSamples::LoadChannels(BinStream& in) {
  mChannels.ClearBones();
  mBones.resize(in.ReadCount(sizeof(int32_t)));
  for (CharBones::Bone& bone : mBones) {
    in >> bone.name;
    if (CharBones::TypeOf(bone.name) == CharBones::kNumTypes) in.SetFailed("unknown bone channel");
  }
  if (!in.Fail()) mChannels.AddBones(mBones);
  if (!std::ranges::equal(mBones, mChannels.Channels(), {}, &CharBones::Bone::name,
                          &CharBones::Channel::name)) {
    in.SetFailed("a clip's channels are out of order");
    mChannels.ClearBones();
    mBones.clear();
  }
}

void CharClipSamples::ClearSamples(float startFrame, float endFrame) {
  SetFrames(startFrame, endFrame);
  mNumSamples = 0;
  mValues.clear();
}

void CharClipSamples::AddSample(CharBones& pose) {
  for (const CharBones::Channel& channel : mChannels.Channels()) {
    const CharBones::Channel* posed = pose.FindChannel(channel.name);
    mValues.push_back(posed ? posed->value : channel.value);
  }
  ++mNumSamples;
}

CharClipSamples::Between CharClipSamples::Locate(float frame) const {
  const int last = mNumSamples - 1;
  const float progress = (frame - StartFrame()) / Length();
  const float position = progress > 0 ? std::min(progress, 1.0f) * static_cast<float>(last) : 0;
  const int before = std::min(TruncateToInt(position), last);
  return {before * mBones.size(), std::min(before + 1, last) * mBones.size(),
          position - static_cast<float>(before)};
}

CharBones::Value CharClipSamples::ValueAt(const Between& at, size_t channel) const {
  return std::visit(
      [&]<class T>(const T& before) -> CharBones::Value {
        return Interp(before, std::get<T>(mValues[at.after + channel]), at.fraction);
      },
      mValues[at.before + channel]);
}

void CharClipSamples::StuffBones(CharBones& bones) const { bones.AddBones(mBones); }

void CharClipSamples::ScaleDown(CharBones& bones, float factor) const {
  if (mNumSamples > 0) mChannels.ScaleDown(bones, factor);
}

void CharClipSamples::ScaleAdd(CharBones& bones, float weight, float frame, float) const {
  if (mNumSamples == 0) return;
  const Between at = Locate(frame);
  mChannels.ForEachShared(bones, [&](size_t index, CharBones::Channel& channel) {
    channel.weight += weight;
    CharBones::Accumulate(channel, ValueAt(at, index), weight);
  });
}

void CharClipSamples::RotateTo(CharBones& bones, float weight, float frame) const {
  if (mNumSamples == 0) return;
  const Between at = Locate(frame);
  mChannels.ForEachShared(bones, [&](size_t index, CharBones::Channel& channel) {
    const CharBones::Value value = ValueAt(at, index);
    if (auto* quat = std::get_if<Vtn::Quat>(&channel.value)) {
      *quat = Interp(Vtn::Quat{}, std::get<Vtn::Quat>(value), weight) * *quat;
    } else {
      CharBones::Accumulate(channel, value, weight);
    }
  });
}
