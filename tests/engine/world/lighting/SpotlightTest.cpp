#include "engine/math/Scalar.h"
#include "engine/rnd/effects/RndFlare.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndLight.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/world/lighting/BeamShape.h"
#include "engine/world/lighting/Spotlight.h"
#include "engine/world/lighting/SpotlightDrawer.h"
#include "support/scene/RecordAt.h"
#include "support/world/WorldTest.h"

namespace {

using testing::SizeIs;

constexpr char kSet[] = R"(
  (Mat "glow.mat" (prelit TRUE) (blend add) (z_mode transparent) (cull FALSE))
  (Trans "floor" (local (rot 90 0 0))) (Trans "mark" (local (pos 0 100 0)))
  (Character "singer" (proxy_file "figure.vesk") (showing FALSE) (local (pos 0 8 0))))";

class SpotlightTest : public WorldTest {
 protected:
  Spotlight& LoadSpot(std::string_view fields, std::string_view objects = "") {
    LoadVenue(MakeString(R"(%s %s (Spotlight "spot" %s))", kSet, objects, fields));
    return Get<Spotlight>("spot");
  }
  void Shoot() {
    DrawWorld([&] { mVenue->Draw(); });
  }
};

TEST_F(SpotlightTest, FollowsItsTargetAndCarriesItsSlaves) {
  Spotlight& spot =
      LoadSpot(R"((target "singer") (target_subpart spot_head.trans) (slaves "lamp"))",
               R"((Light "lamp" (parent "mark")))");
  RndLight& lamp = Get<RndLight>("lamp");
  PollAt(0);
  EXPECT_THAT(spot.WorldXfm().m.y, IsAt(0, 0.707f, 0.707f));
  EXPECT_THAT(lamp.WorldXfm().m.y, IsAt(0, 0.707f, 0.707f));
  EXPECT_THAT(lamp.WorldXfm().v, IsAt(0, 0, 0));

  Run("{spot set damping_constant 0.5} {spot set target mark}");
  PollAt(1);
  EXPECT_THAT(spot.WorldXfm().m.y, IsAt(0, std::cos(kPi / 8), std::sin(kPi / 8)));

  Run("{spot set intensity 0} {spot set target singer}");
  PollAt(2);
  EXPECT_THAT(spot.WorldXfm().m.y, IsAt(0, std::cos(kPi / 8), std::sin(kPi / 8)));

  delete &spot;
  EXPECT_EQ(lamp.ShadowCasters(), nullptr);
}

TEST_F(SpotlightTest, TheFloorSpotLiesWhereTheBeamFalls) {
  Spotlight& spot = LoadSpot(R"((local (pos 0 0 20) (rot -30 0 0)) (spot_material "glow.mat")
                                (spot_target "floor") (spot_scale 10) (spot_height 0))");
  EXPECT_THAT(spot.FloorSpotXfm().v, IsAt(0, 34.641f, 0));
  EXPECT_THAT(spot.FloorSpotXfm().m.x, IsAt(10, 0, 0));
  EXPECT_THAT(spot.FloorSpotXfm().m.y, IsAt(0, 20, 0));

  Get<RndTransformable>("floor").SetLocalPos({0, 0, 10});
  spot.Poll();
  EXPECT_THAT(spot.FloorSpotXfm().v, IsAt(0, 17.32f, 10));
  Run("{spot set spot_target mark}");
  EXPECT_FALSE(spot.DoFloorSpot());
}

TEST_F(SpotlightTest, SharesTheColourOfItsOwnerWhileThatLives) {
  Spotlight& spot =
      LoadSpot(R"((color_owner "boss") (color 0 0 1))", R"((Spotlight "boss" (color 1 0.5 0)))");
  EXPECT_EQ(spot.Property("color").Int(), 0x7FFF);
  Run("{spot set intensity 3}");
  EXPECT_EQ(Get<Spotlight>("boss").Intensity(), 3);
  Run("{delete boss}");
  EXPECT_EQ(spot.Light(), (Vtn::Color{0, 0, 1, 1}));
}

TEST_F(SpotlightTest, ACopyCarriesItsOwnBeamAndFlare) {
  Spotlight& spot = LoadSpot("(is_cone TRUE) (flare_billboard FALSE)");
  Spotlight& copy = *mVenue->New<Spotlight>("copy");
  copy.Copy(&spot, Vtn::Object::kCopyDeep);
  Run("{spot set length 0}");
  EXPECT_EQ(spot.BeamMesh(), nullptr);
  ASSERT_THAT(copy.BeamMesh()->Verts(), SizeIs(48));
  EXPECT_EQ(copy.BeamMesh()->TransParent(), &copy);
  EXPECT_EQ(copy.Flare().TransParent(), &copy);
  EXPECT_TRUE(copy.Flare().PointTest());
}

