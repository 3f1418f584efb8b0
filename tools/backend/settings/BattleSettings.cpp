#include "backend/settings/BattleSettings.h"

#include "backend/BackEndServer.h"
#include "backend/services/BattlesService.h"
#include "backend/services/EntitiesService.h"
#include "backend/settings/GameText.h"
#include "engine/system/data/DataConvert.h"

namespace {

constexpr int kSecondsPerHour = 60 * 60;

/// The house's bands are numbered from 1, in their order.
Dideze::QKGuid HouseBandID(const DataArray& bands, Symbol name) {
  const DataArray* band = bands.FindArray(name);
  uint32_t number = 1;
  while (bands.Array(static_cast<int>(number)) != band) ++number;
  return {0, 0, 0, number};
}

Dideze::QKDaziOpenBattleInfo ReadListing(const DataArray& battle) {
  Dideze::QKDaziOpenBattleInfo listing;
  listing.eventName = battle.Sym(0).Str();
  listing.displayName = GameText(battle.Find<String>("title"));
  listing.kind = "B";
  listing.location = battle.Find<String>("location");
  listing.coverArt = battle.FindOr("cover", String());
  return listing;
}

Dideze::QKDaziBattleDetails ReadDetails(const DataArray& battle) {
  Dideze::QKDaziBattleDetails details;
  details.title = GameText(battle.Find<String>("title"));
  details.description = GameText(battle.Find<String>("description"));
  details.artFilename = battle.FindOr("cover", String());
  details.timeLeftInSeconds = battle.Find<int>("hours") * kSecondsPerHour;
  details.winMetric = battle.FindOr("decided_by", String("S"));
  details.entryConditions = battle.FindOr("conditions", String());
  details.performanceModifiers = battle.FindOr("modifiers", String());
  const DataArray* songs = battle.FindArray("songs");
  for (int i = 1; i < songs->Size(); ++i) {
    const DataArray* song = songs->Array(i);
    details.setList.push_back({song->Str(0), GameText(song->Str(1)), GameText(song->Str(2))});
  }
  return details;
}

void AddHouseBands(Dideze::EntitiesService& entities, const DataArray& bands) {
  for (int i = 1; i < bands.Size(); ++i) {
    const DataArray* band = bands.Array(i);
    Dideze::QKDuvi record;
    record.m_strName = GameText(band->Str(1));
    record.m_strLogo = band->Str(2);
    record.m_strHometown = band->Str(3);
    entities.AddHouseBand(HouseBandID(bands, band->Sym(0)), record);
  }
}

std::vector<Dideze::Battle::Entry> ReadResults(const DataArray& battle, const DataArray& bands) {
  std::vector<Dideze::Battle::Entry> entries;
  const DataArray* results = battle.FindArray("results", false);
  for (int i = 1; results && i < results->Size(); ++i) {
    const DataArray* result = results->Array(i);
    const DataArray* band = bands.FindArray(result->Sym(0));
    entries.push_back({HouseBandID(bands, result->Sym(0)),
                       GameText(band->Str(1)),
                       band->Str(2),
                       0,
                       static_cast<uint32_t>(result->Int(1)),
                       static_cast<uint32_t>(result->Int(2)),
                       {}});
  }
  return entries;
}

}  // namespace

void OpenBattles(Dideze::BackEndServer& server, const DataArray& file) {
  const DataArray& bands = *file.FindArray("house_bands");
  AddHouseBands(*server.FindService<Dideze::EntitiesService>(), bands);

  const DataArray* battles = file.FindArray("battles");
  for (int i = 1; i < battles->Size(); ++i) {
    const DataArray& battle = *battles->Array(i);
    server.FindService<Dideze::BattlesService>()->Open(ReadListing(battle), ReadDetails(battle),
                                                       ReadResults(battle, bands));
  }
}
