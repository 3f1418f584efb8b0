#pragma once

#include <memory>

class DataArray;

/// Makes an on/off switch of a guitar's jittery tilt. A BeatMatcher owns it.
class MercurySwitchFilter {
 public:
  virtual ~MercurySwitchFilter() = default;

  /// Returns whether the switch is on.
  virtual bool Poll(float ms, float value) = 0;
  virtual void Reset() = 0;
};

/// From (low_pass_filter ...) or (any_sign_filter ...). Null for any other kind.
std::unique_ptr<MercurySwitchFilter> NewMercurySwitchFilter(const DataArray* config);
