#pragma once

#include <vector>

#include "engine/beatmatch/TrackType.h"
#include "engine/beatmatch/chart/SongParserSink.h"

class PlayerTrackConfigList;
class SongData;

/// Works out, from the loaded chart, what each player could score: the basis of stars, and of
/// evening out a head-to-head game. A player is a user number. The song database owns it.
class MultiplayerAnalyzer : public SongParserSink {
 public:
  explicit MultiplayerAnalyzer(SongData* songData) : mSongData(songData) {}

  /// Before the chart is read. The list must outlive the load.
  void Configure(const PlayerTrackConfigList* configs);
  void AddTrack(int track, Symbol name, Symbol instrument, bool drumStyle) override;
  void AddMultiGem(int track, const GameGem& gem) override;
  void AddPhrase(BeatmatchPhraseType, int, const Phrase&) override {}
  /// Once TheSongDB knows the coda and the solos.
  void PostLoad();

  /// Every gem, without a multiplier.
  float GetMaxPoints(int player) const { return TotalsOf(player).max; }
  /// Every gem in one streak.
  float GetMaxStreakPoints(int player) const { return TotalsOf(player).maxStreak; }
  /// Perfect solos, and the coda.
  float GetBonusPoints(int player) const { return TotalsOf(player).solo + TotalsOf(player).coda; }
  int TotalBasePoints() const;
  void CorrectBasePoints(int player, int maxPoints, int maxStreakPoints, int bonusPoints);
  /// What slot 0 can score for each point that slot 1 can; 0 when either is empty.
  float GetNormalizationFactor() const;

 private:
  struct GemScore {
    int tick = 0;
    float points = 0;
  };
  struct Totals {
    float max = 0;
    float maxStreak = 0;
    float solo = 0;
    float coda = 0;
  };
  struct Part {
    TrackType type = kTrackNone;
    std::vector<GemScore> gems;  ///< Only during the load.
    Totals totals;
  };

  /// Zeros for a number that no player has.
  Totals TotalsOf(int player) const;
  /// -1 for a user who does not play.
  int TrackOf(int player) const;
  void AddSolos(int player);
  void AddGems(int player);
  void AddCodas(int player);

  SongData* mSongData = nullptr;
  const PlayerTrackConfigList* mConfigs = nullptr;
  std::vector<Part> mParts;
  // Of the track whose gems are arriving.
  int mHeadPoints = 0;
  int mTailPoints = 0;
};
