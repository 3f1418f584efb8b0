#pragma once

namespace mkdisc {

struct Toolset;

/// Adds the converters of ".score" and ".song" files; docs/songs.md describes them.
void AddSongConverters(Toolset& toolset);

}  // namespace mkdisc
