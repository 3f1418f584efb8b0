#include "support/picture/Picture.h"

#include <stb/stb_image_write.h>

#include <algorithm>
#include <filesystem>

namespace {

int ToPixel(float fraction, int size) {
  return std::clamp(static_cast<int>(fraction * static_cast<float>(size)), 0, size - 1);
}

MATCHER_P4(IsNearColor, red, green, blue, tolerance, "") {
  return std::abs(arg.red - red) <= tolerance && std::abs(arg.green - green) <= tolerance &&
         std::abs(arg.blue - blue) <= tolerance;
}

}  // namespace

template <class Visit>
void Picture::ForEachPixel(const Region& region, Visit visit) const {
  const auto [width, height] = mImage.size;
  for (int y = ToPixel(region.y, height); y <= ToPixel(region.y + region.height, height); ++y) {
    for (int x = ToPixel(region.x, width); x <= ToPixel(region.x + region.width, width); ++x) {
      visit(x, y, mImage.pixels[y * width + x]);
    }
  }
}

Picture::Color Picture::At(float x, float y) const { return Average({x, y, 0, 0}); }

Picture::Color Picture::Average(const Region& region) const {
  int64_t red = 0, green = 0, blue = 0, alpha = 0, count = 0;
  ForEachPixel(region, [&](int, int, Color color) {
    red += color.red;
    green += color.green;
    blue += color.blue;
    alpha += color.alpha;
    ++count;
  });
  const auto mean = [count](int64_t sum) {
    return static_cast<uint8_t>((sum + count / 2) / count);
  };
  return {mean(red), mean(green), mean(blue), mean(alpha)};
}

float Picture::Share(const testing::Matcher<Color>& matcher, const Region& region) const {
  int matches = 0;
  int count = 0;
  ForEachPixel(region, [&](int, int, Color color) {
    matches += matcher.Matches(color);
    ++count;
  });
  return static_cast<float>(matches) / static_cast<float>(count);
}

Picture::Region Picture::BoundsOf(const testing::Matcher<Color>& matcher) const {
  int left = mImage.size.width, top = mImage.size.height, right = 0, bottom = 0;
  ForEachPixel(kAll, [&](int x, int y, Color color) {
    if (!matcher.Matches(color)) return;
    left = std::min(left, x);
    top = std::min(top, y);
    right = std::max(right, x + 1);
    bottom = std::max(bottom, y + 1);
  });
  if (right == 0) return {};
  const auto width = static_cast<float>(mImage.size.width);
  const auto height = static_cast<float>(mImage.size.height);
  return {left / width, top / height, (right - left) / width, (bottom - top) / height};
}

void Picture::Save(std::string_view name) const {
  const std::filesystem::path path = DUVI_SHOTS_DIR "/" + std::string(name) + ".png";
  std::error_code error;
  std::filesystem::create_directories(path.parent_path(), error);
  std::vector<Color> opaque = mImage.pixels;
  for (Color& color : opaque) color.alpha = 255;
  EXPECT_TRUE(stbi_write_png(path.c_str(), mImage.size.width, mImage.size.height, sizeof(Color),
                             opaque.data(), 0))
      << path;
}

testing::Matcher<Picture::Color> IsColor(int red, int green, int blue, int tolerance) {
  return IsNearColor(red, green, blue, tolerance);
}

void platform::gpu::PrintTo(const Color& color, std::ostream* out) {
  *out << '(' << +color.red << ' ' << +color.green << ' ' << +color.blue << ' ' << +color.alpha
       << ')';
}
