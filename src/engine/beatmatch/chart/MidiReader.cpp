#include "engine/beatmatch/chart/MidiReader.h"

#include <algorithm>
#include <array>

#include "engine/math/MeasureMap.h"
#include "engine/math/TempoMap.h"
#include "engine/os/BinStream.h"
#include "engine/system/Debug.h"
#include "engine/system/Locale.h"

namespace {

constexpr uint32_t kFileChunk = 0x4D546864;   // MThd
constexpr uint32_t kTrackChunk = 0x4D54726B;  // MTrk
constexpr int kTimeCodeDivision = 0x8000;

constexpr uint8_t kTopBit = 0x80;
constexpr uint8_t kSysEx = 0xF0;
constexpr uint8_t kSysExContinued = 0xF7;
constexpr uint8_t kMetaEvent = 0xFF;
constexpr uint8_t kMetaEndOfTrack = 0x2F;
constexpr uint8_t kMetaTempo = 0x51;
constexpr uint8_t kMetaTimeSignature = 0x58;

constexpr int kMaxTextLength = 255;
/// Hours of music, and as far as a float can count ticks.
constexpr int kMaxTick = 1 << 24;

}  // namespace

void MidiReceiver::SkipCurrentTrack() { mReader->SkipCurrentTrack(); }

void MidiReceiver::Error(std::string_view message, int tick) const {
  mReader->Report(message, tick);
}

MidiReader::MidiReader(BinStream& stream, MidiReceiver& receiver, std::string_view filename)
    : mStream(stream),
      mReceiver(receiver),
      mFilename(filename),
      mTempoMap(std::make_shared<MultiTempoTempoMap>()),
      mMeasureMap(std::make_shared<MeasureMap>()) {
  mReceiver.SetMidiReader(this);
}

void MidiReader::ReadNextEvent() {
  switch (mState) {
    case State::kFileHeader:
      return ReadFileHeader();
    case State::kTrackHeader:
      return ReadTrackHeader();
    case State::kInTrack:
      return ReadEvent();
    case State::kDone:
      return;
  }
}

bool MidiReader::ReadSomeEvents(int count) {
  while (mState != State::kDone && count-- > 0) ReadNextEvent();
  return mState == State::kDone;
}

bool MidiReader::ReadTrack() {
  do {
    ReadNextEvent();
  } while (mState == State::kInTrack);
  return mState == State::kTrackHeader;
}

void MidiReader::ReadAllTracks() {
  mStream.Seek(0);
  while (ReadTrack()) {
  }
}

void MidiReader::SkipCurrentTrack() {
  if (mState == State::kInTrack) EndTrack(false);
}

void MidiReader::Report(std::string_view message, int tick) const {
  if (tick == -1) {
    Warn("%s: %s", mFilename, message);
  } else {
    Warn("%s: %s at %s", mFilename, message, TickFormat(tick, *mMeasureMap));
  }
}

void MidiReader::ReadFileHeader() {
  constexpr int kLengthAndFormatBytes = 6;
  mChunkEnd = mStream.Size();
  if (ReadNumber(4) != kFileChunk) return SetFailed("not a MIDI file");
  if (Has(kLengthAndFormatBytes)) mStream.Skip(kLengthAndFormatBytes);
  mNumTracks = ReadNumber(2);
  mDivision = ReadNumber(2);
  if (mDivision == 0 || mDivision >= kTimeCodeDivision) {
    return SetFailed("the division is not a number of ticks to a quarter note");
  }
  mState = mNumTracks > 0 ? State::kTrackHeader : State::kDone;
  if (mState == State::kDone) mReceiver.OnAllTracksRead();
}

void MidiReader::ReadTrackHeader() {
  mChunkEnd = mStream.Size();
  const uint32_t kind = ReadNumber(4);
  const uint32_t length = ReadNumber(4);
  if (!Has(length)) return;
  // Other programs may keep chunks of their own between the tracks.
  if (kind != kTrackChunk) return mStream.Skip(length);

  mChunkEnd = mStream.Tell() + length;
  mRunningStatus = 0;
  mFileTick = 0;
  mQueue.clear();
  mQueuedTick = -1;
  mState = State::kInTrack;
  mReceiver.OnNewTrack(static_cast<uint8_t>(mTracksRead++));
}

void MidiReader::ReadEvent() {
  mFileTick += ReadVarLenNumber();
  const int64_t scaled = mFileTick * kTicksPerBeat / mDivision;
  if (scaled > kMaxTick) return SetFailed("a track is too long");
  const int tick = static_cast<int>(scaled);
  if (tick != mQueuedTick) {
    DeliverQueue();
    if (mState != State::kInTrack) return;
    mQueuedTick = tick;
  }

  const uint8_t first = ReadByte();
  if (first >= kMidiSystem) return ReadSystemEvent(tick, first);
  if (first & kTopBit) mRunningStatus = first;
  if (mRunningStatus == 0) return SetFailed("an event has no status");
  ReadChannelMessage(mRunningStatus, first & kTopBit ? ReadByte() : first);
}

