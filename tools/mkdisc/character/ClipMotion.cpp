#include "mkdisc/character/ClipMotion.h"

#include <algorithm>
#include <map>

#include "engine/char/skeleton/CharBones.h"
#include "engine/math/Rotation.h"
#include "engine/os/MathStream.h"
#include "engine/os/stream/MemStream.h"
#include "mkdisc/scene/ValueReaders.h"

namespace mkdisc {
namespace {

constexpr int kSamplesPerFrame = 12;

/// One part of a channel's movement, as a function of the frame.
using Term = std::function<Vector3(float frame)>;

struct Key {
  float frame = 0;
  Vector3 value;
};

/// The shape of one cycle, which runs from 0 to 1. Null for an unknown name.
float (*FindRhythm(Symbol name))(float) {
  if (name == "wave") return [](float cycle) { return std::sin(kTwoPi * cycle); };
  if (name == "pulse") return [](float cycle) { return (1 + std::cos(kTwoPi * cycle)) / 2; };
  if (name == "bounce") return [](float cycle) { return std::abs(std::sin(kPi * cycle)); };
  return nullptr;
}

Vector3 Eased(const std::vector<Key>& keys, float frame) {
  const auto next = std::ranges::upper_bound(keys, frame, {}, &Key::frame);
  if (next == keys.begin()) return next->value;
  const Key& last = *std::prev(next);
  if (next == keys.end()) return last.value;
  const float t = (frame - last.frame) / (next->frame - last.frame);
  return Interp(last.value, next->value, SmoothStep(t));
}

Term ReadKeys(DataArray* source) {
  std::vector<Key> keys;
  for (int i = 1; i < source->Size(); ++i) {
    const DataArrayPtr key = source->Array(i);
    keys.push_back({key->Float(0), ReadVector3({key, 1})});
  }
  if (keys.empty() || !std::ranges::is_sorted(keys, {}, &Key::frame)) {
    ScriptError(source, "Expected keys (frame x y z) in the order of their frames");
    keys.assign(1, {});
  }
  return [keys](float frame) { return Eased(keys, frame); };
}

Term ReadTerm(DataArray* source) {
  if (source->Sym(0) == "keys") return ReadKeys(source);
  if (source->Sym(0) == "at") return [value = ReadVector3({source, 1})](float) { return value; };
  const auto rhythm = FindRhythm(source->Sym(0));
  if (!rhythm || source->Float(1) <= 0) {
    ScriptError(source, "Expected at, keys, or wave, pulse or bounce with a period above 0");
    return [](float) { return Vector3{}; };
  }
  return [rhythm, period = source->Float(1), start = source->Float(2),
          size = ReadVector3({source, 3})](float frame) {
    return size * rhythm((frame - start) / period);
  };
}

/// Rotations are given in degrees, and a single one by the angle about its own axis.
void WriteValue(BinStream& out, CharBones::Type type, const Vector3& value) {
  if (type == CharBones::kPos || type == CharBones::kScale) {
    out << value;
  } else if (type == CharBones::kQuat) {
    out << Vtn::Quat::FromEuler(value * kRadiansPerDegree);
  } else {
    out << value[type - CharBones::kRotX] * kRadiansPerDegree;
  }
}

/// The terms of each channel. A channel that is named again gains more.
std::map<Symbol, std::vector<Term>> ReadMotion(DataArray* source) {
  std::map<Symbol, std::vector<Term>> motion;
  for (int i = 0; i < source->Size(); ++i) {
    const DataArrayPtr entry = source->Array(i);
    const Symbol channel(entry->Str(0));
    if (CharBones::TypeOf(channel) == CharBones::kNumTypes) {
      ScriptError(entry, "%s is not the name of a bone channel", channel);
      continue;
    }
    std::vector<Term>& terms = motion[channel];
    for (int term = 1; term < entry->Size(); ++term) terms.push_back(ReadTerm(entry->Array(term)));
  }
  return motion;
}

float FrameField(const ComputedField& field, Symbol name) {
  const DataArrayPtr values = field.Get(name);
  return values->Size() > 0 ? values->Float(0) : 0;
}

}  // namespace

void SetClipMotion(ComputedField& field) {
  const auto motion = ReadMotion(field.Args());
  CharBones bones;
  for (const auto& [name, terms] : motion) bones.AddBones(std::array{CharBones::Bone{name}});

  const float start = FrameField(field, "start_frame");
  const float length = std::max(0.0f, FrameField(field, "end_frame") - start);
  const int steps = TruncateToInt(std::ceil(length * kSamplesPerFrame));
  MemStream samples;
  for (int step = 0; step <= steps; ++step) {
    const float frame = step == 0 ? start : start + length * step / steps;
    for (const CharBones::Channel& channel : bones.Channels()) {
      Vector3 value;
      for (const Term& term : motion.at(channel.name)) value += term(frame);
      WriteValue(samples, channel.type, value);
    }
  }

  const DataArrayPtr names = DataArray::New();
  for (const CharBones::Channel& channel : bones.Channels()) names->Append(channel.name);
  field.Set("channels", names);
  field.Set("num_samples", DataArray::Of({steps + 1}));
  field.SetBytes("samples", samples.Bytes());
}

}  // namespace mkdisc
