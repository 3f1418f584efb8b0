#pragma once

/// A colour with opacity. Channels run from 0 to 1 and are not clamped.

#include <cstdint>

#include "engine/math/Scalar.h"

namespace Vtn {

/// Opaque white by default.
struct Color {
  float r = 1;
  float g = 1;
  float b = 1;
  float a = 1;

  /// 0xBBGGRR, as scripts see a colour. A channel outside 0 to 1 wraps round within its byte.
  int Pack() const;
  /// Takes red, green and blue from 0xBBGGRR and keeps the alpha.
  void Unpack(int packed);
  /// The same as an opaque colour.
  static Color FromPacked(int packed);

  constexpr bool operator==(const Color&) const = default;
};

}  // namespace Vtn

/// Arithmetic takes in all four channels.
constexpr Vtn::Color operator+(const Vtn::Color& x, const Vtn::Color& y) {
  return {x.r + y.r, x.g + y.g, x.b + y.b, x.a + y.a};
}
constexpr Vtn::Color operator-(const Vtn::Color& x, const Vtn::Color& y) {
  return {x.r - y.r, x.g - y.g, x.b - y.b, x.a - y.a};
}
constexpr Vtn::Color operator*(const Vtn::Color& x, const Vtn::Color& y) {
  return {x.r * y.r, x.g * y.g, x.b * y.b, x.a * y.a};
}
constexpr Vtn::Color operator*(const Vtn::Color& c, float s) {
  return {c.r * s, c.g * s, c.b * s, c.a * s};
}
constexpr Vtn::Color operator*(float s, const Vtn::Color& c) { return c * s; }
constexpr Vtn::Color& operator+=(Vtn::Color& x, const Vtn::Color& y) { return x = x + y; }
constexpr Vtn::Color& operator*=(Vtn::Color& c, float s) { return c = c * s; }

constexpr Vtn::Color WithAlpha(const Vtn::Color& c, float alpha) { return {c.r, c.g, c.b, alpha}; }

constexpr Vtn::Color Interp(const Vtn::Color& x, const Vtn::Color& y, float t) {
  return x + t * (y - x);
}
constexpr void Interp(const Vtn::Color& x, const Vtn::Color& y, float t, Vtn::Color& out) {
  out = Interp(x, y, t);
}

/// Hue, saturation and lightness run from 0 to 1; hue goes from red through green and blue.
/// MakeColor keeps the alpha. A grey has hue and saturation 0.
void MakeColor(float hue, float saturation, float lightness, Vtn::Color& out);
void MakeHSL(const Vtn::Color& color, float& hue, float& saturation, float& lightness);