void MidiReader::ReadChannelMessage(uint8_t status, uint8_t data1) {
  const MidiCommand command = MidiCommandOf(status);
  const bool oneByte = command == kMidiProgramChange || command == kMidiChannelPressure;
  const uint8_t data2 = oneByte ? 0 : ReadByte();
  if (command == kMidiNoteOn && data2 == 0) status += kMidiNoteOff - kMidiNoteOn;
  mQueue.push_back({status, data1, data2});
}

void MidiReader::ReadSystemEvent(int tick, uint8_t status) {
  if (status == kMetaEvent) return ReadMetaEvent(tick);
  if (status != kSysEx && status != kSysExContinued) return;
  const int length = ReadVarLenNumber();
  if (Has(length)) mStream.Skip(length);
}

void MidiReader::ReadMetaEvent(int tick) {
  const uint8_t type = ReadByte();
  const int length = ReadVarLenNumber();
  if (!Has(length)) return;
  const int end = mStream.Tell() + length;

  if (type >= kMidiText && type <= kMidiLastTextType) {
    ReadText(tick, type, length);
  } else if (type == kMetaTempo && length >= 3) {
    ReadTempo(tick);
  } else if (type == kMetaTimeSignature && length >= 2) {
    ReadTimeSignature(tick);
  } else if (type == kMetaEndOfTrack) {
    DeliverQueue();
    if (mState == State::kInTrack) EndTrack(mTracksRead == 1);
  }
  if (mState == State::kInTrack) mStream.Seek(end);
}

void MidiReader::ReadText(int tick, uint8_t type, int length) {
  std::array<char, kMaxTextLength + 1> text{};
  mStream.Read(text.data(), std::min(length, kMaxTextLength));
  // Editors write UTF-8 or Latin-1, and the game's fonts are Latin-1.
  mReceiver.OnText(tick, UTF8toASCII(text.data()), type);
}

void MidiReader::ReadTempo(int tick) {
  const int microseconds = ReadNumber(3);
  if (microseconds == 0) return Report("a tempo of 0 is ignored", tick);
  mTempoMap->AddTempoInfoPoint(tick, microseconds);
  mReceiver.OnTempo(tick, microseconds);
}

void MidiReader::ReadTimeSignature(int tick) {
  constexpr int kMaxPower = 20;
  const int numerator = ReadByte();
  const int denominator = 1 << std::min<int>(ReadByte(), kMaxPower);
  if (numerator * 4 * kTicksPerBeat / denominator == 0) {
    return Report("a time signature with empty measures is ignored", tick);
  }
  SongPos at;
  mMeasureMap->TickToMeasureBeatTick(tick, at.measure, at.beat, at.tick);
  mMeasureMap->AddTimeSignature(at.measure, numerator, denominator);
  mReceiver.OnTimeSig(tick, numerator, denominator);
}

bool MidiReader::DefaultMidiLess(const Midi& a, const Midi& b) {
  // By command, from note off to pitch bend.
  static constexpr std::array kRanks{1, 7, 6, 2, 3, 4, 5};
  const auto rank = [](const Midi& midi) { return kRanks[(midi.status - kMidiNoteOff) >> 4]; };
  return rank(a) < rank(b);
}

void MidiReader::DeliverQueue() {
  // Most ticks are in order already, and a stable sort allocates.
  if (!std::ranges::is_sorted(mQueue, DefaultMidiLess)) {
    std::ranges::stable_sort(mQueue, DefaultMidiLess);
  }
  for (const Midi& midi : mQueue) {
    if (mState != State::kInTrack) break;
    mReceiver.OnMidiMessage(mQueuedTick, midi.status, midi.data1, midi.data2);
  }
  mQueue.clear();
}

void MidiReader::EndTrack(bool offerMaps) {
  const bool last = mTracksRead == mNumTracks;
  mState = last ? State::kDone : State::kTrackHeader;
  mStream.Seek(mChunkEnd);
  if (offerMaps && !last) mReceiver.OnAcceptMaps(mTempoMap, mMeasureMap);
  mReceiver.OnEndOfTrack();
  if (last) mReceiver.OnAllTracksRead();
}

bool MidiReader::Has(int64_t bytes) {
  if (mStream.Fail() || bytes > mChunkEnd - mStream.Tell()) SetFailed("the data is cut short");
  return !mFailed;
}

uint32_t MidiReader::ReadNumber(int bytes) {
  std::array<uint8_t, 4> digits{};
  if (Has(bytes)) mStream.Read(digits.data(), bytes);
  uint32_t number = 0;
  for (int i = 0; i < bytes; ++i) number = number << 8 | digits[i];
  return number;
}

int MidiReader::ReadVarLenNumber() {
  constexpr int kMaxBytes = 4;
  int number = 0;
  for (int i = 0; i < kMaxBytes; ++i) {
    const uint8_t byte = ReadByte();
    number = number << 7 | (byte & ~kTopBit);
    if (!(byte & kTopBit)) return number;
  }
  SetFailed("a number is too long");
  return 0;
}

void MidiReader::SetFailed(std::string_view why) {
  if (!mFailed) Report(why, -1);
  mFailed = true;
  mState = State::kDone;
}
