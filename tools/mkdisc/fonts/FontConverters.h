#pragma once

namespace mkdisc {

struct Toolset;

/// Adds the converter of ".face" files, which makes a font's texture, and the computed field
/// "Font.face", which gives a font the measures of that texture. docs/data-formats.md has an
/// example.
void AddFontConverters(Toolset& toolset);

}  // namespace mkdisc
