#pragma once

#include <deque>
#include <memory>
#include <span>
#include <vector>

#include "engine/beatmatch/chart/FillInfo.h"
#include "engine/beatmatch/chart/GameGemInfo.h"
#include "engine/beatmatch/chart/GameGemList.h"
#include "engine/beatmatch/chart/SongParserSink.h"
#include "engine/beatmatch/chart/VocalNoteList.h"
#include "engine/math/BeatMap.h"
#include "engine/math/MeasureMap.h"
#include "engine/math/TempoMap.h"
#include "engine/system/data/DataArray.h"

class BeatMatcher;
class MidiReceiver;
class PlayerTrackConfigList;

/// How the chart's file is looked up in the table of checksums.
enum SongDataValidate : int {
  kSongDataNoValidation,
  kSongDataValidateByName,
  kSongDataValidateByPath,
};

/// The chart of one song: gems, phrases, fills and vocal notes by track and difficulty, and the
/// maps of its time, which are the global ones while it lives. The song database owns it.
class SongData : private InternalSongParserSink {
 public:
  struct TrackInfo {
    Symbol name;
    Symbol instrument;
    bool drumStyle = false;
    TickedInfoCollection<String> lyrics;
  };

  SongData();
  ~SongData() override;

  // Before loading. Sinks and matchers must outlive the load.

  void AddSink(SongParserSink* sink) { mSinks.push_back(sink); }
  void SetBeatMatcher(BeatMatcher* matcher) { mMatchers.push_back(matcher); }
  void SetSeparateParts(bool separate) { mSeparateParts = separate; }
  /// Keeps only what starts in the ticks [start, end).
  void SetSectionBounds(int startTick, int endTick);

  /// `song` holds (midi_file path) and (tracks ((instrument ...) ...)). Parts whose names have
  /// `suffix` are preferred. Without `sync`, Poll does the work. A song data loads only once.
  void Load(DataArray* song, int numDifficulties, PlayerTrackConfigList* configs,
            std::span<MidiReceiver* const> receivers, bool sync,
            SongDataValidate validate = kSongDataNoValidation, Symbol suffix = {});
  /// True once the load is over, whether or not it succeeded.
  bool Poll();
  /// The chart is missing or damaged, or lacks a player's part. No sink has been told anything.
  bool Fail() const { return mFailed; }

  // Tracks, the duplicates for extra players included. Each is read at its player's difficulty.

  int NumTracks() const { return static_cast<int>(mTracks.size()); }
  int NumDifficulties() const { return static_cast<int>(mLevels.size()); }
  const TrackInfo& GetTrackInfo(int track) const { return mTracks[track].info; }
  int TrackDifficulty(int track) const { return mTracks[track].difficulty; }
  /// -1 when there is none.
  int TrackNamed(Symbol name) const;

  GameGemList* GetGemList(int track) const;
  GameGemList* GetGemListByDiff(int track, int difficulty) const;
  GameGemInfoList* GetGemInfoList(int track, int player);
  const PhraseList* GetPhraseList(int track, BeatmatchPhraseType type) const;
  const TickedInfoCollection<String>* GetSubmixes(int track) const;
  DrumFillInfo* GetDrumFillInfo(int track) { return &mTracks[track].fills; }
  const FillInfo* GetFillInfo(int track) const { return &mTracks[track].fills; }
  const DrumMap* GetDrumMap(int track) const { return &mTracks[track].drumMap; }
  const VocalNoteList* GetVocalNoteList() const { return &mVocals; }

  // The song

  /// The chart's file name.
  String SongName() const;
  /// Never null.
  TempoMap* GetTempoMap() const { return mTempoMap.get(); }
  MeasureMap* GetMeasureMap() const { return mMeasureMap.get(); }
  SongPos CalcSongPos(float ms) const;

  // Changes for practice and training

  /// Takes the gems that are not wholly inside the times away from every player.
  void EnableGems(int track, float startMs, float endMs);
  /// See GameGemList::CopyGems. The player's gems of `dstTrack` become unplayed.
  void CopyGems(int srcStart, int srcEnd, int dstStart, int afterTick, int count, int difficulty,
                int dstTrack, int srcTrack, int player);
  void RecalculateGemTimes();
  bool GetFakeHitGemsInFill() const { return mFakeHitGemsInFill; }
  void SetFakeHitGemsInFill(bool fake) { mFakeHitGemsInFill = fake; }

 private:
  struct Track {
    TrackInfo info;
    DrumFillInfo fills;
    DrumMap drumMap;
    int difficulty = 0;
  };

  /// All tracks at one difficulty.
  struct Level {
    GameGemDB gems;
    GameGemInfoDB states;
    PhraseDB phrases;
    DrumMixDB mixes;
  };

  struct Loading;

  bool ReadChartFile(SongDataValidate validate);
  void SetFailed(std::string_view why);
  void PostLoad(PlayerTrackConfigList& configs);
  bool FitTracksToPlayers(PlayerTrackConfigList& configs);
  void DuplicateTrack(int source);
  void AnnounceTrack(int track);
  void ValidateVocalSPPhrases() const;
  void WarnAt(int tick, std::string_view what) const;

  void AddTrack(int track, Symbol name, Symbol instrument, bool drumStyle) override;
  void AddMultiGem(int difficulty, const MultiGemInfo& info) override;
  void AddVocalNote(const VocalNote& note) override;
  void OnTambourineGem(int tick) override;
  void StartVocalPlayerPhrase(int tick, int player) override;
  void EndVocalPlayerPhrase(int tick, int player) override;
  void AddPhrase(BeatmatchPhraseType type, int difficulty, int track,
                 const Phrase& phrase) override;
  void AddDrumFill(int track, int lanes, int startTick, int endTick) override;
  void AddMix(int track, int tick, int difficulty, std::string_view name) override;
  void AddLyricEvent(int track, int tick, std::string_view text) override;
  void DrumMapLane(int track, int tick, int lane, bool on) override;
  void AddBeat(int tick, int level) override;

  String mChartPath;
  bool mSeparateParts = true;
  int mSectionStartTick = -1;
  int mSectionEndTick = -1;
  bool mFakeHitGemsInFill = false;
  bool mFailed = false;
  std::vector<SongParserSink*> mSinks;
  std::vector<BeatMatcher*> mMatchers;

  std::deque<Track> mTracks;
  std::vector<Level> mLevels;
  VocalNoteList mVocals;
  std::shared_ptr<TempoMap> mTempoMap;
  std::shared_ptr<MeasureMap> mMeasureMap;
  BeatMap mBeatMap;
  std::unique_ptr<Loading> mLoading;
};
