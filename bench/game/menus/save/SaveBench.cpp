#include <benchmark/benchmark.h>

#include <filesystem>

#include "engine/os/System.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/tour/TourDuvi.h"
#include "game/menus/save/MemcardMgr.h"
#include "platform/machine/Storage.h"

namespace {

void Fill(Profile& profile) {
  for (int i = 0; i < 20; ++i) profile.AddNewDuvi(std::make_unique<TourDuviLocal>("Band"));
  for (int i = 0; i < 500; ++i) {
    const Symbol song(MakeString("song%d", i));
    profile.RecordHighScore(song, 5, 100'000);
    for (const TrackType part : {kTrackDrum, kTrackGuitar, kTrackBass, kTrackVocals}) {
      profile.UpdateSoloScore(song, part, kDifficultyExpert, 50'000);
    }
  }
}

/// The real time includes the wait for the disk; the processor's time does not.
void WriteAndRead(benchmark::State& state) {
  const std::string folder = std::filesystem::temp_directory_path() / "duvi-bench-save";
  SystemInit(
      {.configFile = "",
       .configText = R"((profile_mgr (max_characters 20) (max_bands 20) (max_remote_bands 20))
                               (sound (slider -96 0) (ratio_slider 0.5 1)))",
       .userFolder = folder,
       .useDevices = false});
  ContentMgr::Init();
  SongMgr::Init();
  ProfileMgr::Init();
  MemcardMgr::Init();
  Fill(*TheProfileMgr->GetProfileFromPad(0));
  for (auto _ : state) {
    if (TheMemcardMgr->SaveGame(true) != kMCSuccess || TheMemcardMgr->LoadGame() != kMCSuccess) {
      state.SkipWithError("the save failed");
    }
  }
  MemcardMgr::Terminate();
  ProfileMgr::Terminate();
  SongMgr::Terminate();
  ContentMgr::Terminate();
  SystemTerminate();
  platform::Remove(folder);
}
BENCHMARK(WriteAndRead)->Name("Save/WriteAndRead")->Unit(benchmark::kMillisecond);

}  // namespace
