#include "mkdisc/fonts/GlyphSheet.h"

#include <algorithm>
#include <cmath>

#include "engine/math/Scalar.h"

namespace mkdisc {
namespace {

constexpr int kSmallestSide = 128;
constexpr int kLargestSide = 2048;
/// Meshes keep texture coordinates in this many steps, so the edges of cells have to lie on them.
constexpr int kTexCoordSteps = 512;
constexpr int kLineHeightStep = kLargestSide / kTexCoordSteps;
/// Clear pixels between the ink and the edge of its cell, and between cells. They keep filtering
/// from cutting a glyph off, and from mixing its neighbours in when it is drawn small.
constexpr int kMargin = 2;
constexpr int kGutter = 8;
constexpr float kLeastKerningPixels = 0.25f;
constexpr uint8_t kNoBreakSpace = 0xA0;

bool IsPrintable(int code) { return (code >= ' ' && code <= '~') || code >= kNoBreakSpace; }

}  // namespace

std::unique_ptr<GlyphSheet> GlyphSheet::Make(String typeface, int lineHeight) {
  constexpr size_t kHeaderBytes = 12;
  if (typeface.size() < kHeaderBytes || lineHeight <= 2 * kMargin || lineHeight > kLargestSide)
    return nullptr;
  std::unique_ptr<GlyphSheet> sheet(new GlyphSheet(std::move(typeface), lineHeight));
  const auto* bytes = reinterpret_cast<const uint8_t*>(sheet->mTypeface.data());
  const int start = stbtt_GetFontOffsetForIndex(bytes, 0);
  if (start < 0 || !stbtt_InitFont(&sheet->mFont, bytes, start)) return nullptr;
  sheet->FindGlyphs();
  sheet->FitToLine();
  return sheet->Arrange() ? std::move(sheet) : nullptr;
}

GlyphSheet::GlyphSheet(String typeface, int lineHeight)
    : mTypeface(std::move(typeface)), mLineHeight(RoundUp(lineHeight, kLineHeightStep)) {}

void GlyphSheet::FindGlyphs() {
  for (int code = 0; code < RndFont::kNumChars; ++code) {
    const int index = stbtt_FindGlyphIndex(&mFont, code == kNoBreakSpace ? ' ' : code);
    if (IsPrintable(code) && index != 0) mGlyphs.push_back({static_cast<uint8_t>(code), index});
  }
}

void GlyphSheet::FitToLine() {
  int capHeight = 0;
  stbtt_GetCodepointBox(&mFont, 'H', nullptr, nullptr, nullptr, &capHeight);
  int reach = 1;  // Of any ink, from the middle of the capitals.
  for (const Glyph& glyph : mGlyphs) {
    int low = 0;
    int high = 0;
    stbtt_GetGlyphBox(&mFont, glyph.index, nullptr, &low, nullptr, &high);
    reach = std::max({reach, high - capHeight / 2, capHeight / 2 - low});
  }
  mScale = (mLineHeight / 2.0f - kMargin) / reach;
  mBaseline = std::lround((mLineHeight + capHeight * mScale) / 2);

  for (Glyph& glyph : mGlyphs) {
    int advance = 0;
    stbtt_GetGlyphHMetrics(&mFont, glyph.index, &advance, nullptr);
    glyph.advance = advance * mScale;
    stbtt_GetGlyphBitmapBox(&mFont, glyph.index, mScale, mScale, &glyph.left, &glyph.top,
                            &glyph.right, &glyph.bottom);
  }
}

bool GlyphSheet::Arrange() {
  for (int side = kSmallestSide; side <= kLargestSide; side *= 2) {
    if (ArrangeOn(side, side / 2) || ArrangeOn(side, side)) return true;
  }
  return false;
}

bool GlyphSheet::ArrangeOn(int width, int height) {
  mWidth = width;
  mHeight = height;
  const int step = std::max(1, width / kTexCoordSteps);
  int x = 0;
  int y = 0;
  for (Glyph& glyph : mGlyphs) {
    const bool hasInk = glyph.right > glyph.left;
    glyph.width = hasInk ? RoundUp(glyph.Overhang() + glyph.right + 2 * kMargin, step) : 0;
    if (x + glyph.width > width) {
      x = 0;
      y += mLineHeight + kGutter;
    }
    if (glyph.width > width || y + mLineHeight > height) return false;
    glyph.x = x;
    glyph.y = y;
    x += glyph.width + kGutter;
  }
  return true;
}

std::array<RndFont::CharInfo, RndFont::kNumChars> GlyphSheet::CharInfos() const {
  constexpr float kSpacesPerTab = 3;
  const auto fraction = [](int pixels, int whole) { return static_cast<float>(pixels) / whole; };
  std::array<RndFont::CharInfo, RndFont::kNumChars> infos;
  for (const Glyph& glyph : mGlyphs) {
    infos[glyph.code] = {fraction(glyph.x, mWidth), fraction(glyph.y, mHeight),
                         fraction(glyph.width, mLineHeight),
                         (glyph.Overhang() + glyph.advance) / mLineHeight};
  }
  infos['\t'].advance = kSpacesPerTab * infos[' '].advance;
  return infos;
}

std::vector<RndFont::KernInfo> GlyphSheet::Kerning() const {
  std::vector<RndFont::KernInfo> pairs;
  for (const Glyph& first : mGlyphs) {
    for (const Glyph& second : mGlyphs) {
      const float pixels =
          stbtt_GetGlyphKernAdvance(&mFont, first.index, second.index) * mScale - second.Overhang();
      if (std::abs(pixels) < kLeastKerningPixels) continue;
      pairs.push_back(
          {static_cast<char>(first.code), static_cast<char>(second.code), pixels / mLineHeight});
    }
  }
  return pairs;
}

Image GlyphSheet::Render() const {
  std::vector<uint8_t> coverage(mWidth * mHeight);
  for (const Glyph& glyph : mGlyphs) {
    if (glyph.width == 0) continue;
    const int x = glyph.x + kMargin + glyph.Overhang() + glyph.left;
    const int y = glyph.y + mBaseline + glyph.top;
    stbtt_MakeGlyphBitmap(&mFont, &coverage[y * mWidth + x], glyph.right - glyph.left,
                          glyph.bottom - glyph.top, mWidth, mScale, mScale, glyph.index);
  }
  Image image{mWidth, mHeight};
  image.pixels.reserve(coverage.size());
  for (const uint8_t alpha : coverage) image.pixels.push_back({255, 255, 255, alpha});
  return image;
}

}  // namespace mkdisc
