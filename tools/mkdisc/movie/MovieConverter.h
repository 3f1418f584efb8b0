#pragma once

namespace mkdisc {

struct Toolset;

/// Adds the converter of ".movie" files; docs/data-formats.md describes them.
void AddMovieConverter(Toolset& toolset);

}  // namespace mkdisc
