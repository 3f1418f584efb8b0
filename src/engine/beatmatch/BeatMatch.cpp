#include "engine/beatmatch/BeatMatch.h"

#include <utility>

#include "engine/beatmatch/conductor/MidiParser.h"
#include "engine/beatmatch/matcher/Playback.h"
#include "engine/beatmatch/matcher/TrackWatcherParent.h"

void BeatMatchInit() {
  MidiParser::Init();
  TheBeatMatchOutput = new BeatMatchOutput;
  TheBeatMatchPlayback = new Playback;
}

void BeatMatchTerminate() {
  gKickAutoplay = false;
  delete std::exchange(TheBeatMatchPlayback, nullptr);
  delete std::exchange(TheBeatMatchOutput, nullptr);
}
