#pragma once

// Turns pictures into the image files that textures load.

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "engine/rnd/texture/Rgba.h"

namespace mkdisc {

class Job;
struct Toolset;

/// Rows of pixels from the top, with alpha that is not multiplied in.
struct Image {
  int width = 0;
  int height = 0;
  std::vector<Rgba> pixels;
};

enum class TextureFormat { kTrueColor, kCompressed };

/// The contents of a PNG or JPEG file; nothing when they are neither.
std::optional<Image> DecodeImage(std::string_view bytes);

/// An SVG, PNG or JPEG file that the job depends on. One that cannot be read fails the job.
std::optional<Image> ReadPicture(Job& job, std::string_view path);

/// Puts a picture in the middle of an opaque square, and shrinks what is larger.
void MakeSquare(Image& image, int longestSide, Rgba ground);

/// An image file in a tiled layout. The picture is stretched where its sides do not suit that.
std::vector<uint8_t> TextureBytes(Image image, TextureFormat format);

/// Adds the converters of ".svg", ".png" and ".jpg" files; docs/data-formats.md describes them.
void AddTextureConverters(Toolset& toolset);

}  // namespace mkdisc
