#pragma once

#include <optional>
#include <string_view>

#include "mkdisc/audio/AudioClip.h"

namespace mkdisc {

class Job;
struct Toolset;

/// Nothing when the file cannot be read, which fails the job.
std::optional<AudioClip> ReadClip(Job& job, std::string_view path);

/// Adds the converters of ".wav", ".sample", ".bank" and ".tracks" files; docs/audio.md describes
/// them.
void AddAudioConverters(Toolset& toolset);

}  // namespace mkdisc
