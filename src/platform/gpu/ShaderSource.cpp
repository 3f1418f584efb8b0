#include <fmt/core.h>

#include <algorithm>
#include <span>

#include "platform/gpu/Program.h"

namespace platform::gpu {
namespace {

constexpr const char* kVertexHead = R"(
layout(location = 0) in vec3 aPosition;
layout(location = 1) in vec3 aNormal;
layout(location = 2) in vec2 aUv;
layout(location = 3) in vec4 aColor;

// The passes of a material must agree on depth although each has its own program.
invariant gl_Position;

vec3 ToView(vec4 v) {
  return vec3(dot(uModelView[0], v), dot(uModelView[1], v), dot(uModelView[2], v));
}

vec3 Unit(vec3 v) { return v * inversesqrt(max(dot(v, v), 1e-20)); }

vec2 TexCoord(int index, vec4 v) {
  return vec2(dot(uTexMatrices[2 * index], v), dot(uTexMatrices[2 * index + 1], v));
}

vec3 Diffuse(int index, vec3 position, vec3 normal) {
  vec4 light = uLights[2 * index + 1];
  vec3 toLight = light.xyz - position;
  float attenuation = 1.0 + light.w * dot(toLight, toLight);
  return uLights[2 * index].rgb * max(dot(normal, Unit(toLight)), 0.0) / attenuation;
}

void main() {
  vec4 position = vec4(ToView(vec4(aPosition, 1.0)), 1.0);
  float w = dot(uProjection[3], position);
  // Rows are stored from the top, and depth -1..0 becomes OpenGL's -1..1.
  gl_Position = vec4(dot(uProjection[0], position), -dot(uProjection[1], position),
                     2.0 * dot(uProjection[2], position) + w, w);
  vec3 normal = Unit(ToView(vec4(aNormal, 0.0)));
  vec3 texNormal = aNormal;
)";

constexpr const char* kReflectNormal =
    "  texNormal = normal = reflect(Unit(position.xyz), normal);\n";

constexpr const char* kFragmentHead = R"(
out vec4 oColor;

vec4 Premultiplied(vec4 texel) { return vec4(texel.rgb * texel.a, texel.a); }
vec4 Luma(vec4 texel) { return vec4(dot(texel.rgb, vec3(0.299, 0.587, 0.114))); }

void main() {
  vec4 previous = vec4(0.0);
)";

constexpr const char* kGreyVideo = "  vec3 video = texture(uMap0, vTexCoord0).rrr;\n";
constexpr const char* kColorVideo = R"(
  float cb = texture(uMap1, vTexCoord0).r;
  float cr = texture(uMap2, vTexCoord0).r;
  vec3 video = texture(uMap0, vTexCoord0).r + vec3(1.6 * (cr - 0.5),
      (154.0 - 100.0 * cb - 208.0 * cr) / 255.0, 2.0 * cb - 256.0 / 255.0);
)";
constexpr const char* kVideoLevels = "  previous = vec4(min(video, 1.0) - 16.0 / 255.0, 1.0);\n";

constexpr const char* kAlphaCut = "  if (previous.a <= uPixelTests[1].z) discard;\n";
constexpr const char* kFog = R"(
  float fog = clamp((vDistance - uPixelTests[1].x) * uPixelTests[1].y, 0.0, 1.0);
  previous.rgb = mix(previous.rgb, uPixelTests[0].rgb, fog);
)";

std::span<const Stage> Stages(const Shading& shading) {
  return {shading.stages.data(), shading.numStages};
}

bool Reads(const Stage& stage, Input input) {
  const auto reads = [input](const Formula& f) {
    return f.left == input || f.right == input || f.base == input;
  };
  return reads(stage.color) || reads(stage.alpha);
}

bool UsesChannel(const Shading& shading, int channel) {
  return std::ranges::any_of(Stages(shading), [channel](const Stage& stage) {
    return stage.channel == channel && Reads(stage, Input::kChannel);
  });
}

/// What the vertex shader hands to the fragment shader. `direction` is "out" or "in".
std::string Varyings(const ProgramKey& key, const char* direction) {
  std::string text;
  for (int channel = 0; channel < kMaxChannels; ++channel) {
    if (!UsesChannel(key.shading, channel)) continue;
    text += fmt::format("{} vec4 vChannel{};\n", direction, channel);
  }
  for (int coord = 0; coord < key.shading.numTexGens; ++coord) {
    text += fmt::format("{} vec2 vTexCoord{};\n", direction, coord);
  }
  if (key.fog) text += fmt::format("{} float vDistance;\n", direction);
  return text;
}

