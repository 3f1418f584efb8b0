#pragma once

#include <array>
#include <cstdint>

/// Describes, as plain data, how vertices and textures become the colour of a pixel. The device
/// generates one shader program for each description it meets and keeps it.
namespace platform::gpu {

inline constexpr int kMaxChannels = 2;
inline constexpr int kMaxStages = 5;
inline constexpr int kMaxTexCoords = 5;
inline constexpr int kMaxMaps = 5;

enum class ColorSource : uint8_t { kMaterial, kVertex };

/// A colour worked out for each vertex. With neither `ambient` nor `lights` it is unlit.
struct Channel {
  ColorSource color = ColorSource::kMaterial;
  ColorSource alpha = ColorSource::kMaterial;
  bool ambient = false;
  bool lights = false;

  bool operator==(const Channel&) const = default;
};

/// What a texture coordinate is made from. All but `kUv` go through the coordinate's matrix.
enum class TexGen : uint8_t {
  kUv,
  kTransformedUv,  ///< (u, v, 1, 1)
  kNormal,         ///< (x, y, z, 1) in the model's space
  kViewPosition,   ///< (x, y, z, 1) in view space
};

/// What a stage sees of a texel. The last two fill all four components with one value.
enum class Swizzle : uint8_t {
  kNone,
  kPremultiplied,  ///< its colour times its alpha
  kGreen,
  kLuma,
};

enum class Input : uint8_t {
  kZero,
  kOne,
  kPrevious,
  kPreviousAlpha,
  kTexture,
  kChannel,
  kConstant,
};

/// (base ± left × right) × scale, clamped to 0..1.
struct Formula {
  Input left = Input::kPrevious;
  Input right = Input::kOne;
  Input base = Input::kZero;
  bool subtract = false;
  uint8_t scale = 1;

  constexpr Formula Plus(Input addend) const { return {left, right, addend, false, scale}; }
  constexpr Formula TakenFrom(Input minuend) const { return {left, right, minuend, true, scale}; }
  constexpr Formula Scaled(uint8_t factor) const { return {left, right, base, subtract, factor}; }
  bool operator==(const Formula&) const = default;
};

constexpr Formula Just(Input input) { return {input}; }
constexpr Formula Product(Input left, Input right) { return {left, right}; }

/// One step from the previous stage's colour to the next. Each stage has a constant of its own.
struct Stage {
  Formula color;
  Formula alpha;
  uint8_t channel = 0;
  uint8_t map = 0;
  uint8_t texCoord = 0;
  Swizzle swizzle = Swizzle::kNone;

  bool operator==(const Stage&) const = default;
};

struct Shading {
  std::array<Channel, kMaxChannels> channels{};
  std::array<TexGen, kMaxTexCoords> texGens{};
  std::array<Stage, kMaxStages> stages{};
  uint8_t numTexGens = 0;
  uint8_t numStages = 0;

  /// Each gives the number of what it added.
  constexpr uint8_t AddTexGen(TexGen source) {
    texGens.at(numTexGens) = source;
    return numTexGens++;
  }
  constexpr uint8_t AddStage(const Stage& stage) {
    stages.at(numStages) = stage;
    return numStages++;
  }

  /// Every pixel takes the colour of its vertices.
  static constexpr Shading VertexColor() {
    Shading shading{.channels = {Channel{ColorSource::kVertex, ColorSource::kVertex}}};
    shading.AddStage({Just(Input::kChannel), Just(Input::kChannel)});
    return shading;
  }

  bool operator==(const Shading&) const = default;
};

}  // namespace platform::gpu
