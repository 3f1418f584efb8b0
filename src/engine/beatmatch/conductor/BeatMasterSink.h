#pragma once

#include <string_view>

#include "engine/math/SongPos.h"

/// Follows the progress of a song, as the BeatMaster conducts it.
class BeatMasterSink {
 public:
  virtual ~BeatMasterSink() = default;

  virtual void Beat(int /*measure*/, int /*beat*/) {}
  virtual void UpdateSongPos(const SongPos&) {}
  /// The gems now belong to these players; see GameGem::players. -1 before the first gem.
  virtual void ActivePlayersChanged(float /*ms*/, int /*playerMask*/) {}
  virtual void HandleSubmix(int /*track*/, std::string_view /*mix*/) {}
};
