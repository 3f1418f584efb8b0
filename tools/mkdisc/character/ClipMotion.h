#pragma once

#include "mkdisc/scene/FieldValues.h"

namespace mkdisc {

/// The hook of "CharClipSamples.motion": samples the sums of rhythms and keys that describe a
/// clip's channels. See docs/characters.md. Mistakes are script errors.
void SetClipMotion(ComputedField& field);

}  // namespace mkdisc
