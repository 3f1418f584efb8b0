#pragma once

/// A stretch of a chart, in ticks.
struct Extent {
  int start = 0;
  int end = 0;

  /// The end is not part of it.
  bool Contains(int tick) const { return tick >= start && tick < end; }
  bool operator==(const Extent&) const = default;
};
