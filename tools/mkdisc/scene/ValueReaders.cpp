#include "mkdisc/scene/ValueReaders.h"

#include <charconv>

#include "engine/math/Rotation.h"

namespace mkdisc {
namespace {

constexpr size_t kNumbersInTransform = 12;

Vtn::Matrix3 ReadRotation(const Values& degrees) {
  return MakeRotMatrix(ReadVector3(degrees) * kRadiansPerDegree);
}

Vector3 ReadScale(const Values& values) {
  if (values.nodes.size() != 1) return ReadVector3(values);
  const float scale = values.nodes[0].Float(values.source);
  return {scale, scale, scale};
}

void AppendHex(std::string_view text, const DataArray* where, std::vector<uint8_t>& bytes) {
  String digits(text);
  std::erase_if(digits, [](char c) { return c <= ' '; });
  for (size_t i = 0; i < digits.size(); i += 2) {
    const char* pair = digits.c_str() + i;
    if (std::from_chars(pair, pair + 2, bytes.emplace_back(), 16).ptr != pair + 2) {
      return ScriptError(where, "\"%s\" is not pairs of hexadecimal digits", text);
    }
  }
}

}  // namespace

DataNode ReadOne(const Values& values, const DataNode& fallback) {
  if (values.nodes.size() > 1) ScriptError(values.source, "Expected one value");
  return values.nodes.empty() ? fallback : values.nodes[0];
}

int ReadInteger(const Values& values) {
  const DataNode value = ReadOne(values, 0);
  const int integer = value.Int(values.source);
  if (value.Type() == kDataFloat && value != integer)
    ScriptError(values.source, "Expected a whole number");
  return integer;
}

std::vector<float> ReadFloats(const Values& values, size_t count) {
  std::vector<float> numbers;
  for (const DataNode& node : values.nodes) numbers.push_back(node.Float(values.source));
  if (!numbers.empty() && numbers.size() != count) {
    ScriptError(values.source, "Expected %d numbers, not %d", count, numbers.size());
  }
  numbers.resize(count);
  return numbers;
}

Vector3 ReadVector3(const Values& values) {
  const std::vector<float> v = ReadFloats(values, 3);
  return {v[0], v[1], v[2]};
}

Vtn::Color ReadColor(const Values& values) {
  if (values.nodes.empty()) return {1, 1, 1, 1};
  std::vector<float> channels;
  if (const std::string_view text = values.nodes[0].LiteralText(); text.starts_with('#')) {
    std::vector<uint8_t> bytes;
    AppendHex(text.substr(1), values.source, bytes);
    for (const uint8_t byte : bytes) channels.push_back(byte / 255.0f);
    for (const DataNode& alpha : values.nodes.subspan(1)) {
      channels.push_back(alpha.Float(values.source));
    }
  } else {
    channels = ReadFloats(values, values.nodes.size());
  }
  if (channels.size() != 3 && channels.size() != 4) {
    ScriptError(values.source, "A colour has three or four channels");
  }
  channels.resize(4, 1);
  return {channels[0], channels[1], channels[2], channels[3]};
}

Vtn::Quat ReadQuat(const Values& values) {
  if (values.nodes.size() == 4) {
    const std::vector<float> q = ReadFloats(values, 4);
    return {q[0], q[1], q[2], q[3]};
  }
  Vtn::Quat quat;
  quat.Set(ReadRotation(values));
  return quat;
}

Transform ReadTransform(const Values& values) {
  if (!values.nodes.empty() && !AsEntry(values.nodes[0])) {
    const std::vector<float> n = ReadFloats(values, kNumbersInTransform);
    return {{{n[0], n[1], n[2]}, {n[3], n[4], n[5]}, {n[6], n[7], n[8]}}, {n[9], n[10], n[11]}};
  }
  Transform transform;
  Vector3 scale{1, 1, 1};
  for (const DataNode& node : values.nodes) {
    DataArray* part = AsEntry(node);
    const Symbol name = part ? part->Sym(0) : Symbol();
    if (name == "pos") {
      transform.v = ReadVector3({part, 1});
    } else if (name == "rot") {
      transform.m = ReadRotation({part, 1});
    } else if (name == "scale") {
      scale = ReadScale({part, 1});
    } else {
      ScriptError(values.source, "A transform is made of pos, rot and scale");
    }
  }
  transform.m = Scaled(transform.m, scale);
  return transform;
}

std::vector<uint8_t> ReadBytes(const Values& values) {
  std::vector<uint8_t> bytes;
  for (const DataNode& node : values.nodes) {
    if (node.Type() == kDataString) {
      AppendHex(node.LiteralText(), values.source, bytes);
    } else if (const int byte = node.Int(values.source); byte >= 0 && byte <= UINT8_MAX) {
      bytes.push_back(byte);
    } else {
      ScriptError(values.source, "%d is not a byte", byte);
    }
  }
  return bytes;
}

}  // namespace mkdisc
