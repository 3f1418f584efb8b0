#include "engine/rnd/texture/RndBitmap.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>

#include "engine/rnd/texture/Dxt1.h"

namespace {

constexpr int kPaletteEntryBytes = 4;
constexpr int kDxt1Bpp = 4;
/// Compression leaves opaque pixels a little short of 255.
constexpr int kLeastOpaqueAlpha = 253;

bool CanSwizzle(int width, int height, int bpp) {
  return height >= 16 && ((bpp == 8 && width >= 16) || (bpp == 4 && width >= 32));
}

Rgba AverageOfSquare(const RndBitmap& bitmap, int x, int y) {
  const std::array pixels{bitmap.PixelColor(x, y), bitmap.PixelColor(x + 1, y),
                          bitmap.PixelColor(x, y + 1), bitmap.PixelColor(x + 1, y + 1)};
  const auto mean = [&](uint8_t Rgba::*channel) {
    int sum = 0;
    for (const Rgba& pixel : pixels) sum += pixel.*channel;
    return static_cast<uint8_t>(sum / pixels.size());
  };
  return {mean(&Rgba::r), mean(&Rgba::g), mean(&Rgba::b), mean(&Rgba::a)};
}

template <class Visit>
void ForEachPixel(int width, int height, Visit visit) {
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) visit(x, y);
  }
}

}  // namespace

int RndBitmap::PaletteBytes(int bpp, uint32_t order) {
  return bpp > 8 || (order & (kCompressionMask | kTiled)) ? 0 : kPaletteEntryBytes << bpp;
}

void RndBitmap::Create(int width, int height, int rowBytes, int bpp, uint32_t order,
                       uint8_t* palette, uint8_t* pixels) {
  Reset();
  mWidth = width;
  mHeight = height;
  mRowBytes = rowBytes ? rowBytes : PackedRowBytes(width, bpp);
  mBpp = bpp;
  mOrder = CanSwizzle(width, height, bpp) ? order : order & ~kSwizzled;
  mPalette = palette;
  mPixels = pixels;
  if (pixels) return;

  const int ownPaletteBytes = palette ? 0 : PaletteBytes();
  mBuffer.resize(ownPaletteBytes + PixelBytes());
  if (ownPaletteBytes > 0) mPalette = mBuffer.data();
  mPixels = mBuffer.data() + ownPaletteBytes;
}

void RndBitmap::Create(const RndBitmap& source, int bpp, uint32_t order, uint8_t* palette) {
  // Made apart, since the source may be a view of this bitmap.
  RndBitmap copy;
  copy.Create(source.mWidth, source.mHeight, 0, bpp, order, palette);
  if (!palette) copy.CopyPalette(source);
  if (copy.IsCompressed() && !copy.SamePixelFormat(source)) {
    copy.Compress(source);
  } else {
    copy.Blt(source, 0, 0, 0, 0, source.mWidth, source.mHeight);
    copy.CopyAlpha(source);
  }
  if (source.mNextMip) copy.AddMip().Create(*source.mNextMip, bpp, order, copy.mPalette);
  *this = std::move(copy);
}

void RndBitmap::CreateView(RndBitmap& source) {
  Create(source.mWidth, source.mHeight, source.mRowBytes, source.mBpp, source.mOrder,
         source.mPalette, source.mPixels);
  if (source.mAlpha) AddAlpha(source.mAlpha->mPixels);
}

RndBitmap& RndBitmap::AddMip(uint8_t* pixels) {
  mNextMip = std::make_unique<RndBitmap>();
  mNextMip->Create(mWidth / 2, mHeight / 2, 0, mBpp, mOrder, mPalette, pixels);
  return *mNextMip;
}

RndBitmap& RndBitmap::AddAlpha(uint8_t* pixels) {
  mAlpha = std::make_unique<RndBitmap>();
  mAlpha->Create(mWidth, mHeight, 0, kDxt1Bpp, kTiledDxt1, nullptr, pixels);
  return *mAlpha;
}

void RndBitmap::CopyPalette(const RndBitmap& source) {
  if (!HasPalette() || !source.HasPalette()) return;
  for (int i = 0; i < std::min(NumColors(), source.NumColors()); ++i) {
    SetPaletteColor(i, source.PaletteColor(i));
  }
}

