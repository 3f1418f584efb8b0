#pragma once

#include <span>

#include "mkdisc/song/ChartCheck.h"
#include "mkdisc/song/Recording.h"

namespace mkdisc {

class Job;

bool IsPlayed(Symbol instrument);
float LengthMs(const std::vector<Stem>& stems);

/// The song's multitrack audio. Silence fills the time up to `ms`, since the game ends a song with
/// its audio.
void WriteAudio(Job& job, std::vector<Stem> stems, float ms = 0);

/// What the player's speech is compared with. The game wants the file even where nobody speaks.
void WriteSpeech(Job& job, std::span<const Stem> recordings);

/// All other files of a song but its chart. One that is in no list, and so has no rank, has the
/// parts that have tracks.
void WriteSong(Job& job, const DataArray* source, std::vector<Stem> stems,
               const ChartSummary& chart);

}  // namespace mkdisc
