// The stored forms of a bitmap: its own, in a scene record or an image file, and BMP.

#include <algorithm>
#include <cstdlib>

#include "engine/os/stream/BufStream.h"
#include "engine/os/stream/FileStream.h"
#include "engine/rnd/texture/RndBitmap.h"
#include "engine/system/Debug.h"

namespace {

constexpr uint16_t kBmpMagic = 0x4D42;
constexpr int kBmpInfoBytes = 40;
constexpr int kBmpHeaderBytes = 54;
/// Only a file of ours has this resolution, and so meaningful alpha.
constexpr int kOurPixelsPerMetre = 2833;

int PaddedToWord(int bytes) { return (bytes + 3) & ~3; }

/// BMP has the left pixel in the high half of a byte.
void SwapNibbles(std::span<uint8_t> bytes) {
  for (uint8_t& byte : bytes) byte = byte << 4 | byte >> 4;
}

struct BmpInfo {
  int32_t width = 0;
  int32_t height = 0;  ///< Negative when the top row comes first.
  uint16_t bpp = 0;
  uint32_t compression = 0;
  int32_t pixelsPerMetre = 0;
  uint32_t colorsUsed = 0;

  bool IsSupported() const {
    return RndBitmap::IsKnownBpp(bpp) && compression == 0 && width >= 0 && width <= UINT16_MAX &&
           height >= -UINT16_MAX && height <= UINT16_MAX;
  }
};

BmpInfo ReadBmpInfo(BinStream& in) {
  BmpInfo info;
  in.Skip(sizeof(uint32_t));  // The header's size.
  in >> info.width >> info.height;
  in.Skip(sizeof(uint16_t));  // Planes.
  in >> info.bpp >> info.compression;
  in.Skip(sizeof(uint32_t));  // The image's size.
  in >> info.pixelsPerMetre;
  in.Skip(sizeof(int32_t));  // The vertical resolution.
  in >> info.colorsUsed;
  in.Skip(sizeof(uint32_t));  // Important colours.
  return info;
}

bool RefuseBmp(const BinStream& in, const char* why) {
  Warn("%s: %s", in.Name(), why);
  return false;
}

}  // namespace

struct RndBitmap::Header {
  int bpp = 0;
  uint32_t order = 0;
  int numMips = 0;
  int width = 0;
  int height = 0;
  int rowBytes = 0;
  bool hasAlpha = false;
};

/// Also fails the stream when it cannot hold the top level.
RndBitmap::Header RndBitmap::LoadHeader(BinStream& in) {
  Header header;
  const int version = in.Get<uint8_t>();
  header.bpp = in.Get<uint8_t>();
  header.order = version == 0 ? in.Get<uint8_t>() : in.Get<uint32_t>();
  header.numMips = in.Get<uint8_t>();
  header.width = in.Get<uint16_t>();
  header.height = in.Get<uint16_t>();
  header.rowBytes = in.Get<uint16_t>();
  if (version >= 2) header.hasAlpha = in.Get<bool>();
  in.Skip(version == 0 ? 6 : version == 1 ? 19 : 18);

  if (!IsKnownBpp(header.bpp)) in.SetFailed(MakeString("a bitmap has %d bpp", header.bpp));
  if (header.rowBytes < PackedRowBytes(header.width, header.bpp)) {
    in.SetFailed("a bitmap's rows are too short for its width");
  }
  in.CheckCount(PaletteBytes(header.bpp, header.order) + int64_t{header.rowBytes} * header.height);
  return header;
}

void RndBitmap::Load(BinStream& in) {
  const Header header = LoadHeader(in);
  if (in.Fail()) return Reset();

  Create(header.width, header.height, header.rowBytes, header.bpp, header.order);
  in.Read(mBuffer.data(), mBuffer.size());
  const auto readPixels = [&](RndBitmap& level) { in.Read(level.mPixels, level.PixelBytes()); };
  RndBitmap* level = this;
  for (int i = 0; i < header.numMips; ++i) readPixels(*(level = &level->AddMip()));
  if (header.hasAlpha) readPixels(AddAlpha());
  if (in.Fail()) Reset();
}

