#pragma once

#include <vector>

#include "engine/system/data/DataArray.h"

/// A script message that lasts from one beat to another.
struct DataEvent {
  float start = 0;
  float end = 0;
  DataArrayPtr message;  ///< (0 name argument ...)
};

/// Events in order of their starts, with a cursor that hands them out as the song reaches them. A
/// MidiParser owns it.
class DataEventList {
 public:
  /// From now on an event is only a value, which takes its place in this message when it is read.
  void Compress(DataArray* messageTemplate, int valueIndex);
  void InsertEvent(float start, float end, const DataNode& message, int index);
  void Compact() { mEvents.shrink_to_fit(); }
  void Clear();

  int Size() const { return static_cast<int>(mEvents.size()); }
  /// In a compressed list all events share one message, which holds the value last asked for.
  DataEvent Event(int index) const;
  float& EndPtr(int index) { return mEvents[index].end; }
  /// The last event that starts at or before the beat, or -1.
  int FindStartFromBack(float beat) const;

  /// Moves the cursor to the first event that starts at or after the beat.
  void Reset(float beat);
  int Cursor() const { return mCursor; }
  /// Takes the cursor's event, if it has started.
  std::optional<DataEvent> NextEvent(float beat);
  float StartOf(int index) const { return mEvents[index].start; }

  /// Turns each event into the gap before it; the first gap opens at `beat`.
  void Invert(float beat);
  void SecOffset(float seconds);

 private:
  struct CompEv {
    float start = 0;
    float end = 0;
    DataNode value;  ///< The whole message, unless the list is compressed.
  };

  std::vector<CompEv> mEvents;
  int mCursor = 0;
  DataArrayPtr mTemplate;
  int mValueIndex = -1;
};

/// Draws the events around `beat` as labelled bars, from the height `y` down (0 to 1). Returns the
/// height below them.
float DisplayEvents(const DataEventList* events, float y, float beat);
