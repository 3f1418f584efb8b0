#pragma once

// Texts that the screens of battles share.

#include "engine/beatmatch/TrackType.h"
#include "engine/system/String.h"
#include "game/menus/battles/rules/CodedText.h"

/// For a column, a metric or a code that does not exist.
inline constexpr char kBadData[] = "bad data";
inline constexpr char kBadCondition[] = "bad condition";

/// A battle's result. Stars are counted in hundredths.
String FormatScore(int value, WinMetric metric);
/// In its two largest units: "1 day, 3 hours".
String SecondsToTimeString(int seconds);

/// The picture of a cover that the service has named. Empty when the disc has no such picture, or
/// the name would lead out of the covers' folder.
String CoverArtPath(std::string_view name);

/// Where a band stands in a battle, and what it can reach next:
///
///     a|VALUE|NAME        a friend's band to pass
///     b|VALUE             the next result in the ranking
///     c|VALUE|NAME|RANK   the next band, among the best hundred
///     d                   it leads
///     e                   it has no rank
class DaziMiniRankings {
 public:
  explicit DaziMiniRankings(std::string_view text) : mText(text) {}

  String Description(WinMetric metric) const;

 private:
  CodedText mText;
};
