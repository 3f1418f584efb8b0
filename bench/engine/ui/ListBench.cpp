// A frame of a list that scrolls without end, short of the device: poll, refill and draw.

#include "bench/support/AllocationCounter.h"
#include "engine/obj/TaskMgr.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/list/UIList.h"
#include "tests/engine/rnd/text/BlockFont.h"
#include "tests/support/rnd/RndTest.h"

namespace {

constexpr float kFrameSeconds = 1.0f / 60;

constexpr char kLooks[] = R"(
  (UILabel (resource_file "label.vesk") (texts (text "look.txt")))
  (UIList (resource_file "list.vesk")
    (types
      (songs (vertical TRUE) (back_arrow "") (next_arrow "") (highlight "bar.mesh")
        (element (title (object text "row.lbl")) (artist (object text "row.lbl")))))))";

class Songs : public ListProvider {
 public:
  explicit Songs(int count) : mCount(count) {}

  int NumData() const override { return mCount; }
  String Text(int, int data, Symbol slot) const override {
    return MakeString("The %s of song %04d", slot, data);
  }
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }

 private:
  int mCount = 0;
};

class ListRig : public RndTest {
 public:
  ListRig() : RndTest({.objects = kLooks}) {
    UIManager::Create();
    mScenes.Write("label.vesk",
                  R"((RndDir "label"))" + kBlockFont + R"((Text "look.txt" (font "block.font")))");
    mScenes.Write("list.vesk", R"((RndDir "list") (Mesh "bar.mesh") (UILabel "row.lbl"))");
    mMenu = mScenes.Load<PanelDir>(R"((PanelDir "menu" (can_end_world FALSE))
      (UIList "songs.lst" (type songs) (display_num 11) (circular TRUE) (scroll_time 0.08)))");
  }
  ~ListRig() override {
    mMenu.reset();
    UIManager::Destroy();
  }

  PanelDir& Menu() { return *mMenu; }

 private:
  void TestBody() override {}

  std::unique_ptr<PanelDir> mMenu;
};

void ListFrame(benchmark::State& state, int rows) {
  Songs songs(rows);
  ListRig rig;
  UIList& list = *rig.Menu().Find<UIList>("songs.lst");
  list.SetProvider(&songs);
  int frame = 0;
  const AllocationCounter allocations(state);
  for (auto _ : state) {
    TheTaskMgr->SetUISeconds(++frame * kFrameSeconds, false);
    list.Scroll(1);
    rig.Menu().Poll();
    rig.Menu().DrawShowing();
  }
}

BENCHMARK_CAPTURE(ListFrame, , 20)->Name("Ui/ListFrame20");
BENCHMARK_CAPTURE(ListFrame, , 1000)->Name("Ui/ListFrame1000");

}  // namespace
