#include "bench/support/AllocationCounter.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/System.h"
#include "engine/system/data/DataFile.h"

namespace {

struct Foundation {
  Foundation() { SystemInit({.configFile = "", .useDevices = false}); }
  ~Foundation() { SystemTerminate(); }
};

class Meter : public Vtn::Object {
 public:
  DataNode Handle(DataArray* msg, bool warn) override {
    static const MessageTable<Meter> kMessages{
        {"level", &Meter::mLevel},
        {"reset", [](Meter& self) { self.mLevel = 0; }},
        {"add", [](Meter& self, int streak, float amount) { self.mLevel += streak * amount; }},
    };
    return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
  }

 private:
  float mLevel = 0;
};

/// A script's message to a C++ object: finding it by name, dispatch, and converting two arguments.
void NativeMessage(benchmark::State& state) {
  const Foundation foundation;
  Meter meter;
  meter.SetName("crowd_meter", ObjectDir::sMainDir);
  const DataArrayPtr command = DataReadString("crowd_meter add $streak 0.5");

  const AllocationCounter allocations(state);
  for (auto _ : state) benchmark::DoNotOptimize(command->Execute());
}
BENCHMARK(NativeMessage)->Name("Script/NativeMessage");

constexpr char kPanel[] = R"(
; Lets the band choose what to play next.
{new UIPanel song_select_%d
  (file "ui/song_select/song_select.vesk")
  (focus songs.lst)
  (preview_delay 0.75)
  (rows 12)
  (enter
    {songs.lst set_selected [last_song]}
    {title.lbl set_text {localize choose_song}})
  (component_select ($component $user)
    {if {== {$component name} songs.lst}
      {set [last_song] {$component selected_pos}}
      {ui goto_screen difficulty_screen}})}
)";

void Parse(benchmark::State& state) {
  const Foundation foundation;
  String text;
  for (int i = 0; i < 200; ++i) text += MakeString(kPanel, i);

  for (auto _ : state) benchmark::DoNotOptimize(DataReadString(text));
  state.SetBytesProcessed(state.iterations() * std::ssize(text));
}
BENCHMARK(Parse)->Name("Script/Parse");

}  // namespace
