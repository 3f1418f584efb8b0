// Where each layout keeps a pixel, and how its bytes stand for a colour.

#include <algorithm>
#include <cstring>
#include <utility>

#include "engine/rnd/texture/Dxt1.h"
#include "engine/rnd/texture/RndBitmap.h"

namespace {

/// A true-colour tile holds its alpha and red pairs, and this far on its green and blue pairs.
constexpr int kSecondPlane = 32;

/// Where the channels of a 24-bit or 32-bit colour lie, from its first byte.
struct ChannelPlaces {
  int r, g, b, a;
};

ChannelPlaces PlacesOf(int bpp, uint32_t order) {
  if (order & RndBitmap::kRedFirst) return {0, 1, 2, 3};
  if (bpp == 32 && (order & RndBitmap::kTiled)) return {1, kSecondPlane, kSecondPlane + 1, 0};
  return {2, 1, 0, 3};
}

/// From a pixel's first byte to its last.
int PixelSpan(int bpp, uint32_t order) {
  return bpp == 32 ? std::max(PlacesOf(bpp, order).b + 1, 4) : (bpp + 7) / 8;
}

Rgba ReadColor(const uint8_t* bytes, int bpp, uint32_t order) {
  if (bpp == 16) {
    const int v = bytes[0] | bytes[1] << 8;
    Rgba color{uint8_t(v >> 7 & 0xF8), uint8_t(v >> 2 & 0xF8), uint8_t(v << 3 & 0xF8),
               uint8_t(v >> 15 ? kOpaqueAlpha : 0)};
    if (order & RndBitmap::kRedFirst) std::swap(color.r, color.b);
    return color;
  }
  const ChannelPlaces at = PlacesOf(bpp, order);
  Rgba color{bytes[at.r], bytes[at.g], bytes[at.b], kOpaqueAlpha};
  if (bpp == 32) color.a = order & RndBitmap::kHalfAlpha ? bytes[at.a] * 255 >> 7 : bytes[at.a];
  return color;
}

void WriteColor(uint8_t* bytes, int bpp, uint32_t order, Rgba color) {
  if (bpp == 16) {
    if (order & RndBitmap::kRedFirst) std::swap(color.r, color.b);
    const int v = color.a >> 7 << 15 | color.r >> 3 << 10 | color.g >> 3 << 5 | color.b >> 3;
    bytes[0] = v;
    bytes[1] = v >> 8;
    return;
  }
  const ChannelPlaces at = PlacesOf(bpp, order);
  bytes[at.r] = color.r;
  bytes[at.g] = color.g;
  bytes[at.b] = color.b;
  if (bpp == 32) bytes[at.a] = order & RndBitmap::kHalfAlpha ? (color.a + 1) >> 1 : color.a;
}

/// The place of a pixel in a swizzled block of 4 rows, counted in pixels. Each group of 8 columns
/// is spread over the block, with every other pair of rows turned by half a group.
int SwizzledPlace(int x, int y, int blockWidth) {
  const int lowerPair = y / 2 % 2;
  const int turn = 4 * (lowerPair ^ (y / 4 % 2));
  const int column = x % blockWidth;
  return ((column % 8) ^ turn) * (blockWidth / 4) + column / 8 * 2 + lowerPair +
         y % 2 * 2 * blockWidth;
}

/// The odd rows of a block lie apart from the even ones, which take this many bytes.
constexpr int kHalfBlockBytes = 32;

int64_t SplitBlock(int place, int64_t stride) {
  return place < kHalfBlockBytes ? place : place - kHalfBlockBytes + stride;
}

}  // namespace

int64_t RndBitmap::PixelOffset(int x, int y, bool& highNibble) const {
  highNibble = x & 1;
  if (mOrder & kTiled) return TiledOffset(x, y);
  if (mOrder & kSwizzled)
    return mBpp == 8 ? Swizzled8Offset(x, y) : Swizzled4Offset(x, y, highNibble);
  return int64_t{y} * mRowBytes + x * mBpp / 8;
}

