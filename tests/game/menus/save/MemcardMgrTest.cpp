#include <sys/resource.h>
#include <sys/stat.h>

#include <csignal>
#include <fstream>
#include <limits>

#include "game/band/profile/ProfileMgr.h"
#include "game/band/songs/SongMgr.h"
#include "game/menus/save/FirstTimeFlags.h"
#include "game/menus/save/MemcardMgr.h"
#include "game/menus/save/SaveImage.h"
#include "game/menus/save/SaveScreen.h"
#include "platform/machine/Storage.h"
#include "support/EngineTest.h"

namespace {

constexpr int kFileBytes = 7'340'032;

class MemcardMgrTest : public EngineTest {
 protected:
  MemcardMgrTest()
      : EngineTest(R"(
          (profile_mgr (max_characters 2) (max_bands 1) (max_remote_bands 2))
          (sound (slider -96 -20 -10 0) (ratio_slider 0.5 1)))") {
    platform::SetUserFolder(mFolder.Path());
    ContentMgr::Init();
    SongMgr::Init();
    ProfileMgr::Init();
    MemcardMgr::Init();
  }
  ~MemcardMgrTest() override {
    MemcardMgr::Terminate();
    ProfileMgr::Terminate();
    SongMgr::Terminate();
    ContentMgr::Terminate();
  }

  static void Restart() {
    ProfileMgr::Terminate();
    ProfileMgr::Init();
  }
  static Profile& TheProfile() { return *TheProfileMgr->GetProfileFromPad(0); }
  static int Score() { return TheProfile().GetSongHighScore("song", kTrackNone); }
  static MCResult SaveScore(int score) {
    TheProfile().RecordHighScore("song", 4, score);
    return TheMemcardMgr->SaveGame(true);
  }
  static int ScoreAfterRestart() {
    Restart();
    EXPECT_EQ(TheMemcardMgr->LoadGame(), kMCSuccess);
    return Score();
  }

  String PathOf(std::string_view name) const { return mFolder.Path() + '/' + String(name); }
  String File() const { return platform::ReadWholeFile(PathOf("kstrova2.dat")).value(); }
  void SetFile(const String& bytes) { platform::WriteWholeFile(PathOf("kstrova2.dat"), bytes); }

  static void LimitFileSize(rlim_t bytes) {
    const rlimit limit{bytes, RLIM_INFINITY};
    setrlimit(RLIMIT_FSIZE, &limit);
  }

  TempFolder mFolder;
};

TEST_F(MemcardMgrTest, ScoresAndOptionsOutliveTheRun) {
  EXPECT_EQ(TheMemcardMgr->LoadGame(), kMCFileNotFound);
  TheProfileMgr->SetFxVolume(2);
  ASSERT_EQ(SaveScore(900), kMCSuccess);

  EXPECT_EQ(ScoreAfterRestart(), 900);
  EXPECT_EQ(TheProfileMgr->GetFxVolume(), 2);
}

TEST_F(MemcardMgrTest, NoticesOfThePlatformAreAnsweredAndChangeNothing) {
  EXPECT_EQ(TheMemcardMgr->Handle(Message("ui_changed", true), true), DataNode(0));
  EXPECT_EQ(TheMemcardMgr->Handle(Message("storage_changed"), true), DataNode(0));
  SaveScreen screen;
  EXPECT_EQ(screen.Handle(Message("storage_changed"), true), DataNode(0));
  EXPECT_EQ(screen.GetState(), SaveScreen::kIdle);
}

TEST_F(MemcardMgrTest, TheFileHasItsSizeAPlainVersionAndANewSeedEachTime) {
  ASSERT_EQ(SaveScore(900), kMCSuccess);
  const String first = File();
  ASSERT_EQ(SaveScore(900), kMCSuccess);

  EXPECT_EQ(first.size(), kFileBytes);
  EXPECT_EQ(first.substr(0, 4), String("\x0c\0\0\0", 4));
  EXPECT_EQ(first.find("song"), String::npos);
  EXPECT_LT(first.find_last_not_of('\0'), 4096u);
  EXPECT_NE(first.substr(4, 4), File().substr(4, 4));
}

TEST_F(MemcardMgrTest, AFileThatCannotBeReadIsReportedAndNotOverwrittenUnasked) {
  ASSERT_EQ(SaveScore(900), kMCSuccess);
  const String good = File();
  const struct {
    String bytes;
    MCResult load;
    MCResult save;
  } cases[] = {
      {good.substr(0, kFileBytes - 1), kMCCorrupt, kMCCorrupt},
      {"", kMCCorrupt, kMCCorrupt},
      {'\x09' + good.substr(1), kMCObsoleteVersion, kMCFileExists},
      {'\x0d' + good.substr(1), kMCFutureVersion, kMCFileExists},
  };
  for (const auto& [bytes, load, save] : cases) {
    SetFile(bytes);
    EXPECT_EQ(TheMemcardMgr->LoadGame(), load);
    EXPECT_EQ(Score(), 900);
    EXPECT_EQ(TheMemcardMgr->SaveGame(false), save);
    EXPECT_TRUE(File() == bytes);
  }
}

TEST_F(MemcardMgrTest, AChangedByteInTheRecordsIsDamageAndChangesNothing) {
  TheProfileMgr->SetFxVolume(2);
  ASSERT_EQ(SaveScore(900), kMCSuccess);
  const String good = File();
  TheProfileMgr->SetFxVolume(1);
  TheProfile().RecordHighScore("song", 4, 1000);
  for (size_t at = 4; at <= good.find_last_not_of('\0'); at += 41) {
    String bytes = good;
    bytes[at] ^= 0x10;
    SetFile(bytes);
    EXPECT_EQ(TheMemcardMgr->LoadGame(), kMCCorrupt) << at;
    EXPECT_EQ(TheProfileMgr->GetFxVolume(), 1);
    EXPECT_EQ(Score(), 1000);
  }
}

