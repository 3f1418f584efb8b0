#pragma once

#include <span>
#include <string_view>
#include <variant>
#include <vector>

#include "engine/math/Quat.h"
#include "engine/system/Symbol.h"

/// A pose, as named channels in which clips are mixed before they reach a skeleton. A channel's
/// name is that of its bone with a suffix for its type: "bone_head.quat" turns "bone_head.mesh".
/// Channels are kept by type, and within a type by name.
class CharBones {
 public:
  /// The suffixes are ".pos", ".scale", ".quat", ".rotx", ".roty" and ".rotz".
  enum Type : int { kPos, kScale, kQuat, kRotX, kRotY, kRotZ, kNumTypes };

  /// A position or scale, a quaternion, or an angle in radians.
  using Value = std::variant<Vector3, Vtn::Quat, float>;

  struct Bone {
    Symbol name;
    float weight = 1;
  };

  struct Channel {
    Symbol name;
    Type type = kPos;
    float weight = 0;  ///< How much has been mixed in. A channel with none poses nothing.
    Value value;
  };

  /// kNumTypes for a name that has none of the suffixes.
  static Type TypeOf(Symbol channel);
  /// The channel of that type for a transform of that name.
  static Symbol ChannelName(std::string_view bone, Type type);
  static Value ZeroValue(Type type);

  virtual ~CharBones() = default;

  /// Valid until channels are added or cleared.
  std::span<Channel> Channels() { return mChannels; }
  std::span<const Channel> Channels() const { return mChannels; }
  bool Empty() const { return mChannels.empty(); }

  void ClearBones();
  /// Passes over a name that is there already, and reports one that is no channel's.
  void AddBones(std::span<const Bone> bones);

  /// These two give null when there is no such channel, and are valid as long as Channels is.
  Channel* FindChannel(Symbol name);
  /// T is the alternative of Value that the channel's type takes.
  template <class T = Vector3>
  T* FindPtr(Symbol name) {
    Channel* channel = FindChannel(name);
    return channel ? std::get_if<T>(&channel->value) : nullptr;
  }

  /// Clears every value and weight.
  void Zero();
  /// Multiplies those of the other's channels that this set has too.
  void ScaleDown(CharBones& other, float factor) const;
  /// Adds this set's channels, multiplied, into the other's of the same names.
  void ScaleAdd(CharBones& other, float factor) const;

  /// Calls `visit(index, otherChannel)` for each of this set's channels that the other has too.
  template <class Visit>
  void ForEachShared(CharBones& other, Visit visit) const {
    auto next = other.mChannels.begin();
    for (size_t i = 0; i < mChannels.size(); ++i) {
      auto match = next;
      while (match != other.mChannels.end() && match->name != mChannels[i].name) ++match;
      if (match == other.mChannels.end()) continue;
      visit(i, *match);
      next = match + 1;
    }
  }

  /// Adds `value`, multiplied, to a channel whose value is of the same kind.
  static void Accumulate(Channel& channel, const Value& value, float factor);

 protected:
  /// Called for each new channel, which starts at zero.
  virtual void ChannelAdded(Channel&) {}
  /// Called after channels have been added or cleared.
  virtual void LayoutChanged() {}

 private:
  std::vector<Channel> mChannels;
};

/// A set that is bound to no skeleton, and only holds values.
using CharBonesAlloc = CharBones;
