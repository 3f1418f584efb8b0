#pragma once

namespace Vtn {

/// A rectangle on the screen, by its top left corner and its size.
struct Rect {
  float x = 0;
  float y = 0;
  float w = 0;
  float h = 0;

  constexpr bool operator==(const Rect&) const = default;
};

}  // namespace Vtn
