#pragma once

#include <memory>

#include "engine/beatmatch/matcher/TrackWatcherImpl.h"

/// Judges one player's input on one track, by the rules that fit the player's controller, and can
/// change those rules in mid-song. The BeatMatcher owns it, and works it through ->.
class TrackWatcher {
 public:
  TrackWatcher(const TrackWatcherSetup& setup, Symbol controllerType);

  /// Progress through the track is kept.
  void ReplaceImpl(Symbol controllerType);
  TrackWatcherImpl* Impl() const { return mImpl.get(); }
  TrackWatcherImpl* operator->() const { return mImpl.get(); }

 private:
  TrackWatcherSetup mSetup;
  std::unique_ptr<TrackWatcherImpl> mImpl;
};
