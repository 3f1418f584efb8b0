#pragma once

namespace mkdisc {

struct Toolset;

/// Adds the converters of ".score", ".song" and ".music" files; docs/songs.md describes them.
void AddSongConverters(Toolset& toolset);

}  // namespace mkdisc
