#pragma once

#include <algorithm>
#include <span>
#include <vector>

#include "engine/beatmatch/chart/TrackTable.h"
#include "engine/system/String.h"

template <class T>
struct TickedInfo {
  int tick = 0;
  T value{};
};

/// Values that take effect at ticks, in order.
template <class T>
class TickedInfoCollection {
 public:
  /// Refuses a tick before the last.
  bool AddInfo(int tick, T value) {
    if (!mInfos.empty() && tick < mInfos.back().tick) return false;
    mInfos.push_back({tick, std::move(value)});
    return true;
  }

  std::span<const TickedInfo<T>> Infos() const { return mInfos; }
  std::span<TickedInfo<T>> Infos() { return mInfos; }
  int Size() const { return static_cast<int>(mInfos.size()); }
  bool Empty() const { return mInfos.empty(); }

  /// The last entry at or before `tick`, else the first. Null only when there is none at all.
  const TickedInfo<T>* InfoAt(int tick) const {
    if (mInfos.empty()) return nullptr;
    return &*(
        std::ranges::upper_bound(mInfos.begin() + 1, mInfos.end(), tick, {}, &TickedInfo<T>::tick) -
        1);
  }

 private:
  std::vector<TickedInfo<T>> mInfos;
};

/// The changes of submix of all tracks at one difficulty. The song data owns it.
class DrumMixDB {
 public:
  void AddTrack() { mTracks.Add(); }
  void CopyTrack(int source) { mTracks.Share(source); }
  bool AddMix(int track, int tick, std::string_view name) {
    return mTracks[track].AddInfo(tick, String(name));
  }

  const TickedInfoCollection<String>* GetMixList(int track) const { return &mTracks[track]; }

 private:
  TrackTable<TickedInfoCollection<String>> mTracks;
};
