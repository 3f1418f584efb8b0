#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

class MeasureMap;
class MidiReader;
class TempoMap;

/// The high half of a channel message's status byte.
enum MidiCommand : uint8_t {
  kMidiNoteOff = 0x80,
  kMidiNoteOn = 0x90,
  kMidiKeyPressure = 0xA0,
  kMidiController = 0xB0,
  kMidiProgramChange = 0xC0,
  kMidiChannelPressure = 0xD0,
  kMidiPitchBend = 0xE0,
  kMidiSystem = 0xF0,
};

constexpr MidiCommand MidiCommandOf(uint8_t status) {
  return static_cast<MidiCommand>(status & 0xF0);
}

/// The kinds of text event that matter to charts. There are others, up to kMidiLastTextType.
enum MidiTextType : uint8_t {
  kMidiText = 1,
  kMidiTrackName = 3,
  kMidiLyric = 5,
  kMidiLastTextType = 7,
};

/// Takes what a MidiReader finds. Ticks are 480 to the quarter note, whatever the file uses.
class MidiReceiver {
 public:
  virtual ~MidiReceiver() = default;

  virtual void OnNewTrack(uint8_t /*trackNum*/) {}
  virtual void OnEndOfTrack() {}
  virtual void OnAllTracksRead() {}
  /// Within a tick, notes end before others begin. A note on of velocity 0 arrives as a note off.
  virtual void OnMidiMessage(int /*tick*/, uint8_t /*status*/, uint8_t /*data1*/,
                             uint8_t /*data2*/) {}
  virtual void OnText(int /*tick*/, std::string_view /*text*/, uint8_t /*type*/) {}
  virtual void OnTempo(int /*tick*/, int /*microsecondsPerQuarter*/) {}
  virtual void OnTimeSig(int /*tick*/, int /*numerator*/, int /*denominator*/) {}
  /// Offered at the end of the first track, if another follows. The reader goes on adding to them.
  virtual void OnAcceptMaps(std::shared_ptr<TempoMap>, std::shared_ptr<MeasureMap>) {}
  virtual void SetMidiReader(MidiReader* reader) { mReader = reader; }

 protected:
  void SkipCurrentTrack();
  /// Warns of a mistake in the chart, with the file's name and, unless it is -1, the position.
  void Error(std::string_view message, int tick) const;

 private:
  MidiReader* mReader = nullptr;
};
