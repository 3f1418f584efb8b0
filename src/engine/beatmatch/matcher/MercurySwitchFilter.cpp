#include "engine/beatmatch/matcher/MercurySwitchFilter.h"

#include <algorithm>

#include "engine/math/SongTime.h"
#include "engine/system/data/DataArray.h"

namespace {

/// Smooths the tilt, and switches with some hysteresis.
class LowPassMercurySwitchFilter : public MercurySwitchFilter {
 public:
  explicit LowPassMercurySwitchFilter(const DataArray* config)
      : mSensitivity(config->Find<float>("sensitivity")),
        mOnThreshold(config->Find<float>("on_threshold")),
        mOffThreshold(config->Find<float>("off_threshold")) {}

  bool Poll(float ms, float value) override {
    constexpr float kStepMs = 17;
    constexpr float kMaxElapsedMs = 100;
    for (float left = std::min(ms - mLastMs, kMaxElapsedMs); left > 0; left -= kStepMs) {
      mFiltered = (1 - mSensitivity) * mFiltered + mSensitivity * std::clamp(value, 0.0f, 1.0f);
    }
    mLastMs = ms;
    mOn = mOn ? mFiltered >= mOffThreshold : mFiltered > mOnThreshold;
    return mOn;
  }

  void Reset() override { mLastMs = 0; }

 private:
  float mSensitivity;
  float mOnThreshold;
  float mOffThreshold;
  float mFiltered = 0;
  float mLastMs = 0;
  bool mOn = false;
};

/// Stays on for a while after a few tilted frames in a row.
class AnySignMercurySwitchFilter : public MercurySwitchFilter {
 public:
  explicit AnySignMercurySwitchFilter(const DataArray* config)
      : mWindow(config->Find<float>("window") * kMsPerSecond),
        mNumFrames(config->Find<int>("num_frames")),
        mThreshold(config->Find<float>("threshold")) {}

  bool Poll(float ms, float value) override {
    mTiltedFrames = value >= mThreshold ? mTiltedFrames + 1 : 0;
    if (mTiltedFrames >= mNumFrames) mTriggerMs = ms;
    return mTriggerMs && ms - *mTriggerMs < mWindow;
  }

  void Reset() override {
    mTiltedFrames = 0;
    mTriggerMs.reset();
  }

 private:
  float mWindow;  ///< In milliseconds.
  int mNumFrames;
  float mThreshold;
  int mTiltedFrames = 0;
  std::optional<float> mTriggerMs;
};

}  // namespace

std::unique_ptr<MercurySwitchFilter> NewMercurySwitchFilter(const DataArray* config) {
  const Symbol kind = config->Sym(0);
  if (kind == "low_pass_filter") return std::make_unique<LowPassMercurySwitchFilter>(config);
  if (kind == "any_sign_filter") return std::make_unique<AnySignMercurySwitchFilter>(config);
  return nullptr;
}
