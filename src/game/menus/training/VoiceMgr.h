#pragma once

#include <vector>

#include "game/menus/training/StreamPlayer.h"

/// Speaks a lesson's lines. Each event has files that take turns, and lines neither queue nor
/// interrupt each other. Its owner polls it once a frame.
class VoiceMgr {
 public:
  /// Without a section "streaming_vo" in `config`, nothing ever plays.
  explicit VoiceMgr(const DataArray* config);

  /// Ignores an event that is unknown or has no files.
  void Play(Symbol event);
  void Abort() { mPlayer.StopPlaying(); }
  void SetPaused(bool paused) { mPlayer.SetPaused(paused); }
  void Poll() { mPlayer.Poll(); }
  bool HasStream() const { return mPlayer.HasStream(); }

 private:
  struct EventData {
    Symbol name;
    std::vector<String> files;
    size_t next = 0;
  };

  void AddEvents(const DataArray* events);
  EventData* FindEvent(Symbol name);
  static size_t GetNextIndex(EventData& event);

  std::vector<EventData> mEvents;
  float mVolumeDb = 0;
  String mDir;
  StreamPlayer mPlayer;
};