int64_t RndBitmap::TiledOffset(int x, int y) const {
  const int tileWidth = mBpp >= 16 ? 4 : 8;
  const int tileHeight = mBpp == 4 ? 8 : 4;
  const int planes = mBpp == 32 ? 2 : 1;
  const int64_t tile = x / tileWidth + int64_t{mWidth / tileWidth} * (y / tileHeight);
  const int64_t place =
      tile * tileWidth * tileHeight * planes + x % tileWidth + tileWidth * (y % tileHeight);
  const int perRow = mWidth * planes;
  return place / perRow * mRowBytes + (place % perRow * mBpp >> (planes + 2));
}

int64_t RndBitmap::Swizzled8Offset(int x, int y) const {
  const int64_t block = kHalfBlockBytes * (x / 16) + int64_t{4} * mRowBytes * (y / 4);
  return block + SplitBlock(SwizzledPlace(x, y, 16), 2 * mRowBytes);
}

int64_t RndBitmap::Swizzled4Offset(int x, int y, bool& highNibble) const {
  constexpr int kPageSide = 128;
  const bool paged = mWidth > kPageSide && mHeight > kPageSide;
  const int pageX = paged ? x % kPageSide : x;
  const int pageY = paged ? y % kPageSide : y;
  const int across = 8 * (pageY / 16) + 64 * ((x - pageX) / kPageSide);
  const int down = 8 * (pageX / 32) + 2 * (y / 4 % 4) + 32 * ((y - pageY) / kPageSide);
  const int64_t stride =
      paged ? (2 * mWidth & ~0xFF) + 32 * (mHeight % kPageSide / 16) : 2 * mHeight;

  const int nibble = SwizzledPlace(x, y, 32);
  highNibble = nibble & 1;
  return 4 * across + down * stride + SplitBlock(nibble / 2, stride);
}

uint8_t* RndBitmap::FindPixel(int x, int y, int bytes, bool& highNibble) const {
  if (!Contains(x, y)) return nullptr;
  const int64_t offset = PixelOffset(x, y, highNibble);
  return offset + bytes <= PixelBytes() ? mPixels + offset : nullptr;
}

int RndBitmap::PixelIndex(int x, int y) const {
  bool high = false;
  const uint8_t* byte = FindPixel(x, y, 1, high);
  if (!byte) return 0;
  if (mBpp != 4) return *byte;
  return high ? *byte >> 4 : *byte & 0x0F;
}

void RndBitmap::SetPixelIndex(int x, int y, int index) {
  bool high = false;
  uint8_t* byte = FindPixel(x, y, 1, high);
  if (!byte) return;
  if (mBpp != 4) {
    *byte = index;
  } else {
    *byte = high ? (*byte & 0x0F) | index << 4 : (*byte & 0xF0) | (index & 0x0F);
  }
}

Rgba RndBitmap::PixelColor(int x, int y) const {
  if (!Contains(x, y)) return {};
  if (IsCompressed()) return DxtColor(x, y);
  if (HasPalette()) return PaletteColor(PixelIndex(x, y));
  if (mBpp <= 8) {
    const uint8_t grey = PixelIndex(x, y) * 255 / (NumColors() - 1);
    return {grey, grey, grey, grey};
  }
  bool high = false;
  const uint8_t* bytes = FindPixel(x, y, PixelSpan(mBpp, mOrder), high);
  return bytes ? ReadColor(bytes, mBpp, mOrder) : Rgba{};
}

void RndBitmap::SetPixelColor(int x, int y, Rgba color) {
  if (IsCompressed()) return;
  if (HasPalette()) return SetPixelIndex(x, y, NearestColor(color));
  if (mBpp <= 8) return SetPixelIndex(x, y, color.a >> (8 - mBpp));
  bool high = false;
  if (uint8_t* bytes = FindPixel(x, y, PixelSpan(mBpp, mOrder), high)) {
    WriteColor(bytes, mBpp, mOrder, color);
  }
}

