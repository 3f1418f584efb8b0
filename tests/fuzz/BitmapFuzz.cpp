#include "engine/os/stream/MemStream.h"
#include "engine/rnd/texture/RndBitmap.h"
#include "support/WarningWatch.h"
#include "support/fuzz/Fuzz.h"

namespace {

using enum RndBitmap::OrderBits;

/// Reads each pixel of each level, as the renderer would.
bool Decode(const RndBitmap& bitmap) {
  constexpr int64_t kMaxPixels = 1 << 16;
  if (bitmap.Empty() || int64_t{bitmap.Width()} * bitmap.Height() > kMaxPixels) return false;
  for (const RndBitmap* level = &bitmap; level; level = level->NextMip()) {
    std::vector<uint8_t> rgba(4 * level->Width() * level->Height());
    level->DecodeRgba(rgba);
  }
  RndBitmap converted;
  converted.Create(bitmap, 32, kTiled);
  return true;
}

std::string Image(uint8_t bpp, uint32_t order, uint8_t alphaBpp = 0) {
  constexpr uint8_t kRevision = 2, kMips = 1;
  constexpr uint16_t kSide = 16;
  MemStream out(true);
  out << kRevision << bpp << order << kMips << kSide << kSide << uint16_t(kSide * bpp / 8)
      << alphaBpp;
  out.Resize(2048);
  return FuzzSeed(out.Bytes());
}

TEST(BitmapFuzz, Image) {
  WarningWatch warnings;
  Fuzz({Image(4, kTiledDxt1, 4), Image(8, kSwizzled), Image(16, kRedFirst), Image(32, kTiled)},
       [&](std::string_view bytes) {
         RndBitmap adopted, read;
         adopted.Create(FuzzBytes(bytes));
         MemStream in(FuzzBytes(bytes), true);
         read.Load(in);
         const bool decoded = Decode(adopted) && Decode(read);
         warnings.Take();
         return decoded;
       });
}

TEST(BitmapFuzz, Bmp) {
  std::vector<std::string> seeds;
  for (const int bpp : {4, 8, 24, 32}) {
    RndBitmap bitmap;
    bitmap.Create(5, 3, 0, bpp, kBlueFirst);
    MemStream out(true);
    bitmap.SaveBmp(out);
    seeds.push_back(FuzzSeed(out.Bytes()));
  }
  WarningWatch warnings;
  Fuzz(seeds, [&](std::string_view bytes) {
    RndBitmap bitmap;
    MemStream in(FuzzBytes(bytes), true);
    const bool decoded = bitmap.LoadBmp(in) && Decode(bitmap);
    warnings.Take();
    return decoded;
  });
}

}  // namespace
