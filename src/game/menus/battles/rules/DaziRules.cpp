#include "game/menus/battles/rules/DaziRules.h"

#include <cstdlib>

#include "engine/system/Locale.h"
#include "engine/system/MakeString.h"
#include "game/band/tour/DuviData.h"
#include "game/band/tour/TourEvent.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/battles/rules/DaziTexts.h"
#include "game/online/records/DaziRecords.h"

namespace {

constexpr char kPlainIcon[] = "!";

// By TrackType.
constexpr const char* kPartIcons[] = {"D", "B", "G", "M"};
constexpr const char* kPlayerTokens[] = {"dazi_ec_drummer", "dazi_ec_bassist", "dazi_ec_guitarist",
                                         "dazi_ec_vocalist"};

}  // namespace

DaziEntryCondition::DaziEntryCondition(std::string_view piece, int& guitarCount) {
  if (piece.empty()) return;
  const auto code = static_cast<Code>(piece.front());
  const String argument(piece.substr(1));
  if (code == kInstrument) {
    mPart = argument == "drums" ? kTrackDrum : SymToTrackType(Symbol(argument));
    mIsSecondGuitar = NeedsGuitar() && ++guitarCount == 2;
    if (mPart != kTrackNone) mCode = code;
  } else if (code == kSolo || code == kFans || code == kStars) {
    mCode = code;
    mMinimum = std::atoi(argument.c_str());
  }
}

const char* DaziEntryCondition::Icon() const {
  return mCode == kInstrument ? kPartIcons[mPart] : kPlainIcon;
}

String DaziEntryCondition::RuleString() const { return Describe(false); }

String DaziEntryCondition::DenyString() const { return Describe(true); }

String DaziEntryCondition::Describe(bool asRefusal) const {
  const auto text = [&](Symbol rule, Symbol refusal) {
    return Localize(asRefusal ? refusal : rule);
  };
  switch (mCode) {
    case kSolo:
      return text("dazi_ec_solo", "dazi_ec_solo_deny");
    case kFans:
      return MakeString(text("dazi_ec_fans", "dazi_ec_fans_deny"), mMinimum);
    case kInstrument:
      return MakeString(text("dazi_ec_instrument", "dazi_ec_instrument_deny"),
                        Localize(kPlayerTokens[mPart]));
    case kStars:
      return MakeString(text("dazi_ec_stars", "dazi_ec_stars_deny"), mMinimum);
    default:
      return kBadCondition;
  }
}

bool DaziEntryCondition::ConditionMet(const DuviData* band) const {
  switch (mCode) {
    case kSolo:
      return TheDuviUserMgr->GetNumParticipants() == 1;
    case kFans:
      return band && band->Fans() >= mMinimum;
    case kInstrument:
      return IsInstrumentPlayed();
    case kStars:
      return band && band->WorldFame() >= mMinimum;
    default:
      return true;
  }
}

bool DaziEntryCondition::IsInstrumentPlayed() const {
  int missing = mIsSecondGuitar ? 2 : 1;
  for (const DuviUser* user : TheDuviUserMgr->GetParticipatingDuviUsers()) {
    const ControllerType controller = user->GetControllerType();
    if (controller == kControllerNone) break;
    if (controller == TrackTypeToControllerType(mPart) && --missing == 0) return true;
  }
  return false;
}

void DaziEntryCondition::Apply(TourEvent* event) const {
  if (NeedsGuitar()) event->SetRequiredPart(TrackTypeToSym(mPart));
}

DaziPerformanceModifier::DaziPerformanceModifier(std::string_view piece) {
  if (piece.empty()) return;
  const auto code = static_cast<Code>(piece.front());
  if (code == kMinDifficulty) {
    mDifficulty = SymToDifficulty(Symbol(piece.substr(1)));
  } else if (code != kNoBackFromBrink && code != kNoCrowdMeter && code != kNoOverdrive) {
    return;
  }
  mCode = code;
}

const char* DaziPerformanceModifier::Icon() const {
  return mMetric == kWinMetricStars ? "S" : kPlainIcon;
}

String DaziPerformanceModifier::Description() const {
  if (mCode == kNoBackFromBrink) return Localize("dazi_pm_no_brink");
  if (mCode == kNoCrowdMeter) return Localize("dazi_pm_no_crowd");
  if (mCode == kNoOverdrive) return Localize("dazi_pm_no_overdrive");
  if (mMetric == kWinMetricStreak) return Localize("dazi_wm_streak");
  if (mMetric == kWinMetricStars) return Localize("dazi_wm_multiplier");
  if (mDifficulty == kNumDifficulties) return kBadCondition;
  const bool highest = mDifficulty == kDifficultyExpert;
  return MakeString(Localize(highest ? "dazi_pm_expert_difficulty" : "dazi_pm_difficulty"),
                    Localize(DifficultyToSym(mDifficulty)));
}

void DaziPerformanceModifier::Apply(TourEvent* event) const {
  TourEvent::Rules& rules = event->EditRules();
  rules.noBackFromBrink |= mCode == kNoBackFromBrink;
  rules.noCrowdMeter |= mCode == kNoCrowdMeter;
  rules.noOverdrive |= mCode == kNoOverdrive;
  if (mCode == kWinMetric) rules.winMetric = mMetric;
  if (mDifficulty != kNumDifficulties) event->SetMinDifficulty(mDifficulty);
}

DaziRules DaziRules::Of(const DaziBattleDetails& details) {
  DaziRules rules;
  int guitarCount = 0;
  for (const String& piece : CodedText::Split(details.EntryConditions())) {
    const DaziEntryCondition condition(piece, guitarCount);
    if (condition.IsValid()) rules.conditions.push_back(condition);
  }
  if (details.GetWinMetric() != kWinMetricScore)
    rules.modifiers.emplace_back(details.GetWinMetric());
  for (const String& piece : CodedText::Split(details.PerformanceModifiers())) {
    const DaziPerformanceModifier modifier(piece);
    if (modifier.IsValid()) rules.modifiers.push_back(modifier);
  }
  return rules;
}

const DaziEntryCondition* DaziRules::FirstFailed(const DuviData* band) const {
  for (const DaziEntryCondition& condition : conditions) {
    if (!condition.ConditionMet(band)) return &condition;
  }
  return nullptr;
}

void DaziRules::Apply(TourEvent* event) const {
  for (const DaziPerformanceModifier& modifier : modifiers) modifier.Apply(event);
  for (const DaziEntryCondition& condition : conditions) condition.Apply(event);
}
