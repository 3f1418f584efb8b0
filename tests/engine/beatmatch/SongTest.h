#pragma once

#include "engine/beatmatch/BeatMatch.h"
#include "engine/beatmatch/chart/PlayerTrackConfig.h"
#include "engine/beatmatch/conductor/BeatMaster.h"
#include "engine/os/InitStack.h"
#include "support/audio/AudioTest.h"
#include "support/chart/ChartBuilder.h"

/// A conductor for a song of guitar, drums and vocals, whose chart the test writes.
class SongTest : public AudioTest {
 protected:
  enum Track : int { kGuitar, kDrums, kVocals };

  explicit SongTest(std::string_view overrides = "")
      : AudioTest("", ChartBuilder::Config(overrides)) {
    mSystems.Start(BeatMatchInit, BeatMatchTerminate);
    mDisc.Write("song.mogg", MoggFile(MakeTones({440, 1000, 1700}, 4)));
    NewSong();
  }

  void NewSong(int numPlayers = 1) {
    mMaster.reset();
    mSong.emplace();
    mMaster.emplace(&*mSong, numPlayers);
  }

  bool Load(std::string_view file) {
    mDisc.Write("song.mid", file);
    mMaster->Load(mRecord, 4, &mPlayers, true);
    return mMaster->IsLoaded();
  }

  InitStack mSystems;
  ChartBuilder mChart;
  ChartTrack& mVocals = mChart.AddTrack("PART VOCALS");
  ChartTrack& mDrums = mChart.AddTrack("PART DRUMS");
  ChartTrack& mGuitar = mChart.AddTrack("PART GUITAR");
  DataArrayPtr mRecord = Data(R"((name "song") (midi_file "song.mid") (pans (0 0 0)) (vols (0 0 0))
      (cores (-1 -1 -1)) (tracks ((guitar 0) (drum 1) (vocals 2))))");
  PlayerTrackConfigList mPlayers;
  std::optional<SongData> mSong;
  std::optional<BeatMaster> mMaster;
};
