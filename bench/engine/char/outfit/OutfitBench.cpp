#include <benchmark/benchmark.h>

#include "app/App.h"
#include "engine/char/composite/CompositeCharacter.h"
#include "engine/char/outfit/OutfitLoader.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/system/Debug.h"
#include "engine/system/data/DataContext.h"
#include "game/band/characters/CharCache.h"
#include "game/band/characters/PrefabChar.h"
#include "platform/machine/Clock.h"
#include "support/TempFolder.h"

namespace {

/// The game, with no frames running.
struct Rig {
  Rig() { DataVariable("char.edit_mode") = true; }

  static CompositeCharacter& LoadGuitarist(CharData* description) {
    TheCharCache->Request(0, kControllerGuitar, description, true);
    while (TheCharCache->IsLoading()) TheLoadMgr->Poll();
    if (!TheCharCache->Loaded(0)) Fatal("The character does not load");
    return *TheCharCache->Loaded(0);
  }

  TempFolder userFolder;
  App app{{.arguments = {"--offscreen", "--fast"},
           .userFolder = userFolder.Path(),
           .useDevices = false}};
};

/// A step through the closet's tops: reading the file, merging, colouring and reshaping the body.
void ChangeOutfit(benchmark::State& state) {
  platform::Clock::SetStepped(true);
  const Rig rig;
  const auto wearer = PrefabChar::Create(PrefabChar::Get(0)->GetCharData()->Clone());
  CompositeCharacter& character = Rig::LoadGuitarist(wearer.get());
  OutfitLoader& loader = *character.GetOutfitLoader();
  const OutfitLoader::Category& tops = *loader.FindCategory("torso");
  DataNode& worn = wearer->GetCharData()->FindArray("outfit", "torso")->Node(1);

  for (auto _ : state) {
    worn = tops.OutfitName((tops.Shown() + 1) % tops.NumOutfits());
    wearer->ConfigureChar(&character);
    loader.StartLoad(false);
  }
}
BENCHMARK(ChangeOutfit)->Name("Char/ChangeOutfit")->Unit(benchmark::kMillisecond);

/// A body with its clips and all its outfits.
void LoadCharacter(benchmark::State& state) {
  platform::Clock::SetStepped(true);
  const Rig rig;
  for (auto _ : state) Rig::LoadGuitarist(PrefabChar::Get(0));
}
BENCHMARK(LoadCharacter)->Name("Char/LoadCharacter")->Unit(benchmark::kMillisecond);

}  // namespace
