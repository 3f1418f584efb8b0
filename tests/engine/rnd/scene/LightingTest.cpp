#include "SceneTest.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndLight.h"

using testing::ElementsAre;

namespace {

using CamTest = SceneTest;
using LightTest = SceneTest;
using EnvironTest = SceneTest;

TEST_F(CamTest, ProjectsIntoItsPartOfTheScreen) {
  LoadScene(R"((Cam "cam" (local (pos 0 -10 0)) (y_fov 1.5707963) (screen_rect 0.5 0 0.5 0.5)))");
  RndCam& cam = Get<RndCam>("cam");
  Vector2 screen;
  EXPECT_FLOAT_EQ(cam.WorldToScreen({0, 0, 5}, screen), 10);
  EXPECT_NEAR(screen.x, 0.75f, 1e-5);
  EXPECT_NEAR(screen.y, 0.125f, 1e-5);
  Run("{cam set_frustum (y_fov 0)}");
  cam.WorldToScreen({1, 0, 0}, screen);
  EXPECT_EQ(screen, (Vector2{1, 0.25f}));
}

TEST_F(CamTest, KeepsTheFarPlaneWithinAThousandTimesTheNear) {
  LoadScene(R"((Cam "cam"))");
  EXPECT_EQ(Run("{cam set far_plane 5000} {cam far_plane}"), DataNode(1000));
  EXPECT_EQ(Run("{cam set near_plane 0.5} {cam get near_plane}"), DataNode(1));
}

TEST_F(CamTest, AnOldRecordHoldsTheHorizontalAngle) {
  LoadScene(R"((Cam "cam" (revision 11) (y_fov 0.7853982)))");
  EXPECT_NEAR(Get<RndCam>("cam").YFov(), 0.6024157f, 1e-6);
  Get<RndCam>("cam").Select();
  delete &Get<RndCam>("cam");
  EXPECT_EQ(RndCam::Current(), nullptr);
}

TEST_F(LightTest, ColorAndIntensityAreSetApart) {
  LoadScene(R"((Light "lamp" (color 2 1 0.5)))");
  EXPECT_EQ(Run("{lamp get color}"), DataNode(0x3F7FFF));
  Run("{lamp set color 255}");
  EXPECT_EQ(Get<RndLight>("lamp").Color(), (Vtn::Color{2, 0, 0}));
  Run("{lamp set intensity 3}");
  EXPECT_EQ(Get<RndLight>("lamp").Color(), (Vtn::Color{3, 0, 0}));
}

TEST_F(LightTest, ShowsItsOwnersColorOrElseItsOwn) {
  LoadScene(R"((Light "owner") (Light "a" (color 0 1 0) (color_owner "owner")) (Light "b"))");
  EXPECT_EQ(Run("{b copy a 1} {a set color 255} {b get color}"), DataNode(0x0000FF));
  EXPECT_EQ(Run("{a set color_owner root} {a get color}"), DataNode(0x00FF00));
  delete &Get<RndLight>("owner");
  EXPECT_EQ(Run("{b get color}"), DataNode(0x00FF00));
}

TEST_F(LightTest, ReadsOldRecords) {
  const String cone =
      "(base Object) (base Trans) (color) (float 7) (int) (bool) (bool) (vec4) (ref)";
  const std::pair<int, String> kCases[] = {
      {0, "(base Trans) (color) (vec4) (vec4) (vec2) (float 7) (vec3)"},
      {2, "(base Trans) (color) (vec2) (float 7) (vec3) (int)"},
      {5, "(base Object) (base Trans) (color) (float 7) (int)"},
      {8, cone + "(ref \"gone\")"},
      {9, cone + "(list ref casters \"gone\")"},
  };
  for (const auto& [rev, fields] : kCases) {
    LoadScene(MakeString(R"((Light "old" (with_layout (revision %d) %s)))", rev, fields));
    EXPECT_EQ(Get<RndLight>("old").Range(), 7) << rev;
  }
}

TEST_F(EnvironTest, CountsItsLightsPastEmptyEntries) {
  LoadScene(R"((Light "bulb" (type point)) (Light "gobo" (type projected)) (Light "spare")
               (Environ "env" (lights "" "gobo" "bulb")))");
  EXPECT_EQ(Run("{env num_proj_lights}"), DataNode(1));
  EXPECT_EQ(Run("{env dir_lights}"), DataNode(0));
  EXPECT_THAT(Names(Run("{set $vesk_prop_path (lights 1)} {env allowable_lights}")),
              ElementsAre("spare", "gobo"));
  EXPECT_THAT(Names(Run("{set $vesk_prop_path (lights 3)} {env allowable_lights}")),
              ElementsAre("spare"));
  EXPECT_EQ(Run("{env remove_light bulb} {env dir_lights}"), DataNode(1));
}

TEST_F(EnvironTest, SharesAmbientAndFogThroughItsOwner) {
  LoadScene(R"((Environ "owner") (Environ "env" (fog_start 1) (ambient_fog_owner "owner"))
               (Environ "shallow") (Environ "deep"))");
  Run("{env set fog_start 5} {shallow copy env 1} {deep copy env 0} {owner set fog_start 6}");
  EXPECT_EQ(Get<RndEnviron>("shallow").FogStart(), 6);
  EXPECT_EQ(Get<RndEnviron>("deep").FogStart(), 5);
  EXPECT_EQ(Run("{env set ambient_fog_owner root} {env get fog_start}"), DataNode(1));
  delete &Get<RndEnviron>("owner");
  EXPECT_EQ(Get<RndEnviron>("shallow").FogStart(), 0);
}

TEST_F(EnvironTest, RebuildsItsColorTransformAfterAChange) {
  LoadScene(R"((Environ "env") (Environ "copy"))");
  Run("{env set brightness 100} {copy copy env}");
  EXPECT_THAT(Get<RndEnviron>("copy").ColorXfm().colorXfm.v, Near(Vector3{0.5f, 0.5f, 0.5f}));
}

}  // namespace
