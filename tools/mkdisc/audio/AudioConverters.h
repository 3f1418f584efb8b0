#pragma once

namespace mkdisc {

struct Toolset;

/// Adds the converters of ".wav", ".sample", ".bank" and ".tracks" files; docs/audio.md describes
/// them.
void AddAudioConverters(Toolset& toolset);

}  // namespace mkdisc
