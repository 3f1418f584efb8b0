#pragma once

// Recording a performance and playing it back, for debugging. "recording" and "playback" in the
// "beatmatcher" configuration switch them on. A line of the log is (player ms COMMAND argument
// ...).

#include <map>

#include "engine/system/LogFile.h"
#include "engine/system/data/DataArray.h"

class BeatMatchControllerSink;

/// Every player's input, and how player 0's was judged.
class BeatMatchOutput {
 public:
  void Enable(bool on) { mEnabled = on; }
  bool IsEnabled() const { return mEnabled; }
  /// Moves on to a fresh file.
  void Reset() { mFile.Reset(); }

  /// For lines of another form.
  void Print(std::string_view text) {
    if (mEnabled) mFile.Print(text);
  }

  template <class... Args>
  void Record(int player, float ms, std::string_view command, const Args&... args) {
    if (mEnabled) Write(player, ms, MakeString(command, args...));
  }

 private:
  void Write(int player, float ms, std::string_view command);

  LogFile mFile{"beatmatch-%05d.rec"};
  bool mEnabled = false;
};

/// Feeds the input of a log to the matchers at its times, to be judged afresh.
class Playback {
 public:
  bool LoadFile(const String& path);
  bool IsLoaded() const { return mLines; }

  void SetPlayerSink(int player, BeatMatchControllerSink* sink) { mSinks[player] = sink; }
  void RemoveSink(const BeatMatchControllerSink* sink);

  void Poll(float ms);
  void Jump(float ms);

 private:
  void DoCommand(const DataArray* line);
  float TimeOf(int line) const;

  std::map<int, BeatMatchControllerSink*> mSinks;
  DataArrayPtr mLines;
  int mNextLine = 0;
  float mLastPollMs = 0;
};

extern BeatMatchOutput* TheBeatMatchOutput;
extern Playback* TheBeatMatchPlayback;
