#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/system/Symbol.h"

class DataArray;

namespace mkdisc {

class Job;

/// What the rest of a song needs to know of its chart.
struct ChartSummary {
  /// The parts that the record ranks, in the order of the game's tracks. None without a rank.
  std::vector<Symbol> parts;
  float lastNoteMs = 0;
  float endMs = 0;
};

/// Charts are read by the game's own parser, which needs the game's own configuration. On the main
/// thread, before any CheckChart.
void LoadChartRules();

/// Fails the job, and gives nothing, unless the game can play the chart as the song's record says.
/// A part may lack some difficulties: the job remarks on them, and the record gets a list of them,
/// "lacks".
std::optional<ChartSummary> CheckChart(Job& job, std::span<const uint8_t> chart, DataArray& record);

}  // namespace mkdisc
