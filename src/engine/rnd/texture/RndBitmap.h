#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "engine/rnd/texture/Rgba.h"

class BinStream;

/// An image in memory: its shape, palette and pixels, a chain of smaller copies, and for compressed
/// colour a second bitmap that carries the alpha. A plain value, which may also be a view of memory
/// that it does not own. No access leaves its pixels: outside them it reads transparent black and
/// writes nothing.
class RndBitmap {
 public:
  static constexpr int kSmallestMipSide = 16;

  /// The bits of a pixel order. With none, rows of blue, green, red and alpha.
  enum OrderBits : uint32_t {
    kBlueFirst = 0,
    kRedFirst = 0x01,
    kHalfAlpha = 0x02,  ///< Stored alpha runs from 0 to 128.
    kSwizzled = 0x04,
    kDxt1 = 0x08,
    kCompressionMask = 0x38,
    kTiled = 0x40,
    kIntensity = 0x80,
    kTiledDxt1 = kTiled | kDxt1,
    kTiledIntensity = kTiled | kIntensity,
  };

  static bool IsKnownBpp(int bpp) { return bpp == 4 || (bpp % 8 == 0 && bpp >= 8 && bpp <= 32); }

  void Reset() { *this = RndBitmap(); }
  /// `rowBytes` 0 packs the rows. Without `pixels` the bitmap makes its own, all zero, and its own
  /// palette too unless one is given. What is given must outlive it.
  void Create(int width, int height, int rowBytes, int bpp, uint32_t order,
              uint8_t* palette = nullptr, uint8_t* pixels = nullptr);
  /// A converted copy of another bitmap and its mip levels.
  void Create(const RndBitmap& source, int bpp, uint32_t order, uint8_t* palette = nullptr);
  /// Adopts the contents of an image file. A damaged one gives false and leaves the bitmap reset.
  bool Create(std::vector<uint8_t> image);
  /// Shares the palette, pixels and alpha of another bitmap's top level.
  void CreateView(RndBitmap& source);

  /// Damage fails the stream and leaves the bitmap reset.
  void Load(BinStream& in);
  /// BMP files, on little-endian streams. A refused file is reported and changes nothing.
  bool LoadBmp(BinStream& in);
  bool LoadDIB(BinStream& in, uint32_t pixelOffset);
  /// These write nothing of a red-first bitmap.
  void SaveBmp(BinStream& out) const;
  void SaveBmp(std::string_view path) const;

  int Width() const { return mWidth; }
  int Height() const { return mHeight; }
  int RowBytes() const { return mRowBytes; }
  int Bpp() const { return mBpp; }
  uint32_t Order() const { return mOrder; }
  bool Empty() const { return mWidth == 0 || mHeight == 0; }
  bool IsCompressed() const { return mOrder & kCompressionMask; }
  int PixelBytes() const { return mRowBytes * mHeight; }
  int PaletteBytes() const { return PaletteBytes(mBpp, mOrder); }
  uint8_t* Pixels() { return mPixels; }
  const uint8_t* Pixels() const { return mPixels; }
  bool HasPalette() const { return mPalette && PaletteBytes() > 0; }

  /// The levels below this one.
  int NumMips() const { return mNextMip ? 1 + mNextMip->NumMips() : 0; }
  const RndBitmap* NextMip() const { return mNextMip.get(); }
  /// Halves the image until a side is kSmallestMipSide or less. The levels of a compressed one stay
  /// blank.
  void GenerateMips();

  /// Tiled DXT1 of the same size, whose green is this bitmap's alpha; or null.
  const RndBitmap* AlphaDxt() const { return mAlpha.get(); }
  void SetAlphaDxt(std::unique_ptr<RndBitmap> alpha) { mAlpha = std::move(alpha); }

  /// Where a pixel lies, in bytes from the first; a 4-bit one may be in the high half of its byte.
  int64_t PixelOffset(int x, int y, bool& highNibble) const;
  int PixelIndex(int x, int y) const;
  void SetPixelIndex(int x, int y, int index);
  Rgba PixelColor(int x, int y) const;
  /// Does nothing to a compressed bitmap.
  void SetPixelColor(int x, int y, Rgba color);
  /// The tile whose top left pixel is (x, y); both are multiples of kTileSide.
  PixelTile ReadTile(int x, int y) const;
  /// The 8 bytes of DXT1 data that hold a pixel, or null.
  uint8_t* FindBlock(int x, int y) const;
  /// The top level as rows of red, green, blue and alpha bytes. `out` holds 4 for each pixel.
  void DecodeRgba(std::span<uint8_t> out) const;
  bool IsTranslucent() const;

  int PaletteOffset(int index) const;
  Rgba PaletteColor(int index) const;
  void SetPaletteColor(int index, Rgba color);
  /// The index of the nearest palette entry; the highest of those that are equally near.
  int NearestColor(Rgba color) const;

  bool SamePixelFormat(const RndBitmap& other) const;
  bool SamePaletteColors(const RndBitmap& other) const;
  /// Copies a rectangle of `source` to (x, y), as far as it lies within both. A compressed bitmap
  /// takes only the whole of one that is like it.
  void Blt(const RndBitmap& source, int x, int y, int sourceX, int sourceY, int width, int height);

 private:
  struct Header;

  static int PackedRowBytes(int width, int bpp) { return (width * bpp + 7) / 8; }
  static int PaletteBytes(int bpp, uint32_t order);
  static Header LoadHeader(BinStream& in);
  RndBitmap& AddMip(uint8_t* pixels = nullptr);
  RndBitmap& AddAlpha(uint8_t* pixels = nullptr);
  void CopyPalette(const RndBitmap& source);
  /// The source is of the same size and format.
  void CopyRows(const RndBitmap& source);
  void CopyAlpha(const RndBitmap& source);
  void Compress(const RndBitmap& source);
  void MakeBmpOpaque();

  bool Contains(int x, int y) const { return x >= 0 && x < mWidth && y >= 0 && y < mHeight; }
  int NumColors() const { return 1 << mBpp; }
  /// Null when the pixel, or any of the `bytes` from its first, lies outside the bitmap.
  uint8_t* FindPixel(int x, int y, int bytes, bool& highNibble) const;
  int64_t TiledOffset(int x, int y) const;
  int64_t Swizzled8Offset(int x, int y) const;
  int64_t Swizzled4Offset(int x, int y, bool& highNibble) const;
  uint8_t* FindPaletteEntry(int index) const;
  PixelTile ReadTileQuickly(int x, int y) const;
  Rgba DxtColor(int x, int y) const;

  int mWidth = 0;
  int mHeight = 0;
  int mRowBytes = 0;
  int mBpp = 32;
  uint32_t mOrder = kRedFirst;
  /// Each points into mBuffer or into somebody else's memory.
  uint8_t* mPixels = nullptr;
  uint8_t* mPalette = nullptr;
  std::vector<uint8_t> mBuffer;
  std::unique_ptr<RndBitmap> mNextMip;
  std::unique_ptr<RndBitmap> mAlpha;
};
