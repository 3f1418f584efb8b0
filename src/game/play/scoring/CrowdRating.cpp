#include "game/play/scoring/CrowdRating.h"

#include <algorithm>

#include "game/band/setup/MetaPerformer.h"
#include "game/band/setup/Scoring.h"

CrowdRating::CrowdRating(const DuviUser* user, Difficulty difficulty) {
  const DataArray* config = TheScoring->GetCrowdConfig(difficulty, user);
  config->FindData("lose_level", mLoseLevel);
  mRangeMin = config->FindArray("range")->Float(1);
  mRangeMax = config->FindArray("range")->Float(2);
  config->FindData("note_weight", mNoteWeight);
  config->FindData("phrase_weight", mPhraseWeight);
  config->FindData("initial_display_level", mInitialDisplayLevel);
  mLevels = {config->Find<float>("warning_level"), config->Find<float>("bad_level"),
             config->Find<float>("okay_level"), config->Find<float>("great_level")};
  config->FindData("free_ride", mFreeRide);
  Reset();
}

void CrowdRating::Reset() {
  mActive = true;
  SetDisplayValue(mInitialDisplayLevel);
  mSongFraction = 0;
  mMinValue = 1;
}

void CrowdRating::SetValue(float value) {
  mValue = value;
  mMinValue = std::min(mMinValue, value);
  mRawValue = mRangeMin + (mRangeMax - mRangeMin) * value;
}

void CrowdRating::SetRawValue(float raw) {
  mRawValue = raw;
  CalculateValue();
}

float CrowdRating::GetThreshold(ExcitementLevel level) const {
  return level >= kExcitementDanger && level < kExcitementPeak ? mLevels[level] : 1;
}

ExcitementLevel CrowdRating::GetExcitement() const {
  const float display = GetDisplayValue();
  int level = kExcitementDanger;
  while (level < kExcitementPeak && display >= mLevels[level]) ++level;
  return ExcitementLevel{level};
}

void CrowdRating::Blend(float result, float share) {
  if (MetaPerformer::Current()->GetNoCrowdMeter()) return;
  SetRawValue(std::clamp((1 - share) * mRawValue + share * result, 0.0f, 1.0f));
}

void CrowdRating::CalculateValue() {
  if (!mActive) return;
  const float value = std::min((mRawValue - mRangeMin) / (mRangeMax - mRangeMin), 1.0f);
  SetValue(CantFailYet() ? std::max(value, mLevels[kExcitementDanger]) : value);
}
