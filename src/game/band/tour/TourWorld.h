#pragma once

// Where the tour's events are kept: at the venues of its towns, and in the list of challenges.

#include <list>
#include <memory>
#include <vector>

#include "game/band/tour/TourEvent.h"

/// Owns events, in the order in which they were added.
class TourEventList {
 public:
  int NumEvents() const { return static_cast<int>(mEvents.size()); }
  // These two give null for an event that is not there.
  TourEvent* EventAt(int index) const;
  TourEvent* FindEvent(Symbol name) const;

  void ClearBattles();
  /// Enables all the others.
  void DisableBattles(const std::list<Symbol>& names);

 protected:
  void Add(std::unique_ptr<TourEvent> event) { mEvents.push_back(std::move(event)); }

 private:
  std::vector<std::unique_ptr<TourEvent>> mEvents;
};

struct TourVenue {
  Symbol name;
};

struct TourTown {
  /// Null when it has none of that name.
  const TourVenue* FindVenue(Symbol venue) const;

  Symbol name;  ///< Also a token of the locale.
  std::vector<TourVenue> venues;
};

/// The towns, and the events at their venues. The tour owns it.
class TourWorld : public TourEventList {
 public:
  /// Reads (world (towns (TOWN (venues VENUE...))...)). Null gives a world without towns.
  explicit TourWorld(const DataArray* config);

  const std::vector<TourTown>& Towns() const { return mTowns; }
  /// Null when there is none of that name.
  const TourTown* FindTown(Symbol name) const;
  /// The first town that has the venue; the empty symbol when none has.
  Symbol VenueTown(Symbol venue) const;
  void AddEvent(std::unique_ptr<TourWorldEvent> event) { Add(std::move(event)); }

 private:
  std::vector<TourTown> mTowns;
};

/// The events that are chosen from a list. The tour owns it.
class TourChallenge : public TourEventList {
 public:
  explicit TourChallenge(const SongMgr& songs) : mCatalogue(songs) {}

  int NumChallengeTiers() const;
  void AddChallenge(std::unique_ptr<TourChallengeEvent> event) { Add(std::move(event)); }

 private:
  const SongMgr& mCatalogue;
};