TEST_F(MemcardMgrTest, TheBannerIsWrittenAnewAndStopsNothing) {
  ASSERT_EQ(SaveScore(900), kMCSuccess);
  const std::optional<String> banner = platform::ReadWholeFile(PathOf("banner.bin"));
  platform::WriteWholeFile(PathOf("banner.bin"), "short");
  EXPECT_EQ(ScoreAfterRestart(), 900);
  EXPECT_EQ(SaveScore(1000), kMCSuccess);
  EXPECT_EQ(platform::ReadWholeFile(PathOf("banner.bin")), banner);
}

TEST_F(MemcardMgrTest, RecordsWhoseLastScrambledByteIsZeroAreNotTakenForDamaged) {
  const auto sizeOf = [](std::span<const uint8_t> image) {
    return image.rend() - std::ranges::find_if(image.rbegin(), image.rend(), std::identity());
  };
  // One in 256 is like that.
  std::vector<uint8_t> image = MakeSaveImage();
  for (auto longest = sizeOf(image); sizeOf(image) >= longest; image = MakeSaveImage()) {
    longest = sizeOf(image);
  }
  EXPECT_EQ(ApplySaveImage(image), kMCSuccess);
}

TEST_F(MemcardMgrTest, AWriteThatFailsOrIsKilledLeavesTheOldSave) {
  ASSERT_EQ(SaveScore(900), kMCSuccess);
  for (const int limit : {0, 100, kFileBytes / 2, kFileBytes - 1}) {
    std::signal(SIGXFSZ, SIG_IGN);
    LimitFileSize(limit);
    const MCResult result = SaveScore(1000);
    LimitFileSize(RLIM_INFINITY);
    EXPECT_EQ(result, kMCGeneralError);
    EXPECT_EQ(ScoreAfterRestart(), 900);

    std::signal(SIGXFSZ, [](int) { std::raise(SIGKILL); });
    EXPECT_EXIT((LimitFileSize(limit), SaveScore(1000)), testing::KilledBySignal(SIGKILL), "");
    EXPECT_EQ(ScoreAfterRestart(), 900);
  }
}

TEST_F(MemcardMgrTest, TheGameGoesOnWhileABackgroundSaveWaitsForTheDisk) {
  ASSERT_EQ(SaveScore(900), kMCSuccess);
  const String draft = PathOf("kstrova2.dat.new");
  mkfifo(draft.c_str(), S_IRUSR | S_IWUSR);
  TheProfile().RecordHighScore("song", 4, 1000);
  EXPECT_TRUE(TheMemcardMgr->SaveGameInBackground());
  EXPECT_EQ(platform::StatusOf(PathOf("kstrova2.dat"))->size, kFileBytes);

  // A pipe takes what is written, but cannot say that it is safe.
  std::ifstream(draft).ignore(std::numeric_limits<std::streamsize>::max());
  TheMemcardMgr->FinishSaving();
  EXPECT_TRUE(TheMemcardMgr->HasFailed());
  EXPECT_TRUE(TheMemcardMgr->SaveGameInBackground());
  EXPECT_EQ(ScoreAfterRestart(), 1000);
  EXPECT_FALSE(TheMemcardMgr->HasFailed());
}

TEST_F(MemcardMgrTest, WhileAnotherGameSavesToTheFolderThisOneOnlyLoads) {
  ASSERT_EQ(SaveScore(900), kMCSuccess);
  MemcardMgr::Terminate();
  std::optional<platform::FileLock> other(PathOf(MemcardMgr::kLockFilename));
  ASSERT_TRUE(other->Acquire());
  MemcardMgr::Init();
  EXPECT_EQ(ScoreAfterRestart(), 900);
  EXPECT_FALSE(TheMemcardMgr->OwnsFolder());
  EXPECT_EQ(SaveScore(1000), kMCBusy);

  // The other may have saved as it ended.
  other.reset();
  EXPECT_EQ(SaveScore(1100), kMCBusy);
  EXPECT_EQ(ScoreAfterRestart(), 900);
  EXPECT_EQ(SaveScore(1200), kMCSuccess);
}

TEST_F(MemcardMgrTest, RecordsThatOverflowTheFileFailTheSave) {
  ASSERT_EQ(SaveScore(900), kMCSuccess);
  TheProfile().SetDaziNewsCreds({}, {}, String(kFileBytes, 'x'));
  EXPECT_EQ(SaveScore(1000), kMCGeneralError);
  EXPECT_EQ(ScoreAfterRestart(), 900);
}

TEST_F(MemcardMgrTest, HelpIsOfferedOnlyForWhatIsNew) {
  const auto startWith = [](ControllerType type) {
    Restart();
    FirstTimeFlags flags;
    flags.Init(type);
    TheMemcardMgr->LoadGame();
    flags.Load();
    TheMemcardMgr->SaveGame(true);
    return std::pair(flags.Instrument(type), flags.Calibrate());
  };
  EXPECT_EQ(startWith(kControllerGuitar), std::pair(true, true));
  EXPECT_EQ(startWith(kControllerGuitar), std::pair(false, false));
  EXPECT_EQ(startWith(kControllerDrum), std::pair(true, false));
  EXPECT_EQ(startWith(kControllerDrum), std::pair(false, false));
}

}  // namespace
