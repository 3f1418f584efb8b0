#include <benchmark/benchmark.h>

#include <chrono>

#include "bench/support/Offscreen.h"
#include "engine/obj/Message.h"
#include "engine/obj/TaskMgr.h"
#include "engine/rnd/Rnd.h"
#include "engine/system/Debug.h"
#include "engine/world/venue/WorldDir.h"
#include "mkdisc/shapes/ShapeReader.h"
#include "support/scene/SceneFixture.h"

namespace {

constexpr int kPictures = 300;
constexpr float kPicturesPerSecond = 30;

/// 64 spotlights with all their parts, which a preset turns and recolours without a pause, and a
/// crowd of 1,000 in four types. All of it is in view.
constexpr char kVenue[] = R"(
  (WorldDir "venue" (cam "cam") (environ "house"))
  (Cam "cam") (Environ "house" (ambient_color 0.5 0.5 0.5))
  (Mat "glow.mat" (prelit TRUE) (blend add) (z_mode transparent) (cull FALSE))
  (Trans "floor" (local (rot 90 0 0)))
  (Mesh "can" (shape cylinder 4 10 (segments 8)))
  {foreach_int $i 0 64
    (Spotlight {sprintf "spot%d" $i} (local (pos {- {* $i 10} 320} 900 200)) (is_cone {mod $i 2})
      (length 200) (material "glow.mat") (light_can "can") (lens_material "glow.mat") (lens_size 6)
      (flare_material "glow.mat") (flare_size 0.01 0.01) (spot_material "glow.mat") (spot_target "floor"))}
  (LightPreset "sweep" (looping TRUE)
    (spotlights {foreach_int $i 0 64 {sprintf "spot%d" $i}})
    (keyframes {foreach ($pitch $color) ((-60 (1 0 0)) (-120 (0 0 1)))
      (0 60 (spotlights {foreach_int $i 0 64 (1 (orientation $pitch 0 0) (color $color))}))}))
  {foreach_int $i 0 4
    (Character {sprintf "fan%d" $i} (proxy_file {sprintf "/char/crowd/fan%d.vesk" $i}))}
  (Mesh "ground")
  (WorldCrowd "crowd" (placement_mesh "ground") (environ "house")
    (characters {foreach_int $i 0 4 ({sprintf "fan%d" $i})})
    (members {foreach_int $type 0 4
      ((places {foreach_int $y 0 25 {foreach_int $x 0 10
        ((pos {- {* {+ {* $x 4} $type} 20} 400} {+ 400 {* $y 20}} 37))}}))}))
  (CamShot "wide" (crowd "crowd") (far_plane 2000) (near_plane 10) (keyframes (0 0 (placement (pos 0 -300 150))))))";

/// Polling and drawing one whole picture of the venue, which a game spreads over two frames. The
/// window is tiny, so that a software renderer has next to no pixels to fill.
void Frame(benchmark::State& state) {
  const TempFolder userFolder;
  const App app(TinyOffscreen(userFolder));
  SceneFixture scenes;
  scenes.Writer().AddHook("Mesh.shape", mkdisc::SetMeshShape);
  const std::unique_ptr<WorldDir> venue = scenes.Load<WorldDir>(kVenue);
  if (!venue) Fatal("The venue does not load");
  venue->Enter();
  venue->Handle(Message("force_preset", venue->FindObject("sweep")), true);
  venue->Handle(Message("force_shot", venue->FindObject("wide")), true);

  using Stopwatch = std::chrono::steady_clock;
  std::chrono::duration<double, std::micro> polling{};
  float seconds = 0;
  for (auto _ : state) {
    seconds += 1 / kPicturesPerSecond;
    TheTaskMgr->SetSecondsAndBeat(seconds, 2 * seconds, false);
    TheRnd->ResetProcCounter();
    TheRnd->BeginDrawing();
    const auto start = Stopwatch::now();
    venue->Poll();
    polling += Stopwatch::now() - start;
    venue->Draw();
    state.SetIterationTime(std::chrono::duration<double>(Stopwatch::now() - start).count());
    TheRnd->EndDrawing();
  }
  state.counters["poll_us"] = polling.count() / kPictures;
}
BENCHMARK(Frame)
    ->Name("World/Frame")
    ->UseManualTime()
    ->Iterations(kPictures)
    ->Unit(benchmark::kMicrosecond);

}  // namespace
