#include "engine/beatmatch/SongTest.h"
#include "support/fuzz/Fuzz.h"

namespace {

using ChartFuzz = SongTest;

TEST_F(ChartFuzz, Midi) {
  mChart.TempoTrack().Tempo(0, 100).Meta(0, 0x58, "\3\2\1\1").Tempo(1440, 150);
  mGuitar.Gem(480, {0, 1}).Gem(600, {2}, 400).Note(480, 116, 900).Note(480, 103, 900);
  mDrums.Gem(480, {0}).Fill(960, 480).Text(0, "[mix 3 drums0]");
  mVocals.Note(960, 105, 960).Note(960, 116, 960).Sing(960, 60, 99, "a").Sing(1200, 62, 99, "+");
  mChart.AddTrack("EVENTS").Text(0, "[section verse]").Text(2400, "[coda]").Text(2880, "[end]");
  mChart.AddTrack("BEAT").Note(0, 12).Note(480, 13).Note(960, 13).Note(1440, 12);
  int slot = 0;
  for (const char* part : {"guitar", "drum", "vocals"}) {
    mPlayers.AddConfig(slot, part, 3, slot, true);
    ++slot;
  }

  Fuzz({mChart.File()}, [&](std::string_view file) {
    NewSong(slot);
    const bool loaded = Load(file);
    if (loaded) {
      for (const float ms : {0, 700, 3000}) mMaster->Poll(ms);
      mMaster->Jump(500);
    }
    mWarnings.Take();
    return loaded;
  });
}

}  // namespace