void RndBitmap::CopyAlpha(const RndBitmap& source) {
  if (IsCompressed() && source.mAlpha) AddAlpha().Blt(*source.mAlpha, 0, 0, 0, 0, mWidth, mHeight);
}

void RndBitmap::Compress(const RndBitmap& source) {
  FastDXT1Compress(source, *this);
  if (!(mOrder & kTiled) || !source.IsTranslucent()) return;

  RndBitmap grey;
  grey.Create(mWidth, mHeight, 0, 32, kRedFirst);
  ForEachPixel(mWidth, mHeight, [&](int x, int y) {
    const uint8_t alpha = source.PixelColor(x, y).a;
    grey.SetPixelColor(x, y, {alpha, alpha, alpha, alpha});
  });
  FastDXT1Compress(grey, AddAlpha());
}

void RndBitmap::GenerateMips() {
  if (std::min(mWidth, mHeight) <= kSmallestMipSide) return;
  RndBitmap& mip = AddMip();
  if (!IsCompressed()) {
    ForEachPixel(mip.mWidth, mip.mHeight, [&](int x, int y) {
      mip.SetPixelColor(x, y, AverageOfSquare(*this, 2 * x, 2 * y));
    });
  }
  mip.GenerateMips();
}

bool RndBitmap::IsTranslucent() const {
  if (mBpp == 24) return false;
  for (int y = 0; y < mHeight; ++y) {
    for (int x = 0; x < mWidth; ++x) {
      if (PixelColor(x, y).a < kLeastOpaqueAlpha) return true;
    }
  }
  return false;
}

int RndBitmap::NearestColor(Rgba color) const {
  int nearest = UINT8_MAX;
  int least = INT32_MAX;
  for (int i = HasPalette() ? NumColors() - 1 : -1; i >= 0; --i) {
    const Rgba entry = PaletteColor(i);
    const int distance = std::abs(entry.r - color.r) + std::abs(entry.g - color.g) +
                         std::abs(entry.b - color.b) + std::abs(entry.a - color.a);
    if (distance < least) {
      least = distance;
      nearest = i;
    }
  }
  return nearest;
}

bool RndBitmap::SamePixelFormat(const RndBitmap& other) const {
  if (mBpp != other.mBpp || mOrder != other.mOrder) return false;
  return !HasPalette() || !other.HasPalette() || SamePaletteColors(other);
}

bool RndBitmap::SamePaletteColors(const RndBitmap& other) const {
  if (mPalette == other.mPalette) return true;
  for (int i = 0; HasPalette() && i < NumColors(); ++i) {
    if (PaletteColor(i) != other.PaletteColor(i)) return false;
  }
  return true;
}

void RndBitmap::CopyRows(const RndBitmap& source) {
  const int bytes = std::min(mRowBytes, source.mRowBytes);
  for (int row = 0; row < mHeight; ++row) {
    std::copy_n(source.mPixels + row * source.mRowBytes, bytes, mPixels + row * mRowBytes);
  }
}

void RndBitmap::Blt(const RndBitmap& source, int x, int y, int sourceX, int sourceY, int width,
                    int height) {
  const bool sameFormat = SamePixelFormat(source);
  const bool whole = x == 0 && y == 0 && sourceX == 0 && sourceY == 0 && width == mWidth &&
                     height == mHeight && width == source.mWidth && height == source.mHeight;
  if (sameFormat && whole) return CopyRows(source);

  const bool indexed = HasPalette() && source.HasPalette();
  std::array<uint8_t, 256> newIndex;
  std::iota(newIndex.begin(), newIndex.end(), 0);
  for (int i = 0; indexed && !sameFormat && i < source.NumColors(); ++i) {
    newIndex[i] = NearestColor(source.PaletteColor(i));
  }
  ForEachPixel(width, height, [&](int column, int row) {
    const int fromX = sourceX + column;
    const int fromY = sourceY + row;
    if (!source.Contains(fromX, fromY)) return;
    if (indexed) {
      SetPixelIndex(x + column, y + row, newIndex[source.PixelIndex(fromX, fromY)]);
    } else {
      SetPixelColor(x + column, y + row, source.PixelColor(fromX, fromY));
    }
  });
}
