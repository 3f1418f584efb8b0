#pragma once

#include <algorithm>
#include <deque>
#include <vector>

struct TambourineGem {
  /// A preview belongs to the next phrase of the static style.
  enum State : int { kPending, kHit, kMissed, kPreview };

  float ms = 0;
  int index = -1;  ///< Among the player's gems.
  State state = kPending;
};

/// The tambourine gems on the lane, in order of time. A vocal track owns it.
class TambourineGemPool {
 public:
  const std::deque<TambourineGem>& Gems() const { return mGems; }

  /// A gem that was hit before the lane was rebuilt stays hit.
  TambourineGem& NewGem(float ms, int index) {
    const bool wasHit = std::ranges::count(mHit, index) > 0;
    mGems.push_back({ms, index, wasHit ? TambourineGem::kHit : TambourineGem::kPending});
    return mGems.back();
  }

  void Hit(int index) {
    mHit.push_back(index);
    SetState(index, TambourineGem::kHit);
  }
  void Miss(int index) { SetState(index, TambourineGem::kMissed); }

  void ReleaseGemsBefore(float ms) {
    while (!mGems.empty() && mGems.front().ms < ms) mGems.pop_front();
  }
  void ReleaseGems() { mGems.clear(); }

 private:
  void SetState(int index, TambourineGem::State state) {
    const auto gem = std::ranges::find(mGems, index, &TambourineGem::index);
    if (gem != mGems.end()) gem->state = state;
  }

  std::deque<TambourineGem> mGems;
  std::vector<int> mHit;
};
