#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

class DataArray;

/// Finds where words may be broken, by letter patterns. `TheHyphenator` exists between Init and
/// Terminate.
class Hyphenator {
 public:
  /// Stands for the hyphenator's own value of a limit.
  static constexpr int kDefault = -1;

  /// In letters.
  struct Limits {
    int minWord = kDefault;
    int minPrefix = kDefault;
    int minSuffix = kDefault;
  };

  /// Reads `(hyphenation (min_word N) (min_prefix N) (min_suffix N) (patterns "hy3ph"...))`, which
  /// may be null, as may each entry.
  static void Init(const DataArray* config);
  static void Terminate();

  const Limits& Defaults() const { return mDefaults; }

  /// Letters with digits between them, and '.' for the edge of a word. Of all the patterns that
  /// match a word the highest digit at each gap counts: odd allows a break there, even forbids it.
  void AddPattern(std::string_view pattern);

  /// The indices of the characters after which a hyphen may go, ascending.
  std::vector<int> FindBreaks(std::string_view text, Limits limits) const;

 private:
  /// One level for each gap, the one before the first letter included.
  std::vector<int> GapLevels(std::string_view word) const;

  Limits mDefaults{.minWord = 5, .minPrefix = 2, .minSuffix = 3};
  std::map<std::string, std::vector<int>, std::less<>> mPatterns;
  size_t mLongestPattern = 0;
};

extern Hyphenator* TheHyphenator;

/// The breaks that TheHyphenator finds; none without it or without patterns.
std::vector<int> Hyphenate(std::string_view text, Hyphenator::Limits limits = {});
