#include "RenderRig.h"
#include "bench/support/AllocationCounter.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/particles/RndParticleSys.h"

namespace {

/// A frame in which the whole pool is moved, renewed and drawn.
void Particles4096(benchmark::State& state) {
  constexpr int kSystems = 32;
  constexpr int kLifeFrames = 32;
  constexpr int kEach = ParticleCommonPool::kCapacity / kSystems;
  const RenderRig rig;
  std::vector<std::unique_ptr<RndParticleSys>> systems;
  for (int i = 0; i < kSystems; ++i) {
    RndParticleSys& system = *systems.emplace_back(Vtn::Object::New<RndParticleSys>());
    system.SetPool(kEach, RndParticleSys::kBasic);
    system.SetFrameDrive(true);
    system.SetEmitRate(kEach / kLifeFrames, kEach / kLifeFrames);
    system.SetLife(kLifeFrames, kLifeFrames);
    system.Settings().yaw = {0, kTwoPi};
    system.Settings().force = {0, 0, -0.1f};
  }

  float frame = 0;
  const auto runFrame = [&] {
    ++frame;
    TheRnd->BeginDrawing();
    TheRnd->EndWorld();
    for (const auto& system : systems) {
      system->SetFrame(frame, 1);
      system->Draw();
    }
    TheRnd->EndDrawing();
    RenderRig::Finish();
  };
  while (frame <= kLifeFrames) runFrame();
  const AllocationCounter allocations(state);
  for (auto _ : state) runFrame();
}
BENCHMARK(Particles4096)
    ->Name("Render/Particles4096")
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

}  // namespace
