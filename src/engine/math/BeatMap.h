#pragma once

/// The beats of a song as its chart marks them, which need not be quarter notes. The song data
/// owns its map. Until it has two beats, it counts quarter notes from tick 0.

#include <vector>

class BeatMap {
 public:
  /// A map that is the global one gives way to the default.
  ~BeatMap();

  /// A level above 0 marks a downbeat. Refused unless it comes after every beat so far.
  bool AddBeat(int tick, int level);

  /// Both run on at the pace of the first and of the last two beats.
  float Beat(float tick) const;
  float Beat(int tick) const { return Beat(static_cast<float>(tick)); }
  float BeatToTick(float beat) const;

  /// In a map without beats, every fourth is a downbeat.
  bool IsDownbeat(int beat) const;

  int NumBeats() const { return static_cast<int>(mBeats.size()); }

 private:
  struct Mark {
    float tick;
    bool downbeat;
  };

  std::vector<Mark> mBeats;
};

/// The map of the current song. Never null: without a song it has no beats.
extern BeatMap* TheBeatMap;

/// The caller keeps ownership.
void SetTheBeatMap(BeatMap* map);
void ResetTheBeatMap();
