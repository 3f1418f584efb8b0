#pragma once

#include <array>
#include <vector>

#include "engine/beatmatch/chart/MidiReceiver.h"
#include "engine/beatmatch/conductor/MidiParser.h"

class SongData;

/// Feeds the chart to the MidiParsers while it is read, and polls them during the song. The
/// BeatMaster owns it, and the configured parsers live as long as it does.
class MidiParserMgr : public MidiReceiver {
 public:
  explicit MidiParserMgr(const SongData* songData);
  ~MidiParserMgr() override;

  void FinishLoad() { mLoaded = true; }
  /// To the start of the song, or to a tick.
  void Reset();
  void Reset(int tick);
  void Poll();

  /// Null when there is none.
  MidiParser* GetParser(Symbol name) const;
  /// The song's structure: (0 section name), (0 coda), (0 end) and the like.
  DataEventList* GetEventsList() const;

  void OnNewTrack(uint8_t trackNum) override;
  void OnEndOfTrack() override;
  void OnMidiMessage(int tick, uint8_t status, uint8_t note, uint8_t velocity) override;
  void OnText(int tick, std::string_view text, uint8_t type) override;

 private:
  static constexpr int kNumNotes = 128;
  static constexpr int kOff = -1;

  DataArrayPtr ParseString(std::string_view text, int tick) const;
  void ResetToBeat(float beat);
  void FreeAllData();

  const SongData* mSongData;
  bool mLoaded = false;
  Symbol mTrackName;
  std::array<int, kNumNotes> mNoteOnTicks;
  std::vector<MidiParser::TextEvent> mTexts;
};

/// Null outside a song.
extern MidiParserMgr* TheMidiParserMgr;
