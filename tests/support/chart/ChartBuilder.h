#pragma once

#include <deque>
#include <initializer_list>
#include <map>
#include <string>
#include <string_view>

/// One track of a ChartBuilder. Events may be added in any order; gems are for the top difficulty
/// unless another is given.
class ChartTrack {
 public:
  explicit ChartTrack(std::string_view name);

  ChartTrack& Note(int tick, int note, int length = 60);
  ChartTrack& Gem(int tick, std::initializer_list<int> lanes, int length = 60, int difficulty = 3);
  ChartTrack& Fill(int tick, int length);
  ChartTrack& Sing(int tick, int pitch, int length, std::string_view syllable);
  ChartTrack& Text(int tick, std::string_view text) { return Meta(tick, 1, text); }
  ChartTrack& Tempo(int tick, int beatsPerMinute);
  ChartTrack& Meta(int tick, int type, std::string_view data);
  /// The bytes of an event, without its time.
  ChartTrack& Raw(int tick, std::string_view bytes);

  std::string Chunk() const;

 private:
  std::multimap<int, std::string> mEvents;
};

/// Writes the MIDI file of a chart. Until it is given a tempo, 480 ticks are 500 ms.
class ChartBuilder {
 public:
  /// The game's own sections "beatmatcher" and "objects" "MidiParser", as configuration text.
  /// Entries in `overrides` hide those of the same key.
  static std::string Config(std::string_view overrides = "");

  ChartTrack& TempoTrack() { return mTracks.front(); }
  ChartTrack& AddTrack(std::string_view name) { return mTracks.emplace_back(name); }

  std::string File(int ticksPerQuarter = 480) const;

 private:
  std::deque<ChartTrack> mTracks{ChartTrack("tempo")};
};
