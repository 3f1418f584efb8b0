#pragma once

#include <memory>
#include <span>
#include <vector>

#include "engine/beatmatch/chart/SongData.h"
#include "game/band/songs/Extent.h"
#include "game/band/songs/PracticeSection.h"
#include "game/play/song/PhraseAnalyzer.h"

class DataEventList;
class MultiplayerAnalyzer;

/// A place in a song as a musician counts it, from 0.
struct MBT {
  int measure = 0;
  int beat = 0;
  int tick = 0;
};

/// The chart of the song being played, and what the game works out from it: solos, energy phrases
/// and unisons, the coda, the sections and the points to be had. The game owns it.
class SongDB : public SongParserSink {
 public:
  /// The bits of a gem's state within the phrases of one type.
  enum GemState : uint8_t { kOpensPhrase = 1, kInPhrase = 2, kClosesPhrase = 4 };

  /// Becomes TheSongDB.
  SongDB();
  ~SongDB() override;

  SongData* GetData() { return &mData; }
  /// Before the chart is read.
  void PreLoad(PlayerTrackConfigList* configs);
  /// After the chart, with the events of its text track.
  void PostLoad(const DataEventList* events);

  void SetNumTracks(int count) override { mTracks.reserve(count); }
  void AddTrack(int track, Symbol name, Symbol instrument, bool drumStyle) override;
  void AddMultiGem(int track, const GameGem& gem) override;
  void AddPhrase(BeatmatchPhraseType type, int track, const Phrase& phrase) override;

  // Points

  float GetBaseMaxPoints(int player) const;
  float GetBaseMaxStreakPoints(int player) const;
  float GetBaseBonusPoints(int player) const;
  int TotalBasePoints() const;
  /// For a player who works out their own. Returns the new normalisation factor.
  float CorrectBasePoints(int player, int maxPoints, int maxStreakPoints, int bonusPoints);
  /// What makes the two parts of a duel worth the same.
  float GetScoreNormalizationFactor(int slot) const;

  // Gems, at each track's own difficulty

  int GetNumTracks() const { return mData.NumTracks(); }
  int GetNumTrackData() const { return static_cast<int>(mTracks.size()); }
  GameGemList* GetGemList(int track) const { return mData.GetGemList(track); }
  std::span<const GameGem> GetGems(int track) const { return GetGemList(track)->Gems(); }
  const GameGem& GetGem(int track, int index) const { return GetGemList(track)->GetGem(index); }
  int GetTotalGems(int track) const { return GetGemList(track)->NumGems(); }
  GameGemInfoList* GetGemInfos(int track, int player) {
    return mData.GetGemInfoList(track, player);
  }
  const VocalNoteList* GetVocalNoteList() const { return mData.GetVocalNoteList(); }
  const FillInfo* GetFillInfo(int track, int /*tick*/ = 0) const {
    return mData.GetFillInfo(track);
  }
  bool IsAlternateGem(int track, int tick, int slot) const;
  /// Whether it is that player's turn in a tug of war, as it always is in a song that marks none.
  bool IsActive(float ms, int track, int player) const;

  void SetFakeHitGemsInFill(bool fake) { mData.SetFakeHitGemsInFill(fake); }
  void RecalculateGemTimes() { mData.RecalculateGemTimes(); }
  void EnableGems(int track, float startMs, float endMs) {
    mData.EnableGems(track, startMs, endMs);
  }

  // Time

  MBT GetMBT(int tick) const;
  int GetBeatsPerMeasure(int tick) const;
  /// 0 for a chart without an end event.
  float GetSongDurationMs() const { return mDurationMs; }
  void SetSongDurationMs(float ms) { mDurationMs = ms; }
  /// -1 for a song without one.
  int GetCodaStartTick() const { return mCodaStartTick; }
  bool IsInCoda(int tick) const { return mCodaStartTick >= 0 && tick >= mCodaStartTick; }
  const std::vector<PracticeSection>& GetPracticeSections() const { return mSections; }

  // Phrases. Any type but kCommonPhrase stands for the solos.

  /// Gives the first phrase that has not ended before the tick, and returns whether the tick is in
  /// it.
  bool GetPhraseExtents(BeatmatchPhraseType type, int track, int tick, int& start, int& end) const;
  bool GetCommonPhraseExtent(int track, int phraseID, Extent& out) const;
  /// GemState bits for each gem. Only solos have them, and only on a track that has a solo.
  std::span<const uint8_t> GetGemStates(int track, BeatmatchPhraseType type) const;
  bool IsInPhrase(BeatmatchPhraseType type, int track, int gem) const;
  /// For each gem, the ID of its energy phrase, or -1.
  const std::vector<int>& GetPhraseIDs(int track) const { return mTracks[track].gemPhraseIDs; }
  /// For each ID, a bit for each track that takes part.
  const std::vector<int>& GetSpotlightPhraseInfo() const { return mPhrases.GetPhrases(); }
  /// -1 outside the energy phrases.
  int GetCommonPhraseID(int track, int tick) const;

 private:
  struct TrackData {
    Symbol instrument;
    std::vector<Extent> solos;
    std::vector<uint8_t> soloStates;
    std::vector<Extent> commons;
    std::vector<int> gemPhraseIDs;
    std::vector<int> commonByID;  ///< Indices of `commons`; -1 for an ID that the track lacks.
  };

  bool WantsCommonPhrases(int track) const;
  void ParseEvents(const DataEventList& events);
  void SetupSoloStates(int track);
  void SetupCommonPhrases(int track);
  void DisableCodaGems(int track);
  void SetupPracticeSections(const DataEventList& events);

  SongData mData;
  std::vector<TrackData> mTracks;
  PhraseAnalyzer mPhrases;
  std::unique_ptr<MultiplayerAnalyzer> mPoints;
  float mNormalization = 1;
  float mDurationMs = 0;
  int mCodaStartTick = -1;
  std::vector<PracticeSection> mSections;
};

/// Null while there is no game.
extern SongDB* TheSongDB;

/// The stars that `score` earns on the user's own part of the loaded song.
int GetStarsForScore(int score, int userNum);
