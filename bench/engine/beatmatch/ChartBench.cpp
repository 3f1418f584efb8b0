#include <benchmark/benchmark.h>

#include <filesystem>
#include <fstream>
#include <random>

#include "bench/support/AllocationCounter.h"
#include "engine/beatmatch/BeatMatch.h"
#include "engine/beatmatch/chart/PlayerTrackConfig.h"
#include "engine/beatmatch/conductor/BeatMaster.h"
#include "engine/beatmatch/conductor/MidiParserMgr.h"
#include "engine/beatmatch/matcher/BeatMatcher.h"
#include "engine/os/InitStack.h"
#include "engine/os/System.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataFile.h"
#include "support/chart/ChartBuilder.h"

namespace {

constexpr int kBeatsPerMinute = 120;

/// Four parts, from half notes at the easiest to sixteenths at the hardest.
std::string MakeChart(int minutes) {
  const int endTick = minutes * kBeatsPerMinute * kTicksPerBeat;
  ChartBuilder chart;
  for (const char* name : {"PART DRUMS", "PART BASS", "PART GUITAR"}) {
    ChartTrack& track = chart.AddTrack(name);
    for (int difficulty = 0; difficulty < 4; ++difficulty) {
      const int step = 2 * kTicksPerBeat >> difficulty;
      for (int tick = 0; tick < endTick; tick += step) {
        track.Gem(tick, {tick / step % 5}, 60, difficulty);
      }
    }
  }
  ChartTrack& vocals = chart.AddTrack("PART VOCALS");
  for (int tick = 0; tick < endTick; tick += kTicksPerBeat) {
    vocals.Note(tick, 105, kTicksPerBeat).Sing(tick, 60, 240, "la");
  }
  return chart.File();
}

/// The engine without sound, and a chart in a file.
struct Rig {
  explicit Rig(int minutes) {
    std::ofstream(path, std::ios::binary) << MakeChart(minutes);
    systems.Start(
        [] {
          SystemInit({.configFile = "", .configText = ChartBuilder::Config(), .useDevices = false});
        },
        SystemTerminate);
    systems.Start(BeatMatchInit, BeatMatchTerminate);
    record = DataReadString(
        MakeString("(midi_file \"%s\") (tracks ((drum) (bass) (guitar) (vocals)))", path));
    for (const char* part : {"drum", "bass", "guitar", "guitar"})
      players.AddConfig(0, part, 3, 0, true);
  }
  ~Rig() { std::filesystem::remove(path); }

  String path = std::filesystem::temp_directory_path() /
                MakeString("duvi-chart-%d.mid", std::random_device()() / 2);
  InitStack systems;
  DataArrayPtr record;
  PlayerTrackConfigList players;
};

void Load(benchmark::State& state, int minutes) {
  Rig rig(minutes);
  for (auto _ : state) {
    SongData song;
    MidiParserMgr parsers(&song);
    song.Load(rig.record, 4, &rig.players, std::array<MidiReceiver*, 1>{&parsers}, true);
  }
}
BENCHMARK_CAPTURE(Load, , 5)->Name("Chart/Load1x")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Load, , 50)->Name("Chart/Load10x")->Unit(benchmark::kMillisecond);

/// The conductor and four players on autoplay, in a song of this many minutes.
void MatchFrame(benchmark::State& state) {
  const int minutes = state.range(0);
  Rig rig(minutes);
  SongData song;
  BeatMaster master(&song, 4);
  BeatMatchSink sink;
  std::deque<BeatMatcher> matchers;
  for (const char* controller : {"drums", "guitar", "guitar", "guitar"}) {
    const int player = matchers.size();
    matchers
        .emplace_back(player, player, controller, &song, rig.record, SystemConfig("beatmatcher"),
                      &master)
        .RegisterSink(sink);
  }
  song.Load(rig.record, 4, &rig.players, {}, true);
  for (int player = 0; player < 4; ++player) {
    matchers[player].SetTrack(rig.players.GetConfig(player).track);
    matchers[player].SetAutoplay(true);
  }

  int frame = 0;
  const AllocationCounter allocations(state);
  for (auto _ : state) {
    const float ms = frame++ % (minutes * 3600) * 1000.0f / 60;
    master.Poll(ms);
    for (BeatMatcher& matcher : matchers) ms == 0 ? matcher.Jump(0) : matcher.Poll(ms);
  }
}
BENCHMARK(MatchFrame)->Name("Chart/MatchFrame")->Arg(5)->Arg(50);

}  // namespace
