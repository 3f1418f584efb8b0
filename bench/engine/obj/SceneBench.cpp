#include <benchmark/benchmark.h>

#include "engine/obj/DirLoader.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/System.h"
#include "engine/os/stream/BufStream.h"
#include "mkdisc/scene/SceneWriter.h"

namespace {

/// Like most scene objects, it has a few numbers and names another.
class Link : public virtual Vtn::Object {
 public:
  OBJ_CLASS_NAME("Link")

  void Load(BinStream& in) override {
    Vtn::Object::Load(in);
    in >> mWeights >> mNext;
  }

 private:
  std::vector<float> mWeights;
  ObjPtr<Link> mNext{this};
};

std::vector<uint8_t> MakeScene(int objects) {
  const String source = MakeString(R"(
    (ObjectDir ring (with_layout (revision 1) (int 1) (symbol) (data) (string) (list path)
                                 (list transform) (int) (ref)))
    {foreach_int $i 0 %d
      (Link {sprintf "link_%%d.link" $i}
        (with_layout (revision 1) (symbol) (data) (string) (list float 1 2 3 4) (ref next))
        (next {sprintf "link_%%d.link" {mod {+ $i 1} %d}}))})",
                                   objects, objects);
  std::vector<String> inputs;
  return mkdisc::SceneBytes(mkdisc::SceneWriter().Compile(source, "ring.scene", ".", inputs));
}

/// Loads a scene from memory and deletes it.
void LoadScene(benchmark::State& state, int objects) {
  SystemInit({.configFile = "", .useDevices = false});
  Vtn::Object::Register<Link>();
  const std::vector<uint8_t> bytes = MakeScene(objects);
  for (auto _ : state) {
    BufStream stream(bytes);
    if (!DirLoader::LoadObjects(FilePath("ring.vesk"), &stream)) state.SkipWithError("No scene");
  }
  state.SetItemsProcessed(state.iterations() * objects);
  SystemTerminate();
}

BENCHMARK_CAPTURE(LoadScene, , 1'000)->Name("Scene/Load1k")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(LoadScene, , 10'000)->Name("Scene/Load10k")->Unit(benchmark::kMillisecond);

}  // namespace
