#include <benchmark/benchmark.h>

#include <array>

#include "engine/math/Rand.h"
#include "engine/world/venue/CrowdPlacement.h"

namespace {

/// Places so many members of four types on a floor with room for them all.
void CrowdRebuild(benchmark::State& state) {
  constexpr float kSide = 2000;
  constexpr float kSpacing = 20;
  constexpr std::array kDensities{3.0f, 2.0f, 2.0f, 1.0f};
  const MeshVert verts[] = {{{0, 0, 0}}, {{kSide, 0, 0}}, {{0, kSide, 0}}, {{kSide, kSide, 0}}};
  const MeshFace faces[] = {{0, 1, 2}, {1, 3, 2}};
  const int count = static_cast<int>(state.range());
  for (auto _ : state) {
    SeedRand(1);
    const std::vector<Vector3> points = ScatterPoints(verts, faces, {}, count, kSpacing);
    std::vector<int> types = ShareOutTypes(kDensities, static_cast<int>(points.size()));
    SpreadTypes(points, types, kDensities.size());
    benchmark::DoNotOptimize(types);
  }
}
BENCHMARK(CrowdRebuild)
    ->Name("World/CrowdRebuild")
    ->Arg(100)
    ->Arg(1000)
    ->Unit(benchmark::kMillisecond);

}  // namespace
