#include "engine/math/Color.h"

#include <algorithm>
#include <cmath>

using Vtn::Color;

namespace {

constexpr float kByteMax = 255;
constexpr float kHueSectors = 6;

uint32_t ToByte(float channel) { return static_cast<uint8_t>(TruncateToInt(channel * kByteMax)); }

float FromByte(uint32_t bits) { return static_cast<uint8_t>(bits) / kByteMax; }

float Fraction(float value) { return value - std::floor(value); }

/// How much of a primary a hue holds: 1 within one sector of it, 0 beyond two.
float PrimaryShare(float hue, float primaryHue) {
  const float sectorsAway = std::fabs(Fraction(hue - primaryHue + 0.5f) - 0.5f) * kHueSectors;
  return std::clamp(2 - sectorsAway, 0.0f, 1.0f);
}

}  // namespace

int Color::Pack() const { return static_cast<int>(ToByte(r) | ToByte(g) << 8 | ToByte(b) << 16); }

void Color::Unpack(int packed) {
  r = FromByte(packed);
  g = FromByte(packed >> 8);
  b = FromByte(packed >> 16);
}

Color Color::FromPacked(int packed) {
  Color color;
  color.Unpack(packed);
  return color;
}

void MakeColor(float hue, float saturation, float lightness, Color& out) {
  const float chroma = saturation * (1 - std::fabs(2 * lightness - 1));
  const float darkest = lightness - chroma / 2;
  out.r = darkest + chroma * PrimaryShare(hue, 0);
  out.g = darkest + chroma * PrimaryShare(hue, 1.0f / 3);
  out.b = darkest + chroma * PrimaryShare(hue, 2.0f / 3);
}

void MakeHSL(const Color& color, float& hue, float& saturation, float& lightness) {
  const auto [darkest, brightest] = std::minmax({color.r, color.g, color.b});
  const float chroma = brightest - darkest;
  lightness = (brightest + darkest) / 2;
  hue = saturation = 0;
  if (chroma == 0) return;

  const float fullChroma = 1 - std::fabs(2 * lightness - 1);
  saturation = fullChroma == 0 ? 1 : chroma / fullChroma;
  const float sector = brightest == color.r   ? (color.g - color.b) / chroma
                       : brightest == color.g ? 2 + (color.b - color.r) / chroma
                                              : 4 + (color.r - color.g) / chroma;
  hue = Fraction(sector / kHueSectors);
}