TEST_F(SpotlightTest, OnlyTheLightCanCollides) {
  Spotlight& spot = LoadSpot(R"((local (pos 50 0 0)) (light_can "can") (light_can_offset 4))",
                             R"((Mesh "can" (showing FALSE) (mutable all) (shape box 2 2 2)))");
  float distance = 0;
  Plane plane;
  EXPECT_EQ(spot.Collide({{50, 4, 10}, {50, 4, 0}}, distance, plane), &spot);
  EXPECT_NEAR(distance, 0.9f, 1e-4);
  EXPECT_EQ(spot.Collide({{50, 40, 10}, {50, 40, -10}}, distance, plane), nullptr);
  EXPECT_FALSE(Get<RndMesh>("can").Showing());
}

TEST_F(SpotlightTest, TheBeamShowsInItsColourTimesTheDrawersLevels) {
  LoadSpot(R"((local (pos 0 0 8) (rot -90 0 0)) (length 16) (top_radius 4) (bottom_radius 4)
              (material "glow.mat") (color 1 0.5 0) (bottom_border 0))",
           R"((SpotlightDrawer "haze"))");
  Shoot();
  // Half way down, a strip of one row has half of the 0.4 that it starts with.
  EXPECT_THAT(At(0, 0), IsColor(51, 26, 0));
  EXPECT_THAT(At(6, 0), IsBlack());

  Run("{haze set smoke_intensity 0.5}");
  Shoot();
  EXPECT_THAT(At(0, 0), IsColor(26, 13, 0));

  Run("{delete haze}");
  Get<Spotlight>("spot").StopAiming();
  Shoot();
  EXPECT_THAT(At(0, 0), IsBlack());
}

TEST_F(SpotlightTest, TheLensAndTheFlareShowAtTheLamp) {
  LoadSpot(
      R"((local (rot 0 0 180)) (length 0) (color 0 0.5 0) (lens_material "glow.mat") (lens_size 2)
              (flare_material "flare.mat") (flare_size 0.25 0.25) (flare_steps 100))",
      R"((Mat "flare.mat" (blend add) (z_mode disable) (use_environ FALSE)))");
  Shoot();
  EXPECT_THAT(At(3, 0), IsColor(255, 255, 255));
  Run("{spot set flare_enabled FALSE}");
  Shoot();
  EXPECT_THAT(At(3, 0), IsBlack());
  EXPECT_THAT(At(0, 0), IsColor(0, 128, 0));
}

TEST_F(SpotlightTest, AnAdditionalSpotlightShinesInItsOwnColour) {
  LoadSpot(R"((length 0) (additional_objects "other"))",
           R"((Spotlight "other" (local (rot 0 0 180)) (length 0) (color 0 0.5 0)
                (lens_material "glow.mat") (lens_size 2)))");
  Shoot();
  EXPECT_THAT(At(0, 0), IsColor(0, 128, 0));
}

