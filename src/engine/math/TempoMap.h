#pragma once

/// Converts between a chart's ticks and milliseconds. The song data owns its map.

#include <vector>

#include "engine/math/SongPos.h"

class TempoMap {
 public:
  /// A map that is the global one gives way to the default.
  virtual ~TempoMap();

  /// Both run on before the start and after the last change of tempo.
  virtual float TickToTime(float tick) const = 0;
  virtual float TimeToTick(float ms) const = 0;

  /// Milliseconds per beat.
  virtual float GetTempo(int tick) const = 0;

  /// Called once the map is complete.
  virtual void Finalize() {}
};

/// A tempo that changes in steps. It is 120 beats a minute until the first of them.
class MultiTempoTempoMap : public TempoMap {
 public:
  float TickToTime(float tick) const override;
  float TimeToTick(float ms) const override;
  float GetTempo(int tick) const override;
  void Finalize() override { mPoints.shrink_to_fit(); }

  /// A point at the tick of the last one replaces it. An earlier one is refused, and so is a tempo
  /// that is not positive.
  bool AddTempoInfoPoint(int tick, int microsecondsPerBeat);

  /// Removes the points after a tick; -1 removes all.
  void WipeTempoInfoPoints(int afterTick);

  int NumTempoInfoPoints() const { return static_cast<int>(mPoints.size()); }

 private:
  /// In double precision, so that no error builds up over thousands of changes.
  struct Point {
    double tick = 0;
    double ms = 0;
    double msPerBeat = 500;

    double TimeAt(double at) const { return ms + (at - tick) * msPerBeat / kTicksPerBeat; }
    double TickAt(double at) const { return tick + (at - ms) * kTicksPerBeat / msPerBeat; }
  };

  Point PointInForce(double Point::*measure, double value) const;

  std::vector<Point> mPoints;
};

/// The map of the current song. Never null: without a song it is a steady 120 beats a minute.
extern TempoMap* TheTempoMap;

/// The caller keeps ownership.
void SetTheTempoMap(TempoMap* map);
void ResetTheTempoMap();
