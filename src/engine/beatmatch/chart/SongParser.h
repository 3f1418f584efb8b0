#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "engine/beatmatch/chart/MidiReceiver.h"
#include "engine/beatmatch/chart/SongParserSink.h"
#include "engine/beatmatch/chart/VocalNote.h"
#include "engine/system/data/DataArray.h"

class BinStream;

/// Turns a MIDI chart into gems, phrases, fills and vocal notes for its sink. It reads the file
/// several times: for the beats, for the other tracks that are not parts, and then once for each
/// part, in the order of the song's audio. The song data owns it while it loads.
class SongParser : private MidiReceiver {
 public:
  /// The two maps are replaced in each pass.
  SongParser(InternalSongParserSink& sink, int numDifficulties, bool separateParts, Symbol suffix,
             std::shared_ptr<TempoMap>& tempoMap, std::shared_ptr<MeasureMap>& measureMap);
  ~SongParser() override;

  /// It too is told of every track that is read.
  void AddReceiver(MidiReceiver* receiver) { mReceivers.push_back(receiver); }
  void SetNumPlayers(int count) { mNumPlayers = count; }
  /// Keeps only what starts in the ticks [start, end). A start of -1 keeps all.
  void SetSectionBounds(int startTick, int endTick) { mSection = {startTick, endTick}; }

  /// `songTracks` has an entry (instrument ...) for each part that is wanted.
  void ReadMidiFile(BinStream& stream, std::string_view filename, const DataArray* songTracks);
  /// Reads a few events.
  void Poll();
  bool IsReading() const { return mReader != nullptr; }
  /// The file is damaged, or has no tempo track ahead of its other tracks.
  bool Fail() const { return mFailed; }

 private:
  static constexpr int kClosed = -1;
  static constexpr int kNumMarkedPlayers = 2;

  enum class Pass { kBeat, kOtherTracks, kParts };
  enum class TrackKind { kNone, kGems, kVocals, kBeat };

  struct PartInfo {
    Symbol name;
    Symbol instrument;
    String suffix;
  };

  struct TickRange {
    bool Contains(int tick) const { return tick >= start && tick < end; }

    int start = kClosed;
    int end = kClosed;
  };

  struct GemInProgress {
    int tick = kClosed;
    int players = 0;
  };

  struct DifficultyInfo {
    std::vector<GemInProgress> lanes;
    TickRange forcedNoStrum;
    TickRange forcedStrum;
  };

  struct Syllable {
    int tick = 0;
    String text;
  };

  struct VocalNoteInProgress {
    VocalNote note;
    bool hasPitch = false;
    bool hasSyllable = false;
    bool slide = false;
  };

  /// All that is open in the track being read.
  struct TrackState {
    TrackKind kind = TrackKind::kNone;
    bool drumStyle = false;
    std::vector<DifficultyInfo> difficulties;
    std::array<int, kNumPhraseTypes> phraseStarts{kClosed, kClosed, kClosed, kClosed};
    int fillStart = kClosed;
    int fillLanes = 0;
    VocalNoteInProgress vocal;
    std::optional<VocalNote> lastVocalNote;
    std::optional<Syllable> pendingSyllable;
  };

  // Tracks and passes
  std::optional<PartInfo> ParsePartName(Symbol name) const;
  void AnalyzeTrackList(const std::vector<Symbol>& names, const DataArray* songTracks);
  bool SuffixMatches(const PartInfo& part) const;
  void StartPass();
  bool AdvancePass();
  bool ShouldReadTrack(std::string_view name) const;
  bool OnTrackName(std::string_view name);
  void StartPart(const PartInfo& part);
  bool InSection(int tick) const { return mSection.start == kClosed || mSection.Contains(tick); }
  float TimeAt(int tick) const;

  // Parts
  void OnPartText(int tick, std::string_view text);
  void ParseText(int tick, std::string_view command);
  void OnGemTrackNote(int tick, int note, bool on);
  void OnPhraseNote(int tick, BeatmatchPhraseType type, bool on);
  void OnFillNote(int tick, int lane, bool on);
  std::optional<int> MarkedPlayer(int note) const;
  void SetActivePlayer(int tick, int player, bool on);
  void OnGemEnd(int tick, int difficulty, int lane);
  int ComputeSlots(DifficultyInfo& info, int lane) const;

  // Vocals
  void OnVocalTrackNote(int tick, int note, bool on);
  void OnVocalPitch(int tick, int pitch);
  void OnVocalSyllable(int tick, std::string_view text);
  void StartVocalNote(int tick);
  void ParseAndStripLyricText(std::string_view text);
  void ConnectSlide();
  void EndVocalNote(int tick);

  void OnNewTrack(uint8_t trackNum) override;
  void OnEndOfTrack() override;
  void OnAllTracksRead() override;
  void OnMidiMessage(int tick, uint8_t status, uint8_t data1, uint8_t data2) override;
  void OnText(int tick, std::string_view text, uint8_t type) override;
  void OnAcceptMaps(std::shared_ptr<TempoMap> tempoMap,
                    std::shared_ptr<MeasureMap> measureMap) override;
  void SetMidiReader(MidiReader* reader) override;

  InternalSongParserSink& mSink;
  std::vector<MidiReceiver*> mReceivers;
  std::shared_ptr<TempoMap>& mTempoMap;
  std::shared_ptr<MeasureMap>& mMeasureMap;

  DataArrayPtr mConfig;
  int mNumDifficulties;
  bool mSeparateParts;
  Symbol mSuffix;
  int mNumSlots;
  int mFirstPlayerNote;
  int mLowVocalPitch;
  int mHighVocalPitch;  ///< One above the highest.
  bool mIgnoreDurations = false;
  int mNumPlayers = 1;
  TickRange mSection;

  BinStream* mStream = nullptr;
  String mFilename;
  std::unique_ptr<MidiReader> mReader;
  std::vector<PartInfo> mParts;
  Pass mPass = Pass::kBeat;
  int mPartIndex = 0;
  bool mPartFound = false;  ///< In this pass.
  bool mHasMaps = false;
  bool mFailed = false;
  int mMidiTracksBegun = 0;

  int mTrack = -1;  ///< Counts parts only.
  TrackState mState;
  int mActivePlayers = 0;  ///< The mask that new gems get.
};
