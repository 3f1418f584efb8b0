#pragma once

#include "engine/obj/Object.h"

class DuviUser;
struct PersistentGameData;

/// What those who set a song up ask of it while it is being played. The game implements it.
class SongInPlay {
 public:
  virtual ~SongInPlay() = default;

  /// The user's player as scripts see it, or null.
  virtual Vtn::Object* PlayerObject(const DuviUser& user) const = 0;
  /// The number of the user who would win a head-to-head game if it ended now, or -1.
  virtual int LeadingPlayer() const = 0;
  virtual void SavePersistentGameData(PersistentGameData& data) const = 0;
  /// Takes over the profile manager's volumes and lag.
  virtual void ApplyOptions() = 0;
};

/// Null outside a song.
inline SongInPlay* TheSongInPlay = nullptr;
