#include "engine/char/skeleton/CharBones.h"

#include <algorithm>
#include <array>

#include "engine/system/Debug.h"

namespace {

constexpr std::array<std::string_view, CharBones::kNumTypes> kSuffixes{".pos",  ".scale", ".quat",
                                                                       ".rotx", ".roty",  ".rotz"};

bool ComesBefore(const CharBones::Channel& a, const CharBones::Channel& b) {
  return a.type != b.type ? a.type < b.type : a.name < b.name;
}

}  // namespace

CharBones::Type CharBones::TypeOf(Symbol channel) {
  const auto suffix = std::ranges::find_if(
      kSuffixes, [channel](std::string_view text) { return channel.View().ends_with(text); });
  return static_cast<Type>(suffix - kSuffixes.begin());
}

Symbol CharBones::ChannelName(std::string_view bone, Type type) {
  return Symbol(String(bone.substr(0, bone.rfind('.'))).append(kSuffixes[type]));
}

CharBones::Value CharBones::ZeroValue(Type type) {
  if (type == kPos || type == kScale) return Vector3{};
  if (type == kQuat) return Vtn::Quat{0, 0, 0, 0};
  return 0.0f;
}

void CharBones::ClearBones() {
  mChannels.clear();
  LayoutChanged();
}

void CharBones::AddBones(std::span<const Bone> bones) {
  const size_t oldSize = mChannels.size();
  for (const Bone& bone : bones) {
    if (FindChannel(bone.name)) continue;
    const Type type = TypeOf(bone.name);
    if (type == kNumTypes) {
      Warn("%s is not the name of a bone channel", bone.name);
      continue;
    }
    Channel channel{bone.name, type, bone.weight, ZeroValue(type)};
    ChannelAdded(channel);
    mChannels.insert(std::ranges::lower_bound(mChannels, channel, ComesBefore), channel);
  }
  if (mChannels.size() != oldSize) LayoutChanged();
}

CharBones::Channel* CharBones::FindChannel(Symbol name) {
  const auto channel = std::ranges::find(mChannels, name, &Channel::name);
  return channel == mChannels.end() ? nullptr : &*channel;
}

void CharBones::Zero() {
  for (Channel& channel : mChannels) {
    channel.weight = 0;
    channel.value = ZeroValue(channel.type);
  }
}

void CharBones::ScaleDown(CharBones& other, float factor) const {
  ForEachShared(other, [factor](size_t, Channel& channel) {
    channel.weight *= factor;
    std::visit([factor](auto& value) { value = value * factor; }, channel.value);
  });
}

void CharBones::ScaleAdd(CharBones& other, float factor) const {
  ForEachShared(other, [&](size_t index, Channel& channel) {
    channel.weight += mChannels[index].weight * factor;
    Accumulate(channel, mChannels[index].value, factor);
  });
}

void CharBones::Accumulate(Channel& channel, const Value& value, float factor) {
  if (auto* quat = std::get_if<Vtn::Quat>(&channel.value)) {
    *quat = *quat + Aligned(std::get<Vtn::Quat>(value), *quat) * factor;
  } else if (auto* vector = std::get_if<Vector3>(&channel.value)) {
    *vector += std::get<Vector3>(value) * factor;
  } else {
    std::get<float>(channel.value) += std::get<float>(value) * factor;
  }
}
