#include "game/band/tour/TourWorld.h"

#include <algorithm>

#include "game/band/songs/SongMgr.h"

TourEvent* TourEventList::EventAt(int index) const {
  return index >= 0 && index < NumEvents() ? mEvents[index].get() : nullptr;
}

TourEvent* TourEventList::FindEvent(Symbol name) const {
  const auto found = std::ranges::find(mEvents, name, &TourEvent::EventName);
  return found == mEvents.end() ? nullptr : found->get();
}

void TourEventList::ClearBattles() { std::erase_if(mEvents, std::mem_fn(&TourEvent::IsBattle)); }

void TourEventList::DisableBattles(const std::list<Symbol>& names) {
  for (const auto& event : mEvents) {
    if (event->IsBattle()) event->SetEnabled(std::ranges::count(names, event->EventName()) == 0);
  }
}

const TourVenue* TourTown::FindVenue(Symbol venue) const {
  const auto found = std::ranges::find(venues, venue, &TourVenue::name);
  return found == venues.end() ? nullptr : &*found;
}

TourWorld::TourWorld(const DataArray* config) {
  const DataArray* towns = config ? config->FindArray("towns", false) : nullptr;
  if (!towns) return;
  for (const DataNode& node : towns->Nodes(1)) {
    const DataArray* entry = node.Array(towns);
    TourTown& town = mTowns.emplace_back(TourTown{entry->Sym(0), {}});
    const DataArray* venues = entry->FindArray("venues", false);
    if (!venues) continue;
    for (const DataNode& venue : venues->Nodes(1)) town.venues.push_back({venue.Sym(venues)});
  }
}

const TourTown* TourWorld::FindTown(Symbol name) const {
  const auto found = std::ranges::find(mTowns, name, &TourTown::name);
  return found == mTowns.end() ? nullptr : &*found;
}

Symbol TourWorld::VenueTown(Symbol venue) const {
  for (const TourTown& town : mTowns) {
    if (town.FindVenue(venue)) return town.name;
  }
  return {};
}

int TourChallenge::NumChallengeTiers() const { return mCatalogue.NumRankTiers("duvi"); }
