#pragma once

// A battle's rules. The service codes each as a letter and perhaps an argument, and parts them
// with "|".

#include <vector>

#include "engine/beatmatch/TrackType.h"
#include "engine/system/String.h"

class DaziBattleDetails;
class DuviData;
class TourEvent;

/// Who may enter.
class DaziEntryCondition {
 public:
  /// `guitarCount` counts the conditions of one battle that ask for a guitar or a bass.
  DaziEntryCondition(std::string_view piece, int& guitarCount);

  bool IsValid() const { return mCode != kInvalid; }
  const char* Icon() const;
  String RuleString() const;
  /// Why a band that fails it may not play.
  String DenyString() const;
  /// By the players who take part, and their band, which may be null.
  bool ConditionMet(const DuviData* band) const;
  void Apply(TourEvent* event) const;

 private:
  enum Code : char { kInvalid = 0, kSolo = 'A', kFans = 'F', kInstrument = 'I', kStars = 'S' };

  String Describe(bool asRefusal) const;
  bool NeedsGuitar() const { return mPart == kTrackGuitar || mPart == kTrackBass; }
  bool IsInstrumentPlayed() const;

  Code mCode = kInvalid;
  int mMinimum = 0;
  TrackType mPart = kTrackNone;
  bool mIsSecondGuitar = false;
};

/// How the songs are played, and what decides the battle.
class DaziPerformanceModifier {
 public:
  explicit DaziPerformanceModifier(std::string_view piece);
  explicit DaziPerformanceModifier(WinMetric metric) : mCode(kWinMetric), mMetric(metric) {}

  bool IsValid() const { return mCode != kInvalid; }
  const char* Icon() const;
  String Description() const;
  void Apply(TourEvent* event) const;

 private:
  enum Code : char {
    kInvalid = 0,
    kNoBackFromBrink = 'B',
    kNoCrowdMeter = 'C',
    kNoOverdrive = 'D',
    kMinDifficulty = 'M',
    kWinMetric = 'W',
  };

  Code mCode = kInvalid;
  Difficulty mDifficulty = kNumDifficulties;
  WinMetric mMetric = kWinMetricScore;
};

/// All the rules of one battle that the game understands.
struct DaziRules {
  static DaziRules Of(const DaziBattleDetails& details);

  bool IsEmpty() const { return conditions.empty() && modifiers.empty(); }
  /// Null when the band meets them all.
  const DaziEntryCondition* FirstFailed(const DuviData* band) const;
  void Apply(TourEvent* event) const;

  std::vector<DaziEntryCondition> conditions;
  std::vector<DaziPerformanceModifier> modifiers;
};
