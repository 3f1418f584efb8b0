#include "game/hud/camera/DuviCamShot.h"
#include "game/menus/training/PracticeBackgroundPanel.h"
#include "support/world/WorldTest.h"

namespace {

using testing::ElementsAre;

class PracticeBackgroundPanelTest : public WorldTest {
 protected:
  PracticeBackgroundPanelTest()
      : WorldTest({.objects = "(DuviCamShot (types (noted (start_shot {note {$this name}}))))"}) {
    Vtn::Object::Register<DuviCamShot, PracticeBackgroundPanel>();
    mScenes.Write("room.vesk", R"((WorldDir "room" (cam "cam")) (Cam "cam")
      {foreach $name (near far) (DuviCamShot $name (type noted) (keyframes (1000)))})");
    Script(R"({new PracticeBackgroundPanel backdrop (file "room.vesk")}
              {new UIScreen practice (panels backdrop)}
              {ui goto_screen practice})");
    Settle();
    Notes();
  }
  ~PracticeBackgroundPanelTest() override { Script("{delete practice} {delete backdrop}"); }
};

TEST_F(PracticeBackgroundPanelTest, CutsOnlyToAShotThatIsNotShowing) {
  for (const char* name : {"near", "near", "cam", "lost", "far"}) {
    Script(MakeString("{backdrop select_cam %s}", name));
    Frames(4);
  }
  EXPECT_THAT(Notes(), ElementsAre("near", "far"));
}

}  // namespace
