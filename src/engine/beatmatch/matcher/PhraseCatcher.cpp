#include "engine/beatmatch/matcher/PhraseCatcher.h"

#include <algorithm>

#include "engine/beatmatch/chart/SongData.h"
#include "engine/beatmatch/matcher/TrackWatcher.h"

namespace {

int ReadBarCount(const DataArray* config, Symbol key) {
  const DataArrayPtr rule = config->Find<DataArrayPtr>(key);
  if (rule->Sym(0) != "bar") ScriptError(rule, "The only kind of %s is \"bar\"", key);
  return rule->Int(1);
}

/// When the last gem of any track ends.
float SongLengthMs(const SongData& songData) {
  float length = 0;
  for (int track = 0; track < songData.NumTracks(); ++track) {
    const GameGemList& gems = *songData.GetGemList(track);
    if (!gems.Empty()) length = std::max(length, gems.Gems().back().EndMs());
  }
  return length;
}

}  // namespace

bool BarInfo::HasUnplayedGems(const GameGemInfoList& states) const {
  for (int gem = firstGem; gem < endGem; ++gem) {
    if (!states.IsPlayed(gem)) return true;
  }
  return false;
}

BarFinder::BarFinder(const SongData& songData, int track, int roundTicks) {
  const GameGemList& gems = *songData.GetGemList(track);
  const TempoMap& tempo = *songData.GetTempoMap();
  const float lengthMs = SongLengthMs(songData);
  for (BarInfo bar; bar.endGem < gems.NumGems() || bar.endMs < lengthMs;) {
    const int endTick = songData.GetMeasureMap()->MeasureBeatTickToTick(NumBars() + 1, 0, 0);
    bar = {.firstGem = bar.endGem,
           .endGem = gems.NumGemsBefore(tempo.TickToTime(endTick - roundTicks)),
           .startMs = bar.endMs,
           .endMs = tempo.TickToTime(endTick)};
    mBars.push_back(bar);
  }
}

int BarFinder::GetBarIndexWithGem(int gem) const {
  const auto bar = std::ranges::upper_bound(mBars, gem, {}, &BarInfo::endGem);
  return bar == mBars.end() ? -1 : static_cast<int>(bar - mBars.begin());
}

PhraseInfo BarFinder::Span(int first, int last) const {
  return {
      Bar(first).firstGem, Bar(last).endGem, Bar(first).startMs, Bar(last).endMs, first, last + 1};
}

PhraseCatcher::PhraseCatcher(const DataArray* config, int track, BarFinder bars,
                             const GameGemInfoList& states, TrackWatcher& watcher,
                             BeatMatchSink& sink)
    : mTrack(track),
      mBars(std::move(bars)),
      mStates(states),
      mWatcher(watcher),
      mSink(sink),
      mPhraseBars(std::max(ReadBarCount(config, "finder"), 1)),
      mCaptureBars(std::max(ReadBarCount(config, "capturer"), 0)) {}

void PhraseCatcher::Hit(int gem) {
  if (!HasPhrase() || gem != mPhrase.endGem - 1) return;
  const PhraseInfo captured = ComputeCapturedPhrase(gem);
  mWatcher->AutoCapture(captured, false);
  ComputeNewPhrase(captured.endGem);
}

void PhraseCatcher::Fail(float ms, int gem) {
  if (HasPhrase() && ms >= mPhrase.startMs) ComputeNewPhrase(NextValidStart(gem));
}

void PhraseCatcher::ComputeNewPhrase(int gem) {
  if (gem < mPhrase.startGem) return;
  mPhrase = PhraseAtOrAfter(gem);
  HasPhrase() ? mSink.SetCurrentPhrase(mTrack, mPhrase) : mSink.NoCurrentPhrase(mTrack);
}

PhraseInfo PhraseCatcher::PhraseAtOrAfter(int gem) const {
  int first = mBars.GetBarIndexWithGem(gem);
  if (first == -1) return {};
  while (!mBars.Bar(first).HasUnplayedGems(mStates)) {
    if (++first == mBars.NumBars()) return {};
  }
  int last = std::min(first + mPhraseBars, mBars.NumBars()) - 1;
  while (!mBars.Bar(last).HasUnplayedGems(mStates)) --last;
  return mBars.Span(first, last);
}

int PhraseCatcher::NextValidStart(int gem) const {
  return mBars.Bar(mBars.GetBarIndexWithGem(gem)).endGem + 1;
}

PhraseInfo PhraseCatcher::ComputeCapturedPhrase(int gem) const {
  const int bar = mBars.GetBarIndexWithGem(gem);
  const int lastBar = mBars.NumBars() - 1;
  if (bar < lastBar) return mBars.Span(bar + 1, std::min(bar + 1 + mCaptureBars, lastBar));
  PhraseInfo nothing = mBars.Span(bar, bar);
  nothing.startGem = nothing.endGem;
  nothing.startMs = nothing.endMs;
  return nothing;
}
