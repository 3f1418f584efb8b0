#include "game/menus/training/lessons/FreestyleAutoplay.h"

#include "engine/beatmatch/conductor/MasterAudio.h"
#include "engine/math/Rand.h"
#include "game/play/gems/GemPlayer.h"
#include "game/play/session/Game.h"
#include "game/track/panel/TrackPanel.h"

FreestyleAutoplay::FreestyleAutoplay(GemPlayer* player, float now, float maxGap, bool soundDrums)
    : mPlayer(nullptr, player), mMaxGap(maxGap), mSoundDrums(soundDrums) {
  for (int lane = 0; lane < kNumLanes; ++lane) GenerateAutoplayBRETimes(lane, now);
}

void FreestyleAutoplay::PollAutoplayBRE(float now, int userNum) {
  const TrackPanel* tracks = GetTrackPanel();
  if (!mPlayer || !tracks) return;
  for (int lane = 0; lane < kNumLanes; ++lane) {
    if (mNextTimes[lane] >= now) continue;
    Strike(tracks->GetTrackNum(userNum), lane);
    GenerateAutoplayBRETimes(lane, now);
  }
}

void FreestyleAutoplay::Strike(int track, int lane) {
  constexpr int kNoTick = -1;
  ++mSwings;
  const std::array<BeatMatchSink*, 2> sinks{mPlayer.Get(), TheGame->GetAudio()};
  for (BeatMatchSink* sink : sinks) sink->FillSwing(track, mSwings, lane, kNoTick, true, false);
  if (mSoundDrums) mPlayer->PlayDrum(lane, lane, 0, 0);
}

void FreestyleAutoplay::GenerateAutoplayBRETimes(int lane, float now) {
  mNextTimes[lane] = now + RandomFloat(0, mMaxGap);
}
