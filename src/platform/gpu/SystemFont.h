#pragma once

#include <string_view>
#include <vector>

#include "platform/gpu/Types.h"

/// The built-in font, for messages that must show without any data from the disc. Its glyphs are
/// made of small untextured quads, so they are sharp at any resolution. Sizes are logical units.
namespace platform::gpu::SystemFont {

inline constexpr int kCellHeight = 20;

/// Appends the quads of one line of text whose top left corner is (x, y). A character outside
/// printable ASCII shows as a question mark.
void AppendLine(std::string_view line, float x, float y, std::vector<Vertex>& quads);

}  // namespace platform::gpu::SystemFont
