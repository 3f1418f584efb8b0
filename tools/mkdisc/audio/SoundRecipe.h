#pragma once

#include "engine/system/data/DataArray.h"
#include "mkdisc/audio/AudioClip.h"

namespace mkdisc {

/// Synthesises a short mono sound from layers such as (sine 0.2 440 (to 880)), which docs/audio.md
/// describes. The result is the same every time, and peaks at -3 dB. Mistakes are script errors.
AudioClip SynthesizeSound(const DataArray* layers);

}  // namespace mkdisc
