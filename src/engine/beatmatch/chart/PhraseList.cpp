#include "engine/beatmatch/chart/PhraseList.h"

#include <algorithm>

bool PhraseList::IsMsInPhrase(float ms) const {
  const auto phrase = std::ranges::lower_bound(mPhrases, ms, {}, &Phrase::EndMs);
  return phrase != mPhrases.end() && phrase->ms <= ms;
}

bool PhraseList::IsTickInPhrase(int tick) const {
  const auto phrase = std::ranges::lower_bound(mPhrases, tick, {}, &Phrase::EndTick);
  return phrase != mPhrases.end() && phrase->tick <= tick;
}
