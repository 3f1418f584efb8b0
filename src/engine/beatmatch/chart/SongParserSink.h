#pragma once

#include <string_view>

#include "engine/beatmatch/chart/GameGem.h"
#include "engine/beatmatch/chart/PhraseList.h"

struct VocalNote;

/// Is told the finished chart by the song data: track by track, its phrases and then its gems.
class SongParserSink {
 public:
  virtual ~SongParserSink() = default;

  virtual void SetNumTracks(int /*count*/) {}
  virtual void AddTrack(int track, Symbol name, Symbol instrument, bool drumStyle) = 0;
  virtual void AddMultiGem(int track, const GameGem& gem) = 0;
  virtual void AddPhrase(BeatmatchPhraseType type, int track, const Phrase& phrase) = 0;
};

/// Is told each item of a chart as the SongParser completes it.
class InternalSongParserSink {
 public:
  static constexpr int kAllDifficulties = -1;

  virtual ~InternalSongParserSink() = default;

  virtual void AddTrack(int track, Symbol name, Symbol instrument, bool drumStyle) = 0;
  virtual void AddMultiGem(int difficulty, const MultiGemInfo& info) = 0;
  virtual void AddVocalNote(const VocalNote& note) = 0;
  virtual void OnTambourineGem(int tick) = 0;
  virtual void StartVocalPlayerPhrase(int tick, int player) = 0;
  virtual void EndVocalPlayerPhrase(int tick, int player) = 0;
  virtual void AddPhrase(BeatmatchPhraseType type, int difficulty, int track,
                         const Phrase& phrase) = 0;
  virtual void AddDrumFill(int track, int lanes, int startTick, int endTick) = 0;
  virtual void AddMix(int track, int tick, int difficulty, std::string_view name) = 0;
  virtual void AddLyricEvent(int track, int tick, std::string_view text) = 0;
  virtual void DrumMapLane(int track, int tick, int lane, bool on) = 0;
  virtual void AddBeat(int tick, int level) = 0;
};
