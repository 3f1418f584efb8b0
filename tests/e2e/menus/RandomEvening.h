#pragma once

#include <cstdlib>
#include <iterator>
#include <numeric>
#include <random>
#include <sstream>
#include <vector>

/// The dice of a random evening, which DUVI_EVENING numbers. docs/menus.md says how to play one.
class RandomEvening {
 protected:
  static constexpr int kMostSteps = 400;

  /// The first ones, or those that DUVI_EVENING_STEPS lists.
  static std::vector<int> Steps(int count) {
    std::vector<int> steps(count);
    std::iota(steps.begin(), steps.end(), 0);
    if (const char* chosen = std::getenv("DUVI_EVENING_STEPS")) {
      std::istringstream numbers(chosen);
      steps.assign(std::istream_iterator<int>(numbers), {});
    }
    return steps;
  }

  /// Each step has its own random numbers, so that it stays what it is when others are left out.
  template <class Step, size_t count>
  const Step& ChooseStep(int number, const Step (&steps)[count]) {
    mRandom.seed(mSeed * kMostSteps + number);
    std::vector<int> weights;
    for (const Step& step : steps) weights.push_back(step.weight);
    return steps[std::discrete_distribution<size_t>(weights.begin(), weights.end())(mRandom)];
  }

  int Pick(int count) { return static_cast<int>(mRandom() % count); }
  bool Chance(int oneIn) { return Pick(oneIn) == 0; }
  template <class List>
  auto AnyOf(const List& list) {
    return list[Pick(std::size(list))];
  }

  const int mSeed = std::getenv("DUVI_EVENING") ? std::atoi(std::getenv("DUVI_EVENING")) : 1;

 private:
  std::mt19937 mRandom{static_cast<uint32_t>(mSeed)};
};