std::string ChannelValue(const Channel& channel) {
  const auto source = [](ColorSource s) {
    return s == ColorSource::kVertex ? "aColor" : "uColors[0]";
  };
  std::string light = channel.ambient ? "uColors[1].rgb" : channel.lights ? "0.0" : "1.0";
  for (int index = 0; channel.lights && index < kMaxLights; ++index) {
    light += fmt::format(" + Diffuse({}, position.xyz, normal)", index);
  }
  return fmt::format("vec4({}.rgb * min({}, 1.0), {}.a)", source(channel.color), light,
                     source(channel.alpha));
}

std::string TexCoordValue(TexGen source, int coord) {
  switch (source) {
    case TexGen::kTransformedUv:
      return fmt::format("TexCoord({}, vec4(aUv, 1.0, 1.0))", coord);
    case TexGen::kNormal:
      return fmt::format("TexCoord({}, vec4(texNormal, 1.0))", coord);
    case TexGen::kViewPosition:
      return fmt::format("TexCoord({}, position)", coord);
    case TexGen::kUv:
      break;
  }
  return "aUv";
}

std::string TexelValue(const Stage& stage) {
  std::string texel = fmt::format("texture(uMap{}, vTexCoord{})", stage.map, stage.texCoord);
  switch (stage.swizzle) {
    case Swizzle::kPremultiplied:
      return "Premultiplied(" + texel + ")";
    case Swizzle::kGreen:
      return texel + ".gggg";
    case Swizzle::kLuma:
      return "Luma(" + texel + ")";
    case Swizzle::kNone:
      break;
  }
  return texel;
}

std::string InputValue(Input input, const Stage& stage, int index) {
  switch (input) {
    case Input::kOne:
      return "vec4(1.0)";
    case Input::kPrevious:
      return "previous";
    case Input::kPreviousAlpha:
      return "previous.aaaa";
    case Input::kTexture:
      return fmt::format("texel{}", index);
    case Input::kChannel:
      return fmt::format("vChannel{}", stage.channel);
    case Input::kConstant:
      return fmt::format("uConstants[{}]", index);
    case Input::kZero:
      break;
  }
  return "vec4(0.0)";
}

/// Leaves out what cannot change the result, since a software renderer pays for every operation.
std::string FormulaValue(const Formula& formula, const Stage& stage, int index) {
  const auto value = [&](Input input) { return InputValue(input, stage, index); };
  const std::string product = value(formula.left) + " * " + value(formula.right);
  if (formula.base == Input::kZero && !formula.subtract && formula.scale == 1) return product;
  return fmt::format("clamp(({} {} {}) * {}.0, 0.0, 1.0)", value(formula.base),
                     formula.subtract ? '-' : '+', product, formula.scale);
}

std::string StageCode(const Stage& stage, int index) {
  std::string text;
  if (Reads(stage, Input::kTexture)) {
    text = fmt::format("  vec4 texel{} = {};\n", index, TexelValue(stage));
  }
  return text + fmt::format("  previous = vec4(({}).rgb, ({}).a);\n",
                            FormulaValue(stage.color, stage, index),
                            FormulaValue(stage.alpha, stage, index));
}

}  // namespace

std::string VertexShaderSource(const ProgramKey& key) {
  const Shading& shading = key.shading;
  std::string text = Varyings(key, "out") + kVertexHead;
  if (key.reflectNormals) text += kReflectNormal;
  for (int channel = 0; channel < kMaxChannels; ++channel) {
    if (!UsesChannel(shading, channel)) continue;
    text += fmt::format("  vChannel{} = {};\n", channel, ChannelValue(shading.channels[channel]));
  }
  for (int coord = 0; coord < shading.numTexGens; ++coord) {
    text +=
        fmt::format("  vTexCoord{} = {};\n", coord, TexCoordValue(shading.texGens[coord], coord));
  }
  if (key.fog) text += "  vDistance = -position.z;\n";
  return text + "}\n";
}

std::string FragmentShaderSource(const ProgramKey& key) {
  std::string text = Varyings(key, "in");
  for (int map = 0; map < kMaxMaps; ++map) text += fmt::format("uniform sampler2D uMap{};\n", map);
  text += kFragmentHead;
  if (key.video != ProgramKey::Video::kNone) {
    text += key.video == ProgramKey::Video::kColor ? kColorVideo : kGreyVideo;
    text += kVideoLevels;
  }
  for (int index = 0; const Stage& stage : Stages(key.shading)) text += StageCode(stage, index++);
  if (key.alphaCut) text += kAlphaCut;
  if (key.fog) text += kFog;
  return text + "  oColor = previous;\n}\n";
}

}  // namespace platform::gpu
