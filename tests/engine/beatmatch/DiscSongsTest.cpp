#include <filesystem>

#include "engine/beatmatch/SongTest.h"
#include "engine/beatmatch/TrackType.h"
#include "engine/beatmatch/conductor/MasterAudio.h"
#include "engine/beatmatch/matcher/BeatMatchController.h"
#include "engine/beatmatch/matcher/BeatMatcher.h"
#include "engine/os/input/Joypad.h"
#include "engine/os/input/PadLayout.h"
#include "engine/os/input/VirtualPad.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataFile.h"

namespace {

using platform::Control;

/// Plays the game's own songs with the keys of the keyboard's instruments.
class DiscSongsTest : public SongTest, BeatMatchSink {
 protected:
  DiscSongsTest() {
    std::filesystem::create_symlink(DUVI_DISC_DIR "/songs", mDisc.PathOf("songs"));
    const DataArrayPtr controllers = DataReadFile(DUVI_DATA_DIR "/config/joypad.dta");
    controllers->Insert(0, Symbol("joypad"));
    SystemConfig()->Append(controllers);
  }

  void PlayPerfectly(Symbol song, Symbol part, int difficulty) {
    const Symbol instrument = part == "drum" ? "drums" : "guitar";
    const DataArrayPtr keyboard = DataReadFile(DUVI_DATA_DIR "/config/keyboard.dta");
    mKeys.emplace(keyboard->FindArray(instrument), Control::FromKeyName);
    mPad.Set(mKeys->Reading());
    JoypadPoll();

    NewSong();
    mRecord = DataReadFile(MakeString("songs/%s/songs.dta", song))->FindArray(song, "song");
    mPlayers.Reset();
    mPlayers.AddConfig(0, part, difficulty, 0, true);
    BeatMatcher matcher(0, 0, instrument, &*mSong, mRecord, SystemConfig("beatmatcher"), &*mMaster);
    matcher.RegisterSink(*this);
    const auto controller = NewController(0, SystemConfig("beatmatcher", "controller", instrument),
                                          &matcher, false, false);
    mMaster->Load(mRecord, kNumDifficulties, &mPlayers, true);
    ASSERT_TRUE(mMaster->IsLoaded() && !mMaster->GetAudio()->Fail());
    matcher.SetTrack(mPlayers.GetConfig(0).track);
    matcher.SetCodaStartTick(BeatMatcher::kNoCoda);
    matcher.SetFillsEnabled(false);

    mHits = mMistakes = 0;
    const GameGemList& gems = *mSong->GetGemList(matcher.GetCurrentTrack());
    for (const GameGem& gem : gems.Gems()) {
      mMaster->Poll(gem.ms);
      matcher.Poll(gem.ms);
      part == "drum" ? Drum(gem) : Strum(gem);
    }
    EXPECT_GT(mHits, 0);
    EXPECT_EQ(mHits, gems.NumGems());
    EXPECT_EQ(mMistakes, 0);
  }

 private:
  void Drum(const GameGem& gem) { Tap(std::array{"Space", "D", "F", "J", "K"}[gem.LowestSlot()]); }

  void Strum(const GameGem& gem) {
    int slot = 0;
    for (const char* fret : {"A", "S", "D", "F", "G"}) SetKey(fret, gem.HasSlot(slot++));
    Tap("Down");
  }

  void Tap(const char* key) {
    SetKey(key, true);
    SetKey(key, false);
  }

  void SetKey(const char* key, bool down) {
    mKeys->Move(*Control::FromKeyName(key), down);
    mPad.Set(mKeys->Reading());
    JoypadPoll();
  }

  void Hit(int, float, int, bool, bool) override { ++mHits; }
  void Miss(int, int, float, int) override { ++mMistakes; }
  void Pass(int, float, int, bool) override { ++mMistakes; }

  std::optional<PadLayout> mKeys;
  VirtualPad mPad{"wii_roguitar"};
  int mHits = 0;
  int mMistakes = 0;
};

TEST_F(DiscSongsTest, PerfectPlayOnTheKeyboardHitsEveryGemOfEverySongAndDifficulty) {
  for (const char* song : {"papersatellites", "slowneon", "ironweather"}) {
    for (const char* part : {"drum", "bass", "guitar"}) {
      for (int difficulty = 0; difficulty < kNumDifficulties; ++difficulty) {
        SCOPED_TRACE(MakeString("%s, %s, difficulty %d", song, part, difficulty));
        PlayPerfectly(song, part, difficulty);
      }
    }
  }
}

}  // namespace
