#pragma once

#include <cstdint>
#include <span>

class DataArray;

namespace mkdisc {

class Job;

/// Fails the job unless the game can play the chart as the song's record says. A part may lack some
/// difficulties: the job remarks on them, and the record gets a list of them, "lacks".
void CheckChart(Job& job, std::span<const uint8_t> chart, DataArray& record);

}  // namespace mkdisc
