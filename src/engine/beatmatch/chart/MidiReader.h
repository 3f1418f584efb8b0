#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/beatmatch/chart/MidiReceiver.h"
#include "engine/system/String.h"

class BinStream;
class MultiTempoTempoMap;

/// One pass over a standard MIDI file, an event at a time, for one receiver. The stream and the
/// receiver must outlive it. A damaged file is reported and ends the pass early.
class MidiReader {
 public:
  MidiReader(BinStream& stream, MidiReceiver& receiver, std::string_view filename);

  void ReadNextEvent();
  /// True once the pass is over.
  bool ReadSomeEvents(int count);
  /// True when another track follows.
  bool ReadTrack();
  /// From the start of the stream.
  void ReadAllTracks();
  /// Drops the rest of the track, with the messages of the current tick that are still to come.
  void SkipCurrentTrack();

  bool Fail() const { return mFailed; }
  const String& GetFilename() const { return mFilename; }
  /// Warns with the file's name and, unless it is -1, the position.
  void Report(std::string_view message, int tick) const;

 private:
  enum class State { kFileHeader, kTrackHeader, kInTrack, kDone };

  struct Midi {
    uint8_t status = 0;
    uint8_t data1 = 0;
    uint8_t data2 = 0;
  };

  static bool DefaultMidiLess(const Midi& a, const Midi& b);

  void ReadFileHeader();
  void ReadTrackHeader();
  void ReadEvent();
  void ReadChannelMessage(uint8_t status, uint8_t data1);
  void ReadSystemEvent(int tick, uint8_t status);
  void ReadMetaEvent(int tick);
  void ReadText(int tick, uint8_t type, int length);
  void ReadTempo(int tick);
  void ReadTimeSignature(int tick);
  void DeliverQueue();
  void EndTrack(bool offerMaps);

  // None of these reads beyond the chunk; they fail the pass instead, and give 0.
  bool Has(int64_t bytes);
  uint32_t ReadNumber(int bytes);
  uint8_t ReadByte() { return static_cast<uint8_t>(ReadNumber(1)); }
  int ReadVarLenNumber();
  void SetFailed(std::string_view why);

  BinStream& mStream;
  MidiReceiver& mReceiver;
  String mFilename;
  State mState = State::kFileHeader;
  bool mFailed = false;
  int mNumTracks = 0;
  int mTracksRead = 0;
  int mDivision = 0;  ///< The file's ticks to a quarter note.
  int mChunkEnd = 0;  ///< As a stream position.
  int64_t mFileTick = 0;
  uint8_t mRunningStatus = 0;
  std::vector<Midi> mQueue;  ///< The channel messages of mQueuedTick.
  int mQueuedTick = -1;
  std::shared_ptr<MultiTempoTempoMap> mTempoMap;
  std::shared_ptr<MeasureMap> mMeasureMap;
};