bool RndBitmap::Create(std::vector<uint8_t> image) {
  Reset();
  BufStream in(image, true);
  const Header header = LoadHeader(in);
  if (in.Fail()) return false;

  const auto next = [&] { return image.data() + in.Tell(); };
  const int paletteBytes = PaletteBytes(header.bpp, header.order);
  uint8_t* palette = paletteBytes > 0 ? next() : nullptr;
  in.Skip(paletteBytes);
  Create(header.width, header.height, header.rowBytes, header.bpp, header.order, palette, next());

  int levelBytes = PixelBytes();
  in.Skip(levelBytes);
  RndBitmap* level = this;
  for (int i = 0; i < header.numMips; ++i) {
    level = &level->AddMip(next());
    in.CheckCount(level->PixelBytes());
    in.Skip(levelBytes /= 4);
  }
  if (header.hasAlpha) in.CheckCount(AddAlpha(next()).PixelBytes());

  if (in.Fail()) {
    Reset();
    return false;
  }
  mBuffer = std::move(image);
  return true;
}

bool RndBitmap::LoadBmp(BinStream& in) {
  if (in.Get<uint16_t>() != kBmpMagic) return RefuseBmp(in, "not a BMP file");
  in.Skip(2 * sizeof(uint32_t));  // The file's size, and a reserved word.
  return LoadDIB(in, in.Get<uint32_t>());
}

bool RndBitmap::LoadDIB(BinStream& in, uint32_t pixelOffset) {
  const BmpInfo info = ReadBmpInfo(in);
  if (!info.IsSupported()) return RefuseBmp(in, "unsupported kind of BMP file");
  const int height = std::abs(info.height);
  const int rowBytes = PaddedToWord(PackedRowBytes(info.width, info.bpp));
  in.CheckCount(int64_t{rowBytes} * height);
  if (in.Fail()) return RefuseBmp(in, "damaged BMP file");

  RndBitmap loaded;
  loaded.Create(info.width, height, rowBytes, info.bpp, kBlueFirst);
  const uint32_t allColors = loaded.PaletteBytes() / sizeof(Rgba);
  const uint32_t colors = info.colorsUsed ? std::min(info.colorsUsed, allColors) : allColors;
  in.Read(loaded.mPalette, colors * sizeof(Rgba));
  in.Seek(pixelOffset);
  for (int i = 0; i < height; ++i) {
    in.Read(loaded.mPixels + rowBytes * (info.height < 0 ? i : height - 1 - i), rowBytes);
  }
  if (in.Fail()) return RefuseBmp(in, "damaged BMP file");

  if (info.bpp == 4) SwapNibbles(std::span(loaded.mPixels, loaded.PixelBytes()));
  if (info.pixelsPerMetre != kOurPixelsPerMetre) loaded.MakeBmpOpaque();
  *this = std::move(loaded);
  return true;
}

void RndBitmap::MakeBmpOpaque() {
  for (int i = 3; i < PaletteBytes(); i += sizeof(Rgba)) mPalette[i] = UINT8_MAX;
  for (int i = 1; mBpp == 16 && i < PixelBytes(); i += 2) mPixels[i] |= 0x80;
}

void RndBitmap::SaveBmp(BinStream& out) const {
  if (mOrder & kRedFirst) return;
  std::vector<uint8_t> row(PaddedToWord(PackedRowBytes(mWidth, mBpp)));
  const int paletteBytes = HasPalette() ? PaletteBytes() : 0;
  const uint32_t pixelOffset = kBmpHeaderBytes + paletteBytes;
  const uint32_t fileBytes = pixelOffset + row.size() * mHeight;
  constexpr uint32_t kUnused = 0;

  out << kBmpMagic << fileBytes << kUnused << pixelOffset;
  out << kBmpInfoBytes << mWidth << mHeight << uint16_t{1} << static_cast<uint16_t>(mBpp);
  out << kUnused << kUnused << kOurPixelsPerMetre << kOurPixelsPerMetre << kUnused << kUnused;
  out.Write(mPalette, paletteBytes);
  for (int y = mHeight - 1; y >= 0; --y) {
    std::copy_n(mPixels + y * mRowBytes, PackedRowBytes(mWidth, mBpp), row.begin());
    if (mBpp == 4) SwapNibbles(row);
    out.Write(row.data(), row.size());
  }
}

void RndBitmap::SaveBmp(std::string_view path) const {
  if (mOrder & kRedFirst) return;
  FileStream out(path, FileStream::kWrite, true);
  SaveBmp(out);
  out.Flush();
  if (out.Fail()) Warn("Could not write %s", path);
}
