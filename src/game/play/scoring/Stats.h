#pragma once

#include <algorithm>

/// What a performer has done in one song.
struct Stats {
  void Hit() { ++mHitCount; }
  void Streak() { SetCurrentStreak(mCurrentStreak + 1); }
  void SetCurrentStreak(int streak) {
    mCurrentStreak = streak;
    mLongestStreak = std::max(mLongestStreak, streak);
  }
  void EndStreak() { mCurrentStreak = 0; }
  void UpdateBestSolo(int percent) { mBestSolo = std::max(mBestSolo, percent); }

  int mHitCount = 0;
  int mCurrentStreak = 0;
  int mLongestStreak = 0;
  float mNotesHitFraction = 0;  ///< Set when the record is finalized.
  bool mFailedDeploy = false;   ///< Tried to deploy without enough energy.
  int mSavedCount = 0;
  int mDeployCount = 0;
  int mFillHitCount = 0;
  bool mStrummedUp = false;
  bool mStrummedDown = false;
  bool mFinalized = false;  ///< Nothing is awaited from another console.
  int mBestSolo = 0;        ///< Percent.
  bool mPerfectSoloWithSoloButtons = false;
};