TEST_F(SpotlightTest, ReadsEveryRevision) {
  mScenes.Write("dancer.vesk", R"((Character "dancer") (Trans "bone_pelvis.mesh"))");
  for (int rev = 9; rev <= 33; ++rev) {
    SCOPED_TRACE(rev);
    Spotlight& spot =
        LoadSpot(RecordAt(rev, {{"(base Object) (base Draw) (base Trans) (vec2 30 1)"},
                                {"(int 1)", 0, 22},
                                {"(bool TRUE) (vec3 80 9 2) (vec3) (ref)"},
                                {"(string)", 18, 18},
                                {"(float)"},
                                {"(vec4)", 0, 9},
                                {"(vec2)"},
                                {"(float 1) (ref)", 21},
                                {"(float 2)", 24},
                                {"(int 3)", 27},
                                {"(int 0)", 25},
                                {"(int 4) (int 5)", 32},
                                {R"((string "cans"))", 0, 21},
                                {R"((string "can"))", 22},
                                {R"((string "dancer"))"},
                                {"(ref)", 29},
                                {"(float)"},
                                {"(bool TRUE)", 31},
                                {"(color 1 1 1 0)"},
                                {"(float 2)", 10},
                                {"(ref)"},
                                {R"((string "glow.png"))", 18, 18},
                                {"(float 1) (symbol)"},
                                {"(ref)", 11},
                                {"(string)", 18, 18},
                                {"(vec4) (int 7) (float)", 11},
                                {"(bool FALSE)", 14},
                                {"(bool TRUE)", 15},
                                {"(vec2 6 0) (ref)", 12},
                                {"(string)", 18, 18},
                                {"(int 0)", 13},
                                {"(int 0)", 28},
                                {"(bool TRUE)", 16},
                                {"(bool FALSE)", 17},
                                {"(bool TRUE)", 26},
                                {"(ref)", 30},
                                {"(float 0.5)", 33}}),
                 R"(
        (Character "dancer" (proxy_file "dancer.vesk")) (Mesh "can") (Group "cans" (objects "mark" "can")))");
    EXPECT_EQ(spot.Property("top_radius").Float(), 2);
    EXPECT_EQ(spot.Property("expand").Float(), rev >= 24 ? 2 : 1);
    EXPECT_EQ(spot.Property("shape").Int(), rev >= 27 ? 3 : 0);
    EXPECT_EQ(spot.Property("light_can").GetObj(), mVenue->FindObject("can"));
    EXPECT_EQ(spot.Property("spot_material").GetObj() != nullptr, rev == 18);
    EXPECT_EQ(spot.Property("lens_size").Float(), rev >= 12 ? 6 : 0);
    EXPECT_EQ(spot.Light().a, rev >= 10 ? 2 : 1);
    EXPECT_EQ(spot.Flare().Steps(), rev >= 11 ? 7 : 1);
    EXPECT_EQ(spot.FlareEnabled(), rev < 14);
    EXPECT_EQ(spot.Subpart(), rev >= 16 && rev < 20 ? "bone_pelvis.mesh" : "");
    EXPECT_EQ(spot.AnimatePositionFromPreset(), rev < 17 || rev >= 26);
    EXPECT_EQ(spot.BeamMesh()->Verts()[0].color.a, rev >= 33 ? 0.5f : 0.15f);
    EXPECT_FALSE(spot.SortsLightCan());
  }
  EXPECT_FALSE(LoadSpot(R"((target "lost"))").Aims());
}

TEST(BeamShapeTest, BeamsFadeOverTheirBottomBorder) {
  Spotlight::BeamDef beam(nullptr);
  const BeamShape strip = BuildShaft(beam, -1);
  ASSERT_THAT(strip.verts, SizeIs(16));
  const Vector3 rows[] = {
      {4, 0, 0.4f}, {17, 50, 0.4f}, {21.33f, 66.67f, 0.0667f}, {25.67f, 100, 0}};
  for (int i = 0; i < 4; ++i) {
    const auto [halfWidth, distance, alpha] = rows[i];
    EXPECT_THAT(strip.verts[4 * i + 3].pos, IsAt(halfWidth, 0, -distance, 0.01f));
    EXPECT_NEAR(strip.verts[4 * i + 1].color.a, alpha, 1e-3);
  }

  beam.topRadius = 0;
  EXPECT_EQ(BuildShaft(beam, -1).verts[1].tex.x, 0.5f);

  beam.isCone = true;
  const BeamShape cone = BuildShaft(beam, -1);
  EXPECT_THAT(cone.faces, SizeIs(60));
  EXPECT_THAT(cone.verts[31].pos, IsAt(15, 50, 0));
  EXPECT_EQ(cone.verts[31].color.a, 0.15f);
  EXPECT_EQ(cone.verts[47].color.a, 0);
}

TEST(BeamShapeTest, NGShapesHaveTheirDivisions) {
  using Beam = Spotlight::BeamDef;
  struct Case {
    Beam::Shape shape;
    int segments;
    size_t verts;
    size_t faces;
  };
  for (const auto& [shape, segments, verts, faces] :
       std::initializer_list<Case>{{Beam::kCone, 3, 32, 60},
                                   {Beam::Shape{7}, 6, 20, 36},
                                   {Beam::kPyramid, 9, 14, 24},
                                   {Beam::kSheet, 0, 66, 100},
                                   {Beam::kFacingQuad, 2, 9, 8},
                                   {Beam::kTurningQuad, 5, 9, 8}}) {
    Beam beam(nullptr);
    beam.shape = shape;
    beam.segments = segments;
    const BeamShape built = BuildNGShaft(beam);
    EXPECT_THAT(built.verts, SizeIs(verts)) << shape;
    EXPECT_THAT(built.faces, SizeIs(faces)) << shape;
    EXPECT_TRUE(FacesFit(built.faces, verts)) << shape;
  }
}

}  // namespace
