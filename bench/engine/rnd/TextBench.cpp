#include <benchmark/benchmark.h>

#include "bench/engine/rnd/RenderRig.h"
#include "bench/support/AllocationCounter.h"
#include "engine/obj/DirLoader.h"
#include "engine/obj/ObjectDir.h"
#include "engine/rnd/text/RndFont.h"
#include "engine/rnd/text/RndText.h"

namespace {

constexpr std::string_view kParagraph =
    "Hold the fret that matches the gem and <it>strum</it> as it crosses the line. Play every note "
    "of a <color 255 220 0>glowing phrase</color> to earn energy, then tilt the guitar to double "
    "your score and win back the crowd for the whole band.";

/// Wraps a paragraph with markup in the game's font, and rebuilds its quads.
void TextLayout(benchmark::State& state) {
  const RenderRig rig;
  const auto fonts = DirLoader::LoadObjects(FilePath("fonts/fonts.vesk"));
  if (!fonts) return state.SkipWithError("No fonts");
  RndText text;
  text.SetData(RndText::kTopLeft, kParagraph, fonts->Find<RndFont>("text.font"), 1, 16, 1, 0, {},
               true, RndText::kCapsUnchanged, 256);
  state.counters["lines"] = text.Lines().size();
  const AllocationCounter allocations(state);
  for (auto _ : state) text.UpdateText(true);
}
BENCHMARK(TextLayout)->Name("Render/TextLayout");

}  // namespace
