#pragma once

// What the battles protocol carries. The game and the back end share it, so it needs only the
// middleware. A field called "reserved" is kept and passed on, and means nothing to the game.

#include "game/online/protocols/QKGuid.h"
#include "middleware/base/Containers.h"

namespace Dideze {

struct QKDaziBattleSongInfo {
  String shortName;
  String fullName;
  String artist;  ///< After "#cover#" for a cover version.

  using Self = QKDaziBattleSongInfo;
  static constexpr std::tuple kFields{&Self::shortName, &Self::fullName, &Self::artist};
};

struct QKDaziBattleDetails {
  uint32_t reservedNumber1 = 0;
  String reservedText1;
  String title;
  String description;
  String artFilename;
  String reservedText2;
  uint32_t reservedNumber2 = 0;
  String reservedText3;
  DateTime reservedDate1;
  DateTime reservedDate2;
  uint32_t timeLeftInSeconds = 0;
  String winMetric;             ///< "S" for score, "L" for the longest streak, "M" for stars.
  String entryConditions;       ///< See DaziEntryCondition.
  String performanceModifiers;  ///< See DaziPerformanceModifier.
  qList<QKDaziBattleSongInfo> setList;
  uint32_t reservedNumber3 = 0;
  uint32_t secondsUntilStart = 0;

  using Self = QKDaziBattleDetails;
  static constexpr std::tuple kFields{
      &Self::reservedNumber1, &Self::reservedText1,        &Self::title,
      &Self::description,     &Self::artFilename,          &Self::reservedText2,
      &Self::reservedNumber2, &Self::reservedText3,        &Self::reservedDate1,
      &Self::reservedDate2,   &Self::timeLeftInSeconds,    &Self::winMetric,
      &Self::entryConditions, &Self::performanceModifiers, &Self::setList,
      &Self::reservedNumber3, &Self::secondsUntilStart};
};

struct QKDaziOpenBattleInfo {
  uint32_t battleID = 0;
  String eventName;
  String displayName;
  bool reserved = false;
  String kind;      ///< "W" for an event of the world, "S" for a challenge, "B" for both.
  String location;  ///< TOWN_VENUE.
  String coverArt;

  using Self = QKDaziOpenBattleInfo;
  static constexpr std::tuple kFields{&Self::battleID, &Self::eventName, &Self::displayName,
                                      &Self::reserved, &Self::kind,      &Self::location,
                                      &Self::coverArt};
};

struct QKDaziBattleParticipatedIn {
  uint32_t battleID = 0;
  String name;
  uint32_t rank = 0;  ///< 0 for none.
  bool reserved = false;
  String coverArt;
  uint32_t numRanked = 0;

  using Self = QKDaziBattleParticipatedIn;
  static constexpr std::tuple kFields{&Self::battleID, &Self::name,     &Self::rank,
                                      &Self::reserved, &Self::coverArt, &Self::numRanked};
};

struct QKDaziBattleResultsByDuviInfo {
  String carrotInfo;  ///< The band's next goal; see DaziMiniRankings.
  uint32_t overallRank = 0;
  uint32_t totalRanked = 0;

  using Self = QKDaziBattleResultsByDuviInfo;
  static constexpr std::tuple kFields{&Self::carrotInfo, &Self::overallRank, &Self::totalRanked};
};

struct QKDaziBattleRow {
  String bandName;
  uint32_t score = 0;
  uint32_t stars = 0;
  uint32_t rank = 0;
  QKGuid band;
  String reserved;

  using Self = QKDaziBattleRow;
  static constexpr std::tuple kFields{&Self::bandName, &Self::score, &Self::stars,
                                      &Self::rank,     &Self::band,  &Self::reserved};
};

struct QKDaziCityWithBattle {
  String name;

  static constexpr std::tuple kFields{&QKDaziCityWithBattle::name};
};

struct QKDaziNewsItem {
  String text;  ///< See DaziNewsItem.
  String coverArt;

  static constexpr std::tuple kFields{&QKDaziNewsItem::text, &QKDaziNewsItem::coverArt};
};

struct QKDaziPlayBattleResponse {
  // A refusal gives its reason in place of the rival's name.
  static constexpr char kBandNotFound[] = "duvi_not_found";
  static constexpr char kBattleClosed[] = "battle_closed";

  bool canPlay = false;
  String rivalName;
  uint32_t rivalScore = 0;
  uint32_t rivalStars = 0;
  QKPlatformGuid rivalOwner;
  String rivalLogo;

  using Self = QKDaziPlayBattleResponse;
  static constexpr std::tuple kFields{&Self::canPlay,    &Self::rivalName,  &Self::rivalScore,
                                      &Self::rivalStars, &Self::rivalOwner, &Self::rivalLogo};
};

struct QKDaziRecordBattleResponse {
  String performanceInfo;
  uint32_t approxOverallRank = 0;
  String carrotInfo;
  String reserved;
  String cookies;

  using Self = QKDaziRecordBattleResponse;
  static constexpr std::tuple kFields{&Self::performanceInfo, &Self::approxOverallRank,
                                      &Self::carrotInfo, &Self::reserved, &Self::cookies};
};

}  // namespace Dideze
