#pragma once

#include <array>
#include <cstdint>

/// The plain values that the graphics layer takes. Screen positions have their origin at the top
/// left; view space has x to the right, y up and looks along -z.
namespace platform::gpu {

struct Color {
  uint8_t red = 0;
  uint8_t green = 0;
  uint8_t blue = 0;
  uint8_t alpha = 0;

  bool operator==(const Color&) const = default;
};

inline constexpr Color kBlack{0, 0, 0, 255};
inline constexpr Color kWhite{255, 255, 255, 255};

struct Size {
  int width = 0;
  int height = 0;

  int Area() const { return width * height; }
  bool operator==(const Size&) const = default;
};

struct Rect {
  float x = 0;
  float y = 0;
  float width = 0;
  float height = 0;
};

/// A rectangle of a surface's logical units, and the part of the depth buffer's range to use.
struct Viewport {
  Rect area;
  float nearDepth = 0;
  float farDepth = 1;
};

/// Matrices are indexed [row][column] and multiply column vectors.
using MatrixRow = std::array<float, 4>;
using Matrix34 = std::array<MatrixRow, 3>;
/// As a projection, it maps the near plane to depth -1 and the far plane to depth 0.
using Matrix44 = std::array<MatrixRow, 4>;

inline constexpr Matrix34 kIdentity{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}}};

/// Maps (0, 0) to the viewport's top left and `size` to its bottom right. z = 0 is nearest.
constexpr Matrix44 ScreenProjection(Size size) {
  constexpr float kDepthRange = 100;
  return {{{2.0f / static_cast<float>(size.width), 0, 0, -1},
           {0, -2.0f / static_cast<float>(size.height), 0, 1},
           {0, 0, 1 / kDepthRange, -1},
           {0, 0, 0, 1}}};
}

struct Vertex {
  std::array<float, 3> position{};
  std::array<float, 3> normal{};
  std::array<float, 2> uv{};
  Color color = kWhite;
};

/// The corners of `area`, counter-clockwise from the top left, showing the part `uv` of a texture.
constexpr std::array<Vertex, 4> MakeQuad(const Rect& area, const Rect& uv = {0, 0, 1, 1}) {
  const auto corner = [&](float across, float down) {
    return Vertex{.position = {area.x + across * area.width, area.y + down * area.height, 0},
                  .uv = {uv.x + across * uv.width, uv.y + down * uv.height}};
  };
  return {corner(0, 0), corner(0, 1), corner(1, 1), corner(1, 0)};
}

inline constexpr int kMaxLights = 3;

struct Light {
  Color color;
  /// Multiplies the colour.
  float intensity = 1;
  /// In view space. A directional light stands very far away.
  std::array<float, 3> position{};
  /// Where lights are attenuated, brightness falls with the square of distance and is half here.
  float halfDistance = 1;
};

/// Linear in the distance in front of the eye.
struct Fog {
  float start = 0;
  float end = 1;
  Color color;
};

enum class DepthMode : uint8_t { kOff, kTest, kTestAndWrite, kWrite };

/// What a pixel becomes, given its own colour `s` with alpha `a` and the surface's colour `d`.
enum class Blend : uint8_t {
  kKeep,           ///< d
  kReplace,        ///< s
  kAdd,            ///< s + d
  kAlpha,          ///< s a + d (1 - a)
  kAlphaAdd,       ///< s a + d
  kSubtract,       ///< d - s
  kMultiply,       ///< s d
  kPremultiplied,  ///< s + d (1 - a)
};

enum class Wrap : uint8_t { kClamp, kRepeat };
enum class Filter : uint8_t { kSmooth, kNearest };

}  // namespace platform::gpu
