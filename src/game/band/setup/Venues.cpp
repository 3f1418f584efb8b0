#include "game/band/setup/Venues.h"

#include <map>

#include "engine/math/Rand.h"
#include "engine/system/data/DataFunc.h"
#include "engine/system/data/DataMacro.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/songs/SongMgr.h"

namespace {

constexpr char kBlankVenue[] = "blank_01";

std::vector<Symbol> VideoVenuesIfWanted() {
  const bool wanted = TheGameMode->FindProperty("use_video_venues_from_songs").value_or(0).Bool();
  return wanted ? GetVideoVenuesFromCurrentPerformer() : std::vector<Symbol>();
}

float VideoVenueProbability() {
  const DataArray* macro = DataGetMacro("kVideoVenueProbability");
  return macro ? macro->Float(0) : 0;
}

/// The mode's venues with the set's videos in front, but behind the blank venue.
DataNode OnGetVenueSelectArray(DataArray*) {
  const DataArrayPtr venues = TheGameMode->Property("venues").Array()->Clone();
  if (venues->Size() == 0) return venues;
  const int front = venues->Sym(0) == kBlankVenue ? 1 : 0;
  for (Symbol video : VideoVenuesIfWanted()) {
    if (!venues->Contains(video)) venues->Insert(front, video);
  }
  return venues;
}

}  // namespace

void VenuesInit() {
  DataRegisterFuncs({
      {"random_venue", [](DataArray*) { return DataNode(RandomVenue()); }},
      {"get_venue_select_array", OnGetVenueSelectArray},
  });
}

Symbol RandomVenue() {
  const std::vector<Symbol> videos = VideoVenuesIfWanted();
  if (!videos.empty() && RandomFloat() <= VideoVenueProbability()) return RandomElement(videos);

  const DataArrayPtr listed = TheGameMode->Property("venues").Array();
  std::vector<Symbol> venues;
  for (const DataNode& venue : listed->Nodes()) {
    if (venue.Sym(listed) != kBlankVenue) venues.push_back(venue.Sym(listed));
  }
  if (!venues.empty()) return RandomElement(venues);
  return listed->Size() > 0 ? Symbol(kBlankVenue) : Symbol();
}

std::vector<Symbol> GetVideoVenuesFromCurrentPerformer() {
  const MetaPerformer& performer = *MetaPerformer::Current();
  std::map<Symbol, int> counts;
  for (Symbol song : performer.Songs()) {
    const DataArray* venues = TheSongMgr->GetVideoVenues(song);
    if (!venues) return {};
    for (const DataNode& venue : venues->Nodes()) ++counts[venue.LiteralText()];
  }
  std::vector<Symbol> shared;
  for (const auto& [venue, count] : counts) {
    if (count == performer.NumSongs()) shared.push_back(venue);
  }
  return shared;
}
