#pragma once

#include <stb/stb_truetype.h>

#include <memory>
#include <vector>

#include "engine/rnd/text/RndFont.h"
#include "mkdisc/textures/TextureWriter.h"

namespace mkdisc {

/// The Latin-1 glyphs of a TrueType or OpenType typeface, arranged in rows on one texture. A cell
/// is as wide as it is high, so a text's size is its line height; capitals sit in the middle of a
/// line.
class GlyphSheet {
 public:
  /// `typeface` is the contents of a trusted font file. Null when it is none, or when the glyphs do
  /// not fit the largest texture with lines of `lineHeight` pixels.
  static std::unique_ptr<GlyphSheet> Make(String typeface, int lineHeight);

  int Width() const { return mWidth; }
  int Height() const { return mHeight; }
  int LineHeight() const { return mLineHeight; }
  std::array<RndFont::CharInfo, RndFont::kNumChars> CharInfos() const;
  std::vector<RndFont::KernInfo> Kerning() const;
  /// White, with the glyphs in its alpha.
  Image Render() const;

 private:
  /// In pixels, and down is positive.
  struct Glyph {
    uint8_t code = 0;
    int index = 0;  ///< The typeface's own.
    // The ink, from the pen on the baseline.
    int left = 0;
    int top = 0;
    int right = 0;
    int bottom = 0;
    float advance = 0;
    // Its cell in the texture.
    int x = 0;
    int y = 0;
    int width = 0;

    /// A quad starts at the pen, so ink to the left of that is moved right, and kerned back.
    int Overhang() const { return std::max(0, -left); }
  };

  GlyphSheet(String typeface, int lineHeight);

  void FindGlyphs();
  void FitToLine();
  bool Arrange();
  bool ArrangeOn(int width, int height);

  String mTypeface;
  stbtt_fontinfo mFont{};  ///< Points into mTypeface.
  int mLineHeight = 0;
  float mScale = 0;  ///< Pixels for each of the typeface's units.
  int mBaseline = 0;
  int mWidth = 0;
  int mHeight = 0;
  std::vector<Glyph> mGlyphs;
};

}  // namespace mkdisc
