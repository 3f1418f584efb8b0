#pragma once

#include <gmock/gmock.h>

#include <ostream>
#include <string_view>

#include "platform/gpu/Device.h"

/// A frame that was read back, to assert on. Places are fractions of it, from the top left.
class Picture {
 public:
  using Color = platform::gpu::Color;
  using Region = platform::gpu::Rect;

  static constexpr Region kAll{0, 0, 1, 1};

  explicit Picture(platform::gpu::Image image) : mImage(std::move(image)) {}

  platform::gpu::Size Size() const { return mImage.size; }
  Color At(float x, float y) const;
  Color Average(const Region& region = kAll) const;
  /// The share of the region's pixels, from 0 to 1, that match.
  float Share(const testing::Matcher<Color>& matcher, const Region& region = kAll) const;
  /// The smallest region that holds every pixel that matches; empty when none does.
  Region BoundsOf(const testing::Matcher<Color>& matcher) const;

  /// Writes shots/<name>.png in the build folder.
  void Save(std::string_view name) const;

 private:
  template <class Visit>
  void ForEachPixel(const Region& region, Visit visit) const;

  platform::gpu::Image mImage;
};

/// Matches a colour whose red, green and blue, from 0 to 255, are each within `tolerance`.
testing::Matcher<Picture::Color> IsColor(int red, int green, int blue, int tolerance = 4);
inline testing::Matcher<Picture::Color> IsBlack() { return IsColor(0, 0, 0); }

namespace platform::gpu {
void PrintTo(const Color& color, std::ostream* out);
}
