#include "game/play/song/PhraseAnalyzer.h"

#include <algorithm>

#include "engine/beatmatch/BeatMatchUtil.h"

namespace {

bool RawPhraseCmp(const RawPhrase& a, const RawPhrase& b) { return a.startTick < b.startTick; }

}  // namespace

void PhraseAnalyzer::AddInfo(int track, int startTick, int endTick, bool individual) {
  mRawPhrases.push_back({track, startTick, endTick, individual});
}

void PhraseAnalyzer::Analyze() {
  std::stable_sort(mRawPhrases.begin(), mRawPhrases.end(), RawPhraseCmp);
  const int count = std::ssize(mRawPhrases);
  int groupFirst = 0;
  int groupTracks = 0;
  for (int i = 0; i < count; ++i) {
    const RawPhrase& phrase = mRawPhrases[i];
    if (phrase.individual) {
      SetPhraseIDs(i, i + 1, SlotBit(phrase.track));
    } else if (groupTracks != 0 &&
               phrase.startTick - mRawPhrases[groupFirst].startTick < mToleranceTicks) {
      groupTracks |= SlotBit(phrase.track);
    } else {
      if (groupTracks != 0) SetPhraseIDs(groupFirst, i, groupTracks);
      groupFirst = i;
      groupTracks = SlotBit(phrase.track);
    }
  }
  SetPhraseIDs(groupFirst, count, groupTracks);
}

void PhraseAnalyzer::SetPhraseIDs(int first, int last, int tracks) {
  for (int i = first; i < last; ++i) {
    if (mRawPhrases[i].id < 0) mRawPhrases[i].id = std::ssize(mPhrases);
  }
  mPhrases.push_back(tracks);
}
