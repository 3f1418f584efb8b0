#include "mkdisc/textures/TextureWriter.h"

#include <stb/stb_image.h>
#include <stb/stb_image_resize.h>

#include <algorithm>
#include <cstring>
#include <memory>

#include "engine/math/Scalar.h"
#include "engine/os/file/Path.h"
#include "engine/os/stream/MemStream.h"
#include "engine/rnd/scene/Resources.h"
#include "engine/rnd/texture/RndBitmap.h"
#include "mkdisc/Converter.h"
#include "platform/machine/Process.h"

namespace mkdisc {
namespace {

constexpr int kChannels = sizeof(Rgba);
constexpr int kAlphaChannel = 3;
constexpr int kLongestSide = 4096;
/// The side of the largest tile.
constexpr int kSideStep = 8;

uint8_t* BytesOf(Image& image) { return reinterpret_cast<uint8_t*>(image.pixels.data()); }

void Resize(Image& image, int width, int height) {
  if (width == image.width && height == image.height) return;
  Image resized{width, height, std::vector<Rgba>(width * height)};
  stbir_resize_uint8_srgb(BytesOf(image), image.width, image.height, 0, BytesOf(resized), width,
                          height, 0, kChannels, kAlphaChannel, 0);
  image = std::move(resized);
}

int FitSide(int side) { return std::min(RoundUp(side, kSideStep), kLongestSide); }

/// Gives each clear pixel the colour of the nearest visible one. Filtering mixes colour in whatever
/// its alpha, so clear black would draw a dark fringe round every shape.
void BleedColor(Image& image) {
  std::vector<bool> colored(image.pixels.size());
  std::vector<int> queue;
  for (int i = 0; i < std::ssize(image.pixels); ++i) {
    colored[i] = image.pixels[i].a != 0;
    if (colored[i]) queue.push_back(i);
  }
  for (size_t next = 0; next < queue.size(); ++next) {
    const int from = queue[next];
    const Rgba color = image.pixels[from];
    const auto spread = [&](bool inside, int to) {
      if (!inside || colored[to]) return;
      image.pixels[to] = {color.r, color.g, color.b, 0};
      colored[to] = true;
      queue.push_back(to);
    };
    spread(from % image.width > 0, from - 1);
    spread(from % image.width < image.width - 1, from + 1);
    spread(from / image.width > 0, from - image.width);
    spread(from / image.width < image.height - 1, from + image.width);
  }
}

std::vector<uint8_t> ImageFile(const RndBitmap& bitmap) {
  constexpr uint8_t kVersion = 2;
  constexpr uint8_t kNumMips = 0;  // The device makes its own.
  constexpr std::array<uint8_t, 18> kReserved{};
  const RndBitmap* alpha = bitmap.AlphaDxt();

  MemStream out(true);
  out << kVersion << uint8_t(bitmap.Bpp()) << bitmap.Order() << kNumMips;
  out << uint16_t(bitmap.Width()) << uint16_t(bitmap.Height()) << uint16_t(bitmap.RowBytes());
  out << uint8_t(alpha ? alpha->Bpp() : 0);
  out.Write(kReserved.data(), kReserved.size());
  out.Write(bitmap.Pixels(), bitmap.PixelBytes());
  if (alpha) out.Write(alpha->Pixels(), alpha->PixelBytes());
  return out.TakeBytes();
}

/// "a.svg" and "a.dxt.svg" are known to scenes as "a.png", and "a.bmp.svg" as "a.bmp".
void ConvertPicture(Job& job) {
  if (job.IsPartOfSong()) return;
  std::optional<Image> image = ReadPicture(job, job.Source());
  if (!image) return;

  String name = job.WithExtension("");
  const bool compressed = FileGetExt(name) == "dxt";
  if (compressed) name.erase(name.rfind('.'));
  if (FileGetExt(name) != "bmp") name += ".png";
  CacheResourceResult result = kCacheMapped;
  job.Write(FileMakePath(FileRoot(), CacheResource(name, result)),
            TextureBytes(std::move(*image),
                         compressed ? TextureFormat::kCompressed : TextureFormat::kTrueColor));
}

}  // namespace

std::optional<Image> DecodeImage(std::string_view bytes) {
  Image image;
  const std::unique_ptr<uint8_t, void (*)(void*)> decoded(
      stbi_load_from_memory(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size(),
                            &image.width, &image.height, nullptr, kChannels),
      &stbi_image_free);
  if (!decoded) return std::nullopt;
  image.pixels.resize(static_cast<size_t>(image.width) * image.height);
  std::memcpy(BytesOf(image), decoded.get(), image.pixels.size() * kChannels);
  return image;
}

std::optional<Image> ReadPicture(Job& job, std::string_view path) {
  const std::optional<String> bytes =
      path.ends_with(".svg") ? platform::RunProgram({"rsvg-convert", "--", job.Input(path)})
                             : job.Read(path);
  std::optional<Image> image = bytes ? DecodeImage(*bytes) : std::nullopt;
  if (!image) job.Fail(MakeString("%s is not a picture that can be read", path));
  return image;
}

void MakeSquare(Image& image, int longestSide, Rgba ground) {
  const int longest = std::max(image.width, image.height);
  const int side = std::min(longest, longestSide);
  const auto scaled = [&](int length) { return std::max(1, length * side / longest); };
  Resize(image, scaled(image.width), scaled(image.height));

  Image square{side, side, std::vector<Rgba>(side * side, ground)};
  const int left = (side - image.width) / 2;
  const int top = (side - image.height) / 2;
  for (int i = 0; i < std::ssize(image.pixels); ++i) {
    const Rgba& over = image.pixels[i];
    Rgba& under = square.pixels[(top + i / image.width) * side + left + i % image.width];
    const auto blend = [&over](uint8_t& below, uint8_t above) {
      below = static_cast<uint8_t>((above * over.a + below * (255 - over.a)) / 255);
    };
    blend(under.r, over.r);
    blend(under.g, over.g);
    blend(under.b, over.b);
  }
  image = std::move(square);
}

std::vector<uint8_t> TextureBytes(Image image, TextureFormat format) {
  Resize(image, FitSide(image.width), FitSide(image.height));
  BleedColor(image);
  RndBitmap bitmap;
  bitmap.Create(image.width, image.height, 0, 32, RndBitmap::kRedFirst, nullptr, BytesOf(image));
  if (format == TextureFormat::kCompressed) {
    bitmap.Create(bitmap, 4, RndBitmap::kTiledDxt1);
  } else {
    bitmap.Create(bitmap, 32, RndBitmap::kTiled);
  }
  return ImageFile(bitmap);
}

void AddTextureConverters(Toolset& toolset) {
  toolset.converters.push_back({".svg", &ConvertPicture, "textures"});
  toolset.converters.push_back({".png", &ConvertPicture, "textures"});
  toolset.converters.push_back({".jpg", &ConvertPicture, "textures"});
}

}  // namespace mkdisc
