#include "mkdisc/movie/MovieConverter.h"

#include <algorithm>
#include <cmath>

#include "engine/math/Scalar.h"
#include "engine/rnd/scene/Resources.h"
#include "mkdisc/Converter.h"
#include "mkdisc/movie/MovieWriter.h"
#include "mkdisc/textures/TextureWriter.h"

namespace mkdisc {
namespace {

constexpr float kFull = 255;

/// Where a picture's middle is at a moment, in the movie's pixels from its top left.
struct Pose {
  float seconds = 0;
  float x = 0;
  float y = 0;
  float width = 0;
  float alpha = 0;
};

struct Layer {
  Image picture;
  Rgba tint;
  std::vector<Pose> keys;  ///< In order of time, and never empty.
};

std::optional<Layer> ReadLayer(Job& job, const DataArray* source) {
  std::optional<Image> picture = ReadPicture(job, job.Beside(source->Str(0)));
  if (!picture) return std::nullopt;
  const int rgb = source->FindOr("tint", 0xffffff);
  Layer layer{
      std::move(*picture),
      {static_cast<uint8_t>(rgb >> 16), static_cast<uint8_t>(rgb >> 8), static_cast<uint8_t>(rgb)}};
  for (const DataNode& node : source->FindArray("keys")->Nodes(1)) {
    const DataArrayPtr key = node.Array(source);
    layer.keys.push_back(
        {key->Float(0), key->Float(1), key->Float(2), key->Float(3), key->Float(4)});
  }
  if (!layer.keys.empty() && std::ranges::is_sorted(layer.keys, {}, &Pose::seconds)) return layer;
  ScriptError(source, "A layer needs keys, in order of time");
  return std::nullopt;
}

/// Each move slows down as it arrives.
Pose PoseAt(const std::vector<Pose>& keys, float seconds) {
  const auto to = std::ranges::upper_bound(keys, seconds, {}, &Pose::seconds);
  if (to == keys.begin()) return keys.front();
  if (to == keys.end()) return keys.back();
  const Pose& from = to[-1];
  const float left = (to->seconds - seconds) / (to->seconds - from.seconds);
  const auto eased = [&](float Pose::*field) {
    return Interp(from.*field, (*to).*field, 1 - left * left);
  };
  return {seconds, eased(&Pose::x), eased(&Pose::y), eased(&Pose::width), eased(&Pose::alpha)};
}

/// Lays the picture's colour at (x, y), between its four nearest pixels, over `pixel`.
void Blend(const Layer& layer, float x, float y, float alpha, Rgba& pixel) {
  const Image& picture = layer.picture;
  const int left = static_cast<int>(std::floor(x));
  const int top = static_cast<int>(std::floor(y));
  float red = 0;
  float green = 0;
  float blue = 0;
  float cover = 0;
  for (const int row : {top, top + 1}) {
    for (const int column : {left, left + 1}) {
      const Rgba source = picture.pixels[std::clamp(row, 0, picture.height - 1) * picture.width +
                                         std::clamp(column, 0, picture.width - 1)];
      const float weight =
          (1 - std::abs(x - column)) * (1 - std::abs(y - row)) * alpha * source.a / kFull;
      red += weight * source.r;
      green += weight * source.g;
      blue += weight * source.b;
      cover += weight;
    }
  }
  const auto over = [cover](float color, uint8_t tint, uint8_t below) {
    return static_cast<uint8_t>(color * tint / kFull + (1 - cover) * below);
  };
  pixel = {over(red, layer.tint.r, pixel.r), over(green, layer.tint.g, pixel.g),
           over(blue, layer.tint.b, pixel.b)};
}

void Paint(const Layer& layer, float seconds, int width, std::span<Rgba> pixels) {
  const Pose pose = PoseAt(layer.keys, seconds);
  if (pose.alpha <= 0 || pose.width <= 0) return;
  const float scale = pose.width / layer.picture.width;
  const float left = pose.x - pose.width / 2;
  const float top = pose.y - scale * layer.picture.height / 2;
  const int right = std::min<int>(left + pose.width, width);
  const int bottom = std::min<int>(top + scale * layer.picture.height, std::ssize(pixels) / width);
  for (int y = std::max<int>(top, 0); y < bottom; ++y) {
    for (int x = std::max<int>(left, 0); x < right; ++x) {
      Blend(layer, (x - left) / scale, (y - top) / scale, std::min(pose.alpha, 1.0f),
            pixels[y * width + x]);
    }
  }
}

/// Scenes know the video as "NAME.xbv".
void ConvertMovie(Job& job) {
  const DataArrayPtr source = job.ReadData(job.Source());
  std::vector<Layer> layers;
  for (const DataNode& node : source->FindArray("layers")->Nodes(1)) {
    if (auto layer = ReadLayer(job, node.Array(source))) layers.push_back(std::move(*layer));
  }
  MovieRecipe recipe{.width = source->Find<int>("width"), .height = source->Find<int>("height")};
  recipe.numFrames = source->Find<float>("seconds") * recipe.framesPerSecond;
  recipe.paint = [&](int frame, std::span<Rgba> pixels) {
    std::ranges::fill(pixels, Rgba{});
    const float seconds = static_cast<float>(frame) / recipe.framesPerSecond;
    for (const Layer& layer : layers) Paint(layer, seconds, recipe.width, pixels);
  };
  if (job.Failed()) return;
  CacheResourceResult result = kCacheMapped;
  job.Write(CacheResource(job.WithExtension(".xbv"), result), EncodeTextureVideo(recipe));
}

}  // namespace

void AddMovieConverter(Toolset& toolset) {
  toolset.converters.push_back({".movie", ConvertMovie, "movie"});
}

}  // namespace mkdisc
