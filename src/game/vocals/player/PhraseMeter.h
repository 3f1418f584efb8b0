#pragma once

#include <array>

/// How much of the present phrase has been sung, in the units of NoteWeights. The points stay under
/// a cap that grows as the notes come, so that no note can be made up for in advance. A vocal
/// player owns it.
class PhraseMeter {
 public:
  /// Empties the meter, for a phrase that is worth that much.
  void Begin(float maximum);
  /// From now on points also earn this many times their worth, less one, as extra points.
  void SetEnergyMultiplier(int multiplier) { mEnergyMultiplier = multiplier; }
  void RaiseCap(float points) { mCap += points; }
  void LowerMaximum(float points) { mMaximum -= points; }

  /// A frame earned `points` of the `possible`; vibrato can win the difference back.
  void AddFrame(float points, float possible);
  /// The pitch of that many frames was off only because it swung.
  void ForgiveFrames(int frames);
  /// Pays a frame's share of what has been forgiven, or all of it.
  void PayVibrato();
  void SettleVibrato();

  float Points() const { return mPoints; }
  float Maximum() const { return mMaximum; }
  // Shares of the maximum; 0 when there is none.
  float Fraction() const { return Share(mPoints); }
  float ExtraFraction() const { return Share(mExtraPoints); }
  /// What has been earned since the last call, of a phrase that pays so much in all.
  int TakePayment(int phraseValue);

 private:
  static constexpr int kRememberedFrames = 100;

  float Share(float points) const { return mMaximum != 0 ? points / mMaximum : 0; }
  float Limited(float points) const;
  void AddPhrasePoints(float points);

  float mMaximum = 0;
  float mCap = 0;
  float mPoints = 0;
  float mExtraPoints = 0;
  int mPaid = 0;
  int mEnergyMultiplier = 1;

  float mVibratoPending = 0;
  std::array<float, kRememberedFrames> mMissed{};  ///< A ring.
  int mNewest = 0;
};