int RndBitmap::PaletteOffset(int index) const {
  if (mBpp != 8 || !(mOrder & kHalfAlpha)) return index;
  constexpr int kTradedBits = 0x18;
  const int bits = index & kTradedBits;
  return bits == 0 || bits == kTradedBits ? index : index ^ kTradedBits;
}

uint8_t* RndBitmap::FindPaletteEntry(int index) const {
  if (!HasPalette() || index < 0 || index >= NumColors()) return nullptr;
  return mPalette + sizeof(Rgba) * PaletteOffset(index);
}

Rgba RndBitmap::PaletteColor(int index) const {
  const uint8_t* entry = FindPaletteEntry(index);
  return entry ? ReadColor(entry, 32, mOrder) : Rgba{};
}

void RndBitmap::SetPaletteColor(int index, Rgba color) {
  if (uint8_t* entry = FindPaletteEntry(index)) WriteColor(entry, 32, mOrder, color);
}

uint8_t* RndBitmap::FindBlock(int x, int y) const {
  if ((mOrder & kCompressionMask) != kDxt1 || !Contains(x, y)) return nullptr;
  const int64_t column = x / kTileSide;
  const int64_t row = y / kTileSide;
  // Tiled blocks come in squares of four.
  const int64_t block = mOrder & kTiled
                            ? (column / 2 + row / 2 * (mWidth / 8)) * 4 + row % 2 * 2 + column % 2
                            : column + row * (mWidth / kTileSide);
  return (block + 1) * kDxt1BlockBytes <= PixelBytes() ? mPixels + block * kDxt1BlockBytes
                                                       : nullptr;
}

PixelTile RndBitmap::ReadTile(int x, int y) const {
  PixelTile tile;
  if (!IsCompressed()) {
    for (int i = 0; i < std::ssize(tile); ++i) {
      tile[i] = PixelColor(x + i % kTileSide, y + i / kTileSide);
    }
    return tile;
  }
  if (const uint8_t* block = FindBlock(x, y)) tile = DecompressTileDXT1(block, true);
  if (const uint8_t* block = mAlpha && (mOrder & kTiled) ? mAlpha->FindBlock(x, y) : nullptr) {
    const PixelTile alpha = DecompressTileDXT1(block, false);
    for (size_t i = 0; i < tile.size(); ++i) tile[i].a = alpha[i].g;
  }
  return tile;
}

Rgba RndBitmap::DxtColor(int x, int y) const {
  const int column = x % kTileSide;
  const int row = y % kTileSide;
  return ReadTile(x - column, y - row)[row * kTileSide + column];
}

/// The usual layout is read without addressing each pixel, since whole images load through this.
PixelTile RndBitmap::ReadTileQuickly(int x, int y) const {
  const bool usual = mBpp == 32 && mOrder == kTiled && mRowBytes == PackedRowBytes(mWidth, mBpp);
  bool high = false;
  const uint8_t* bytes = usual ? FindPixel(x, y, sizeof(PixelTile), high) : nullptr;
  if (!bytes) return ReadTile(x, y);
  PixelTile tile;
  for (size_t i = 0; i < tile.size(); ++i) tile[i] = ReadColor(bytes + 2 * i, 32, kTiled);
  return tile;
}

void RndBitmap::DecodeRgba(std::span<uint8_t> out) const {
  if (out.size() < sizeof(Rgba) * mWidth * mHeight) return;
  for (int y = 0; y < mHeight; y += kTileSide) {
    for (int x = 0; x < mWidth; x += kTileSide) {
      const PixelTile tile = ReadTileQuickly(x, y);
      const size_t bytes = sizeof(Rgba) * std::min(kTileSide, mWidth - x);
      for (int row = 0; row < std::min(kTileSide, mHeight - y); ++row) {
        const size_t first = static_cast<size_t>(y + row) * mWidth + x;
        std::memcpy(&out[sizeof(Rgba) * first], &tile[row * kTileSide], bytes);
      }
    }
  }
}
