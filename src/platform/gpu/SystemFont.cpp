#include "platform/gpu/SystemFont.h"

#pragma GCC diagnostic ignored "-Wunused-function"
#include <stb/stb_easy_font.h>

namespace platform::gpu::SystemFont {
namespace {

/// Logical units are wider than tall on a wide screen; these make the font's own pixels square.
constexpr float kScaleX = 0.95f;
constexpr float kScaleY = 1.2667f;
constexpr float kTopMargin = 2;
constexpr size_t kMaxQuadsPerGlyph = 32;

/// A vertex as the font library writes it.
struct Corner {
  float x, y, z;
  uint32_t color;
};

}  // namespace

void AppendLine(std::string_view line, float x, float y, std::vector<Vertex>& quads) {
  for (const char character : line) {
    char glyph[] = {character >= ' ' && character <= '~' ? character : '?', '\0'};
    std::array<Corner, 4 * kMaxQuadsPerGlyph> corners;
    const int numQuads = stb_easy_font_print(0, 0, glyph, nullptr, corners.data(), sizeof corners);
    for (int i = 0; i < 4 * numQuads; ++i) {
      quads.push_back(
          {.position = {x + corners[i].x * kScaleX, y + kTopMargin + corners[i].y * kScaleY, 0}});
    }
    x += static_cast<float>(stb_easy_font_width(glyph)) * kScaleX;
  }
}

}  // namespace platform::gpu::SystemFont
