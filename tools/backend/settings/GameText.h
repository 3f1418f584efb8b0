#pragma once

#include <string>
#include <string_view>

#include "engine/system/Locale.h"

/// A text as a game can show it. Games are in Latin-1, and cut one at the first letter that this
/// lacks, such as a typographic apostrophe.
inline std::string GameText(std::string_view utf8) { return ASCIItoUTF8(UTF8toASCII(utf8)); }
