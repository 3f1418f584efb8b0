#include "engine/system/Hyphenator.h"

#include <algorithm>

#include "engine/system/String.h"
#include "engine/system/data/DataArray.h"

Hyphenator* TheHyphenator = nullptr;

namespace {

/// In Latin-1.
bool IsLetter(char character) {
  constexpr unsigned char kFirstAccented = 0xC0;
  return (character >= 'a' && character <= 'z') || (character >= 'A' && character <= 'Z') ||
         static_cast<unsigned char>(character) >= kFirstAccented;
}

int LimitOr(int limit, int fallback) {
  return std::max(limit == Hyphenator::kDefault ? fallback : limit, 1);
}

}  // namespace

void Hyphenator::Init(const DataArray* config) {
  TheHyphenator = new Hyphenator;
  if (!config) return;
  config->FindData("min_word", TheHyphenator->mDefaults.minWord, false);
  config->FindData("min_prefix", TheHyphenator->mDefaults.minPrefix, false);
  config->FindData("min_suffix", TheHyphenator->mDefaults.minSuffix, false);
  const DataArray* patterns = config->FindArray("patterns", false);
  for (int i = 1; patterns && i < patterns->Size(); ++i) {
    TheHyphenator->AddPattern(patterns->Str(i));
  }
}

void Hyphenator::Terminate() { delete std::exchange(TheHyphenator, nullptr); }

void Hyphenator::AddPattern(std::string_view pattern) {
  std::string letters;
  std::vector<int> levels{0};
  for (const char character : pattern) {
    if (character >= '0' && character <= '9') {
      levels.back() = character - '0';
    } else {
      letters += character;
      levels.push_back(0);
    }
  }
  mLongestPattern = std::max(mLongestPattern, letters.size());
  mPatterns[letters] = std::move(levels);
}

std::vector<int> Hyphenator::GapLevels(std::string_view word) const {
  const std::string dotted = '.' + ToLower(word) + '.';
  std::vector<int> levels(dotted.size() + 1);
  for (size_t start = 0; start < dotted.size(); ++start) {
    for (size_t size = 1; size <= std::min(mLongestPattern, dotted.size() - start); ++size) {
      const auto match = mPatterns.find(std::string_view(dotted).substr(start, size));
      if (match == mPatterns.end()) continue;
      for (size_t gap = 0; gap <= size; ++gap) {
        levels[start + gap] = std::max(levels[start + gap], match->second[gap]);
      }
    }
  }
  return {levels.begin() + 1, levels.end() - 1};
}

std::vector<int> Hyphenator::FindBreaks(std::string_view text, Limits limits) const {
  const int minWord = LimitOr(limits.minWord, mDefaults.minWord);
  const int minPrefix = LimitOr(limits.minPrefix, mDefaults.minPrefix);
  const int minSuffix = LimitOr(limits.minSuffix, mDefaults.minSuffix);

  std::vector<int> breaks;
  for (auto end = text.begin(); end != text.end();) {
    const auto start = std::find_if(end, text.end(), IsLetter);
    end = std::find_if_not(start, text.end(), IsLetter);
    const int length = static_cast<int>(end - start);
    if (length < minWord) continue;
    const std::vector<int> levels = GapLevels({start, end});
    for (int gap = minPrefix; gap <= length - minSuffix; ++gap) {
      if (levels[gap] % 2 == 1) breaks.push_back(static_cast<int>(start - text.begin()) + gap - 1);
    }
  }
  return breaks;
}

std::vector<int> Hyphenate(std::string_view text, Hyphenator::Limits limits) {
  return TheHyphenator ? TheHyphenator->FindBreaks(text, limits) : std::vector<int>();
}
