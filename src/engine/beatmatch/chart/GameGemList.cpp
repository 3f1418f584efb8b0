#include "engine/beatmatch/chart/GameGemList.h"

#include <algorithm>

#include "engine/beatmatch/chart/SongData.h"
#include "engine/system/data/DataContext.h"

int GameGemList::NumGemsBefore(float ms) const {
  return static_cast<int>(std::ranges::lower_bound(mGems, ms, {}, &GameGem::ms) - mGems.begin());
}

int GameGemList::ClosestMarkerIdx(float ms) const {
  const int next = NumGemsBefore(ms);
  if (next == 0) return 0;
  return next < NumGems() && TimeAt(next) - ms < ms - TimeAt(next - 1) ? next : next - 1;
}

int GameGemList::ClosestMarkerIdxAtOrAfter(float ms) const {
  const int next = NumGemsBefore(ms);
  return next < NumGems() || Empty() ? next : -1;
}

int GameGemList::ClosestMarkerIdxAtOrAfterTick(int tick) const {
  const auto next = std::ranges::lower_bound(mGems, tick, {}, &GameGem::tick);
  return next != mGems.end() || Empty() ? static_cast<int>(next - mGems.begin()) : -1;
}

float GameGemList::TimeAtNext(int index) const {
  constexpr float kLastGemRingsMs = 4000;
  return index + 1 < NumGems() ? TimeAt(index + 1) : TimeAt(index) + kLastGemRingsMs;
}

bool GameGemList::AddMultiGem(const MultiGemInfo& info) {
  if (!Empty() && mGems.back().ms > info.ms) return false;
  GameGem gem(info);
  if (info.strumMode == kStrumDefault) gem.noStrum = WillBeNoStrum(info);
  mGems.push_back(gem);
  return true;
}

bool GameGemList::WillBeNoStrum(const MultiGemInfo& info) const {
  static const DataNode& kChordHopos = DataVariable("chord_hopos");
  if (Empty() || info.tick - mGems.back().tick > mHopoThreshold) return false;
  const int lastSlots = mGems.back().slots;
  if (kChordHopos.Bool()) return info.slots != lastSlots;
  return GemNumSlots(info.slots) == 1 && !(info.slots & lastSlots);
}

void GameGemList::RecalculateGemTimes(const TempoMap* tempoMap) {
  for (GameGem& gem : mGems) gem.RecalculateTimes(tempoMap);
  std::ranges::stable_sort(mGems, {}, &GameGem::ms);
}

void GameGemList::CopyGems(int srcStart, int srcEnd, int dstStart, int afterTick, int count,
                           const GameGemList* source) {
  std::vector<GameGem> pattern;
  for (const GameGem& gem : source->mGems) {
    if (gem.tick >= srcStart && gem.tick < srcEnd) pattern.push_back(gem);
  }
  if (pattern.empty() || count <= 0) return;

  const int patternSize = static_cast<int>(pattern.size());
  int written = 0;
  const GameGem* last = nullptr;
  for (GameGem& gem : mGems) {
    if (gem.tick <= afterTick) continue;
    if (const int repeat = written / patternSize; repeat < count) {
      gem.CopyGem(&pattern[written++ % patternSize],
                  dstStart - srcStart + repeat * (srcEnd - srcStart));
      last = &gem;
    } else {
      gem.CopyGem(last, 0);
    }
  }
}

void GameGemDB::Finalize() {
  for (int track = 0; track < mLists.Size(); ++track) mLists[track].Finalize();
}

void GameGemDB::RecalculateGemTimes() {
  for (int track = 0; track < mLists.Size(); ++track) {
    mLists[track].RecalculateGemTimes(mSongData->GetTempoMap());
  }
}

void GameGemDB::CopyGems(int srcStart, int srcEnd, int dstStart, int afterTick, int count,
                         int dstTrack, int srcTrack) {
  mLists[dstTrack].CopyGems(srcStart, srcEnd, dstStart, afterTick, count, &mLists[srcTrack]);
}
