#include "engine/os/stream/MemStream.h"
#include "engine/rnd/texture/Dxt1.h"
#include "engine/rnd/texture/RndBitmap.h"
#include "support/WarningWatch.h"

namespace {

using Bytes = std::vector<uint8_t>;
using testing::ElementsAre;
using enum RndBitmap::OrderBits;

RndBitmap Blank(int width, int height, int bpp, uint32_t order) {
  RndBitmap bitmap;
  bitmap.Create(width, height, 0, bpp, order);
  return bitmap;
}

RndBitmap Filled(int side, Rgba color) {
  RndBitmap bitmap = Blank(side, side, 32, kTiled);
  for (int i = 0; i < side * side; ++i) bitmap.SetPixelColor(i % side, i / side, color);
  return bitmap;
}

Bytes PixelsOf(const RndBitmap& bitmap, int first, int count) {
  return {bitmap.Pixels() + first, bitmap.Pixels() + first + count};
}

struct ImageHeader {
  uint8_t bpp = 4;
  uint32_t order = kTiledDxt1;
  uint8_t mips = 0;
  uint16_t side = 16;
  uint16_t rowBytes = 8;
  uint8_t alphaBpp = 0;
};

Bytes ImageFile(const ImageHeader& h, int dataBytes) {
  MemStream out(true);
  out << uint8_t{2} << h.bpp << h.order << h.mips << h.side << h.side << h.rowBytes << h.alphaBpp;
  out.Resize(32 + dataBytes);
  return out.TakeBytes();
}

TEST(Bitmap, StoresAColorAsEachLayoutSays) {
  constexpr Rgba kColor{0xF8, 0x80, 0x08, 0xFF};
  const struct {
    int bpp;
    uint32_t order;
    Bytes bytes;
  } cases[] = {
      {32, kBlueFirst, {0x08, 0x80, 0xF8, 0xFF}},
      {32, kRedFirst | kHalfAlpha, {0xF8, 0x80, 0x08, 0x80}},
      {32, kTiled, {0xFF, 0xF8}},
      {24, kRedFirst, {0xF8, 0x80, 0x08}},
      {16, kBlueFirst, {0x01, 0xFE}},
      {16, kRedFirst, {0x1F, 0x86}},
  };
  for (const auto& [bpp, order, bytes] : cases) {
    RndBitmap bitmap = Blank(8, 8, bpp, order);
    bitmap.SetPixelColor(0, 0, kColor);
    EXPECT_EQ(PixelsOf(bitmap, 0, bytes.size()), bytes) << bpp << " " << order;
    EXPECT_EQ(bitmap.PixelColor(0, 0), kColor) << bpp << " " << order;
  }
}

TEST(Bitmap, AddressesTiledAndSwizzledPixels) {
  const struct {
    int side, bpp;
    uint32_t order;
    int x, y, offset;
    bool high;
  } cases[] = {
      {8, 32, kTiled, 5, 6, 3 * 64 + 18, true},  {16, 8, kTiledIntensity, 9, 5, 3 * 32 + 9, true},
      {16, 8, kSwizzled, 9, 0, 6, true},         {16, 8, kSwizzled, 4, 2, 1, false},
      {32, 8, kSwizzled, 16, 7, 225, false},     {32, 4, kSwizzled, 8, 2, 17, true},
      {32, 4, kSwizzled, 0, 5, 128 + 80, false}, {256, 4, kSwizzled, 128, 144, 16672, false},
  };
  for (const auto& c : cases) {
    bool high = false;
    EXPECT_EQ(Blank(c.side, c.side, c.bpp, c.order).PixelOffset(c.x, c.y, high), c.offset) << c.y;
    EXPECT_EQ(high, c.high) << c.offset;
  }
  EXPECT_EQ(Blank(8, 8, 8, kSwizzled).Order(), kBlueFirst);
}

TEST(Bitmap, DecodesBlocksWithThreeColorsOrFourAndSeparateAlpha) {
  RndBitmap bitmap = Blank(8, 8, 4, kTiledDxt1);
  std::ranges::copy(Bytes{0xF8, 0, 0, 0x1F, 0x1B, 0, 0, 0, 0, 0x1F, 0xF8, 0, 0x1B},
                    bitmap.Pixels());
  EXPECT_EQ(bitmap.PixelColor(1, 0), (Rgba{0, 0, 248, 255}));
  EXPECT_EQ(bitmap.PixelColor(2, 0), (Rgba{165, 0, 82, 255}));
  EXPECT_EQ(bitmap.PixelColor(7, 0), (Rgba{124, 0, 124, 0}));

  auto alpha = std::make_unique<RndBitmap>(Blank(8, 8, 4, kTiledDxt1));
  alpha->Pixels()[0] = 0x04;
  bitmap.SetAlphaDxt(std::move(alpha));
  RndBitmap copy;
  copy.Create(bitmap, 4, kTiledDxt1);
  Bytes rgba(8 * 8 * 4);
  copy.DecodeRgba(rgba);
  EXPECT_THAT(std::span(rgba).first(4), ElementsAre(248, 0, 0, 128));
}

TEST(Bitmap, MipLevelsAverageAndStopAtSixteen) {
  RndBitmap bitmap = Blank(128, 64, 32, kTiled);
  bitmap.SetPixelColor(3, 1, {200, 100, 3, 255});
  bitmap.GenerateMips();
  ASSERT_EQ(bitmap.NumMips(), 2);
  EXPECT_EQ(bitmap.NextMip()->PixelColor(1, 0), (Rgba{50, 25, 0, 63}));

  RndBitmap compressed = Blank(64, 64, 4, kTiledDxt1);
  compressed.GenerateMips();
  EXPECT_EQ(compressed.NumMips(), 2);
}

TEST(Bitmap, CopiesExactlyTheNibblesAskedForAndMapsPalettes) {
  RndBitmap source = Blank(5, 1, 4, kBlueFirst);
  for (int x = 0; x < 5; ++x) source.SetPixelIndex(x, 0, x + 1);
  RndBitmap same = Blank(6, 1, 4, kBlueFirst);
  same.Blt(source, 1, 0, 2, 0, 3, 1);
  EXPECT_THAT(PixelsOf(same, 0, 3), ElementsAre(0x30, 0x54, 0));

  source.SetPaletteColor(1, {100, 0, 0, 255});
  RndBitmap other = Blank(5, 1, 8, kBlueFirst);
  other.SetPaletteColor(7, {90, 0, 0, 255});
  other.SetPaletteColor(9, {110, 0, 0, 255});
  other.Blt(source, 0, 0, 0, 0, 5, 1);
  EXPECT_EQ(other.PixelIndex(0, 0), 9);
}

TEST(Bitmap, ReadsImagesAndRefusesDamagedOnes) {
  const struct {
    const char* what;
    ImageHeader header;
    int dataBytes;
    bool sound;
  } cases[] = {
      {"whole", {.mips = 1, .alphaBpp = 4}, 128 + 32 + 128, true},
      {"short alpha", {.mips = 1, .alphaBpp = 4}, 128 + 32 + 127, false},
      {"short mip", {.mips = 1}, 128 + 31, false},
      {"short palette", {.order = kBlueFirst}, 128 + 63, false},
      {"odd depth", {.bpp = 3}, 128, false},
      {"narrow rows", {.rowBytes = 7}, 128, false},
      {"huge", {.side = 65535, .rowBytes = 65535}, 128, false},
  };
  for (const auto& [what, header, dataBytes, sound] : cases) {
    RndBitmap adopted;
    EXPECT_EQ(adopted.Create(ImageFile(header, dataBytes)), sound) << what;
    RndBitmap read;
    MemStream in(ImageFile(header, dataBytes), true);
    read.Load(in);
    EXPECT_EQ(in.Fail(), !sound) << what;
    for (const RndBitmap* bitmap : {&adopted, &read}) {
      EXPECT_EQ(bitmap->Width(), sound ? 16 : 0) << what;
      EXPECT_EQ(bitmap->AlphaDxt() && bitmap->NextMip(), sound) << what;
    }
  }
}

TEST(Bitmap, BmpFilesHavePaddedRowsAndKeepAlphaOnlyWhenOurs) {
  RndBitmap bitmap = Blank(5, 2, 4, kBlueFirst);
  bitmap.SetPaletteColor(3, {1, 2, 3, 4});
  bitmap.SetPixelIndex(4, 0, 3);
  MemStream file(true);
  bitmap.SaveBmp(file);
  ASSERT_EQ(file.Size(), 54 + 64 + 8);
  EXPECT_THAT(file.Bytes().last(4), ElementsAre(0, 0, 0x30, 0));

  RndBitmap loaded;
  const auto load = [&] {
    file.Seek(0);
    return loaded.LoadBmp(file);
  };
  ASSERT_TRUE(load());
  EXPECT_EQ(loaded.PixelColor(4, 0), (Rgba{1, 2, 3, 4}));
  file.Bytes()[38] = 0;
  ASSERT_TRUE(load());
  EXPECT_EQ(loaded.PixelColor(4, 0), (Rgba{1, 2, 3, 255}));

  WarningWatch warnings;
  file.Resize(file.Size() - 1);
  EXPECT_FALSE(load());
  EXPECT_EQ(warnings.Take("damaged"), 1);
  EXPECT_EQ(loaded.Width(), 5);
}

TEST(Dxt1, FitsATileBetweenItsExtremes) {
  RndBitmap source = Filled(8, {0, 0, 0, 255});
  source.SetPixelColor(5, 4, {255, 255, 255, 255});
  source.SetPixelColor(6, 4, {170, 170, 170, 255});
  source.SetPixelColor(7, 4, {80, 80, 80, 255});
  RndBitmap compressed = Blank(8, 8, 4, kTiledDxt1);
  FastDXT1Compress(source, compressed);
  EXPECT_EQ(PixelsOf(compressed, 0, 8), Bytes(8));
  EXPECT_THAT(PixelsOf(compressed, 24, 8), ElementsAre(255, 255, 0, 0, 0x4B, 0x55, 0x55, 0x55));
}

TEST(Dxt1, TintsByAlphaExceptUnderTheMask) {
  RndBitmap pattern = Filled(8, {255, 255, 255, 0});
  pattern.SetPixelColor(1, 0, {255, 255, 128, 255});
  RndBitmap mask = Blank(2, 2, 32, kBlueFirst);
  mask.SetPixelColor(1, 1, {255, 255, 255, 255});
  RndBitmap result = Blank(8, 8, 32, kTiled);
  CompositeTwoColor(pattern, mask, {1, 0, 0}, {0, 0.5f, 1}, result);
  EXPECT_EQ(result.PixelColor(3, 3), (Rgba{255, 0, 0, 255}));
  EXPECT_EQ(result.PixelColor(1, 0), (Rgba{0, 127, 128, 255}));
  EXPECT_EQ(result.PixelColor(4, 4), (Rgba{255, 255, 255, 255}));
}

}  // namespace
