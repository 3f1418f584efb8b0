#pragma once

#include <array>

#include "game/band/tour/RemoteDuviData.h"

/// The last few bands that were fetched from the online service. The gateway owns it. A profile
/// that it hands out lasts as long as it does, but may come to hold another band.
class DuviProfileCache {
 public:
  /// Of a profile, since the band plays on.
  static constexpr int64_t kLifetimeMs = 60'000;

  /// Null unless the band has just been fetched, or is being fetched.
  RemoteDuviData* FindDuviProfile(const VtGuid& band);
  /// Empties the oldest profile, which from now on is the band's.
  RemoteDuviData* GetNewProfile(const VtGuid& band);

  void InvalidateDuviProfile(const VtGuid& band);
  void InvalidateDuviProfileByMember(const VtGuid& character);

 private:
  struct Slot {
    bool valid = false;
    int64_t takenMs = 0;
    RemoteDuviData profile;
  };

  Slot* FindSlot(const VtGuid& band);

  std::array<Slot, 3> mSlots;
  size_t mNext = 0;
};
