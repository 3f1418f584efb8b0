#pragma once

#include <string>

/// Scene text for "block.font", whose every glyph is a solid square of the text's size.
inline const std::string kBlockFont = R"(
  (Mat "block.mat" (prelit TRUE) (use_environ FALSE) (z_mode disable))
  (Font "block.font" (mat "block.mat") (tex_cell_size 0.25 0.5)
    (char_table {foreach_int $c 0 256 {if_else {> $c 32} (0.5 0.25 1 1) (0 0 0 {== $c 32})}})))";
