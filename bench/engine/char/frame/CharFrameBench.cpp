#include <benchmark/benchmark.h>
#include <epoxy/gl.h>

#include "bench/support/AllocationCounter.h"
#include "bench/support/Offscreen.h"
#include "engine/char/composite/CompositeCharacter.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/rnd/Rnd.h"
#include "engine/system/Debug.h"
#include "engine/system/ScopedValue.h"
#include "engine/system/data/DataMacro.h"
#include "game/band/characters/CharCache.h"
#include "game/band/characters/PrefabChar.h"

namespace {

constexpr float kBeatsPerSecond = 2;
constexpr int kWarmUpFrames = App::kFramesPerSecond;

CompositeCharacter* LoadPlayer(int slot, ControllerType controller) {
  TheCharCache->Request(slot, controller, PrefabChar::Get(slot), true);
  while (TheCharCache->IsLoading()) TheLoadMgr->Poll();
  CompositeCharacter* member = TheCharCache->Loaded(slot);
  if (!member) Fatal("The character does not load");
  member->SetProperty("clip_mode", CompositeCharacter::kClipsSong);
  member->LoadClips(false);
  member->Enter();
  member->Handle(Message("perform", DataGetMacro("kCharPlaying")->Node(0)), true);
  return member;
}

/// Clips, IK, eyes, hair, skinning and the drawing calls of a band. The graphics driver receives
/// the vertices but draws no triangles, since a software driver would do that on this thread.
void FourCharacterFrame(benchmark::State& state) {
  const TempFolder userFolder;
  const App app(Offscreen(userFolder));
  const std::array band{LoadPlayer(0, kControllerGuitar), LoadPlayer(1, kControllerVocals),
                        LoadPlayer(2, kControllerDrum), LoadPlayer(3, kControllerGuitar)};

  const ScopedValue<PFNGLDRAWRANGEELEMENTSPROC> noRigid(glDrawRangeElements, [](auto...) {});
  const ScopedValue<PFNGLDRAWRANGEELEMENTSBASEVERTEXPROC> noSkinned(glDrawRangeElementsBaseVertex,
                                                                    [](auto...) {});
  int frame = 0;
  const auto runBand = [&] {
    const float seconds = static_cast<float>(++frame) / App::kFramesPerSecond;
    TheTaskMgr->SetSecondsAndBeat(seconds, seconds * kBeatsPerSecond, false);
    for (Character* member : band) member->Poll();
    for (Character* member : band) member->DrawShowing();
  };
  const auto nextPicture = [] {
    TheRnd->EndDrawing();
    TheTaskMgr->Poll();
    TheRnd->BeginDrawing();
    TheRnd->EndWorld();
  };

  TheRnd->BeginDrawing();
  for (; frame < kWarmUpFrames; nextPicture()) runBand();
  {
    const AllocationCounter allocations(state);
    for (auto _ : state) {
      runBand();
      state.PauseTiming();
      nextPicture();
      state.ResumeTiming();
    }
  }
  TheRnd->EndDrawing();
}
BENCHMARK(FourCharacterFrame)
    ->Name("Char/FourCharacterFrame")
    ->Iterations(20 * App::kFramesPerSecond)
    ->Unit(benchmark::kMillisecond);

}  // namespace
