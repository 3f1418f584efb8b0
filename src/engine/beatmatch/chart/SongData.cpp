#include "engine/beatmatch/chart/SongData.h"

#include <algorithm>

#include "engine/math/Scalar.h"
#include "engine/os/file/Path.h"

int SongData::TrackNamed(Symbol name) const {
  const auto track = std::ranges::find(mTracks, name, [](const Track& t) { return t.info.name; });
  return track == mTracks.end() ? -1 : static_cast<int>(track - mTracks.begin());
}

GameGemList* SongData::GetGemList(int track) const {
  return GetGemListByDiff(track, TrackDifficulty(track));
}

GameGemList* SongData::GetGemListByDiff(int track, int difficulty) const {
  return mLevels[difficulty].gems.GetGemList(track);
}

GameGemInfoList* SongData::GetGemInfoList(int track, int player) {
  return mLevels[TrackDifficulty(track)].states.GetPlayerDB(player)->GetGemInfoList(track);
}

const PhraseList* SongData::GetPhraseList(int track, BeatmatchPhraseType type) const {
  return mLevels[TrackDifficulty(track)].phrases.GetPhraseList(track, type);
}

const TickedInfoCollection<String>* SongData::GetSubmixes(int track) const {
  return mLevels[TrackDifficulty(track)].mixes.GetMixList(track);
}

String SongData::SongName() const { return FileGetName(mChartPath); }

SongPos SongData::CalcSongPos(float ms) const {
  SongPos pos{.totalTick = mTempoMap->TimeToTick(ms)};
  const int tick = TruncateToInt(pos.totalTick);
  pos.totalBeat = mBeatMap.Beat(tick);
  mMeasureMap->TickToMeasureBeatTick(tick, pos.measure, pos.beat, pos.tick);
  return pos;
}

void SongData::EnableGems(int track, float startMs, float endMs) {
  for (GameGem& gem : GetGemList(track)->Gems()) {
    const float gemEnd = gem.ignoreDuration ? gem.ms : gem.EndMs();
    if (gem.ms < startMs || gemEnd >= endMs) gem.players = GameGem::kNoPlayers;
  }
}

void SongData::CopyGems(int srcStart, int srcEnd, int dstStart, int afterTick, int count,
                        int difficulty, int dstTrack, int srcTrack, int player) {
  Level& level = mLevels[difficulty];
  level.gems.CopyGems(srcStart, srcEnd, dstStart, afterTick, count, dstTrack, srcTrack);
  level.states.GetPlayerDB(player)->GetGemInfoList(dstTrack)->Reset();
}

void SongData::RecalculateGemTimes() {
  for (Level& level : mLevels) level.gems.RecalculateGemTimes();
}
