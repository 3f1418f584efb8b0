#pragma once

class CharClipSamples;

namespace CharClipUtl {

/// Records the clip anew from the transforms of its clip set, which it animates to each of so many
/// frames from `start` to `end`.
void SetCharClipSamples(CharClipSamples* clip, int samples, float start, float end);

}  // namespace CharClipUtl
