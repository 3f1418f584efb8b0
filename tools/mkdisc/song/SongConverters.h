#pragma once

#include <optional>

#include "mkdisc/audio/AudioClip.h"

class DataArray;

namespace mkdisc {

class Job;
struct Toolset;

/// Plays a score that has no record, and mixes it to a stereo loop. Nothing when that fails the
/// job.
std::optional<AudioClip> RecordMusic(Job& job, const DataArray* source);

/// Adds the converters of ".score", ".song", ".music" and ".beats" files; docs/songs.md describes
/// them.
void AddSongConverters(Toolset& toolset);

}  // namespace mkdisc
