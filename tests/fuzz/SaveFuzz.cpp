#include <zlib.h>

#include "e2e/harness/AppTest.h"
#include "engine/os/stream/MemStream.h"
#include "engine/system/SystemConfig.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/songs/ContentMgr.h"
#include "game/band/tour/TourDuvi.h"
#include "game/menus/save/SaveImage.h"
#include "support/fuzz/Fuzz.h"

namespace {

constexpr int32_t kSaveVersion = 12;

std::vector<uint8_t> ImageOf(std::string_view records) {
  MemStream image(true);
  image << kSaveVersion;
  image.EnableWriteEncryption(static_cast<uint16_t>(
      crc32_z(0, reinterpret_cast<const uint8_t*>(records.data()), records.size())));
  image.Write(records.data(), static_cast<int>(records.size()));
  return image.TakeBytes();
}

using SaveFuzz = AppTest;

TEST_F(SaveFuzz, Records) {
  Launch({"--width", "160", "--height", "90"});
  RunSeconds(2);
  Profile& profile = *TheProfileMgr->GetProfileFromPad(0);
  profile.AddNewDuvi(std::make_unique<TourDuviLocal>("Band"));
  profile.AddNewChar(
      std::make_shared<TourCharLocal>(SystemConfig("characters", "prefab")->Array(1)));
  profile.RecordHighScore("slowneon", 5, 100'000);
  profile.UpdateSoloScore("slowneon", kTrackDrum, kDifficultyExpert, 50'000);
  profile.SetLessonComplete("lesson");
  profile.SetPendingBattleScore(1, 2000, 3, VtGuid());
  MemStream seed(true);
  TheProfileMgr->SaveGlobalOptions(seed);
  profile.Save(seed);
  TheContentMgr->Save(seed);

  Fuzz({FuzzSeed(seed.Bytes())}, [&](std::string_view records) {
    const bool loaded = ApplySaveImage(ImageOf(records)) == kMCSuccess;
    mWarnings.Take();
    return loaded;
  });
}

}  // namespace
