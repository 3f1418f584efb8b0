#include "engine/rnd/texture/Dxt1.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "engine/rnd/texture/RndBitmap.h"

namespace {

using Palette = std::array<Rgba, 4>;

constexpr int kChoicesAt = 4;

constexpr int ChoiceShift(int pixel) { return 2 * (kTileSide - 1 - pixel % kTileSide); }

constexpr uint16_t Pack565(Rgba c) { return (c.r >> 3) << 11 | (c.g >> 2) << 5 | c.b >> 3; }

/// The low bits stay zero.
constexpr Rgba Unpack565(uint16_t c) {
  return {uint8_t(c >> 8 & 0xF8), uint8_t(c >> 3 & 0xFC), uint8_t(c << 3 & 0xF8), kOpaqueAlpha};
}

/// `weight` parts of a to one part of b.
Rgba Mix(Rgba a, int weight, Rgba b) {
  const auto mix = [&](int x, int y) { return uint8_t((weight * x + y) / (weight + 1)); };
  return {mix(a.r, b.r), mix(a.g, b.g), mix(a.b, b.b), kOpaqueAlpha};
}

Palette DecompressPaletteDXT1(uint16_t color0, uint16_t color1, bool allowTransparent) {
  const Rgba a = Unpack565(color0);
  const Rgba b = Unpack565(color1);
  if (color0 > color1 || !allowTransparent) return {a, b, Mix(a, 2, b), Mix(b, 2, a)};
  const Rgba middle = Mix(a, 1, b);
  return {a, b, middle, {middle.r, middle.g, middle.b, 0}};
}

/// The two colours of a tile's block, the greater first.
std::pair<uint16_t, uint16_t> FindPaletteColors(const PixelTile& tile) {
  Rgba darkest;
  Rgba brightest;
  int least = INT32_MAX;
  int most = 0;
  for (const Rgba pixel : tile) {
    const int brightness = pixel.r * pixel.r + pixel.g * pixel.g + pixel.b * pixel.b;
    if (brightness < least) {
      least = brightness;
      darkest = pixel;
    } else if (brightness > most) {
      most = brightness;
      brightest = pixel;
    }
  }
  const uint16_t dark = Pack565(darkest);
  const uint16_t bright = Pack565(brightest);
  return {std::max(dark, bright), std::min(dark, bright)};
}

int FitToPalette(Rgba pixel, const Palette& palette) {
  const auto distance = [&](Rgba entry) {
    return std::abs(entry.r - pixel.r) + std::abs(entry.g - pixel.g) + std::abs(entry.b - pixel.b);
  };
  return std::ranges::min_element(palette, {}, distance) - palette.begin();
}

void CompressTile(const PixelTile& tile, uint8_t* block) {
  const auto [color0, color1] = FindPaletteColors(tile);
  const Palette palette = DecompressPaletteDXT1(color0, color1, false);
  std::array<uint8_t, kDxt1BlockBytes> bytes{uint8_t(color0 >> 8), uint8_t(color0),
                                             uint8_t(color1 >> 8), uint8_t(color1)};
  for (int i = 0; i < std::ssize(tile); ++i) {
    bytes[kChoicesAt + i / kTileSide] |= FitToPalette(tile[i], palette) << ChoiceShift(i);
  }
  std::ranges::copy(bytes, block);
}

/// A compressed pattern has no holes: its alpha comes only from its alpha bitmap.
PixelTile ReadPatternTile(const RndBitmap& source, int x, int y) {
  PixelTile tile = source.ReadTile(x, y);
  if (source.IsCompressed() && !source.AlphaDxt()) {
    for (Rgba& pixel : tile) pixel = pixel.a ? pixel : Rgba{0, 0, 0, kOpaqueAlpha};
  }
  return tile;
}

/// The mask over one tile of `source`; black, which masks nothing, where there is none.
PixelTile DecompressMaskTile(const RndBitmap& mask, const RndBitmap& source, int x, int y) {
  PixelTile tile;
  for (int i = 0; i < std::ssize(tile); ++i) {
    const int64_t column = x + i % kTileSide;
    const int64_t row = y + i / kTileSide;
    const Rgba pixel = mask.PixelColor(column * mask.Width() / source.Width(),
                                       row * mask.Height() / source.Height());
    if (pixel.a || !mask.IsCompressed()) tile[i] = pixel;
  }
  return tile;
}

uint8_t TintChannel(uint8_t value, float tint, uint8_t mask) {
  constexpr float kJustUnder256 = 255.999f;
  const float masked = (1 - mask / 255.0f) * tint + mask / 255.0f;
  return std::clamp(TruncateToInt(value / 255.0f * masked * kJustUnder256), 0, 255);
}

void CompositeTwoColorTile(PixelTile& tile, const PixelTile& mask, const Vtn::Color& a,
                           const Vtn::Color& b) {
  for (size_t i = 0; i < tile.size(); ++i) {
    Rgba& pixel = tile[i];
    const Vtn::Color tint = Interp(a, b, pixel.a / 255.0f);
    pixel = {TintChannel(pixel.r, tint.r, mask[i].r), TintChannel(pixel.g, tint.g, mask[i].g),
             TintChannel(pixel.b, tint.b, mask[i].b), kOpaqueAlpha};
  }
}

}  // namespace

PixelTile DecompressTileDXT1(const uint8_t* block, bool allowTransparent) {
  const Palette palette =
      DecompressPaletteDXT1(block[0] << 8 | block[1], block[2] << 8 | block[3], allowTransparent);
  PixelTile tile;
  for (int i = 0; i < std::ssize(tile); ++i) {
    tile[i] = palette[block[kChoicesAt + i / kTileSide] >> ChoiceShift(i) & 3];
  }
  return tile;
}

void FastDXT1Compress(const RndBitmap& source, RndBitmap& compressed) {
  for (int y = 0; y < source.Height(); y += kTileSide) {
    for (int x = 0; x < source.Width(); x += kTileSide) {
      if (uint8_t* block = compressed.FindBlock(x, y)) CompressTile(source.ReadTile(x, y), block);
    }
  }
}

void CompositeTwoColor(const RndBitmap& source, const RndBitmap& mask, const Vtn::Color& a,
                       const Vtn::Color& b, RndBitmap& result) {
  for (int y = 0; y < source.Height(); y += kTileSide) {
    for (int x = 0; x < source.Width(); x += kTileSide) {
      PixelTile tile = ReadPatternTile(source, x, y);
      CompositeTwoColorTile(tile, DecompressMaskTile(mask, source, x, y), a, b);
      for (int i = 0; i < std::ssize(tile); ++i) {
        result.SetPixelColor(x + i % kTileSide, y + i / kTileSide, tile[i]);
      }
    }
  }
}
