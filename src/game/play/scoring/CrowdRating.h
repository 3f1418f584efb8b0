#pragma once

#include <array>

#include "engine/beatmatch/TrackType.h"

class DuviUser;

enum ExcitementLevel : int {
  kExcitementDanger,
  kExcitementPoor,
  kExcitementNorm,
  kExcitementGood,
  kExcitementPeak,
  kNumExcitements,  ///< Also stands for none yet.
};

/// What the crowd thinks of a performer, who owns it. It has three scales: the raw value is a
/// running average of results; the value maps the configured range of that onto 0 to 1, and may
/// fall below; the display value is 0 at the lose level and 1 at the top.
class CrowdRating {
 public:
  /// `user` is null for a band.
  CrowdRating(const DuviUser* user, Difficulty difficulty);

  void Reset();
  void Poll(float songFraction) { mSongFraction = songFraction; }
  /// An inactive meter stands still.
  void SetActive(bool active) { mActive = active; }
  bool IsActive() const { return mActive; }

  // `result` is from 0 for a miss to 1 for a hit.
  void Update(float result, float weight) { Blend(result, mNoteWeight * weight); }
  void UpdatePhrase(float result, float weight) { Blend(result, mPhraseWeight * weight); }

  float GetValue() const { return mValue; }
  void SetValue(float value);
  float GetRawValue() const { return mRawValue; }
  void SetRawValue(float raw);
  float GetDisplayValue() const { return (mValue - mLoseLevel) / (1 - mLoseLevel); }
  void SetDisplayValue(float display) { SetValue(display * (1 - mLoseLevel) + mLoseLevel); }
  /// The lowest value since the reset.
  float GetMinValue() const { return mMinValue; }

  float GetLoseLevel() const { return mLoseLevel; }
  void SetLoseLevel(float level) { mLoseLevel = level; }
  bool IsInWarning() const { return mValue < mLevels[kExcitementDanger]; }
  bool IsBelowLoseLevel() const { return mValue < mLoseLevel; }
  /// Nobody fails in the opening of a song.
  bool CantFailYet() const { return mSongFraction <= mFreeRide; }
  /// The display value at which `level` gives way to the next.
  float GetThreshold(ExcitementLevel level) const;
  ExcitementLevel GetExcitement() const;

 private:
  void Blend(float result, float share);
  void CalculateValue();

  bool mActive = true;
  float mRawValue = 0;
  float mValue = 0;
  float mMinValue = 1;
  float mSongFraction = 0;

  float mLoseLevel = 0;
  float mRangeMin = 0;
  float mRangeMax = 1;
  float mNoteWeight = 0;
  float mPhraseWeight = 0;
  float mInitialDisplayLevel = 0;
  std::array<float, kExcitementPeak> mLevels{};  ///< Warning, bad, okay and great.
  float mFreeRide = 0;                           ///< A fraction of the song.
};
