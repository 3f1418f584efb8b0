#include "Quad.h"
#include "engine/rnd/scene/RndLight.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/wii/WiiRnd.h"
#include "support/rnd/PictureTest.h"

namespace {

class Material : public PictureTest {
 protected:
  /// The middle of a quad with that material. `objects` may hold the environment "test.env".
  Picture::Color Shade(std::string_view matFields, std::string_view objects = "", Quad quad = {}) {
    LoadScene(MakeString(R"(%s (Mat "quad.mat" %s))", objects, matFields) + quad);
    Draw([this] {
      if (auto* env = Scene().Find<Vtn::Object>("test.env", false))
        env->Handle(Message("select"), true);
      Scene().DrawShowing();
    });
    return At(0, 0);
  }

  /// Left to right: red with alpha 0, 100, 101 and 255.
  void WriteAlphaSteps() {
    WriteImage("steps.png", {64, 8}, [](int x, int) {
      return Picture::Color{255, 0, 0, std::array<uint8_t, 4>{0, 100, 101, 255}[x / 16]};
    });
  }
};

TEST_F(Material, BlendsWithWhatLiesBehind) {
  // (0.5 0.25 0) at half alpha, over (0.25 0.5 1).
  const std::pair<const char*, std::array<int, 3>> kCases[] = {
      {"dest", {64, 128, 255}},
      {"src", {128, 64, 0}},
      {"add", {192, 192, 255}},
      {"src_alpha", {96, 96, 128}},
      {"src_alpha_add", {128, 160, 255}},
      {"subtract", {0, 64, 255}},
      {"multiply", {32, 32, 0}},
      {"premultiplied", {96, 96, 128}},
      {"99", {96, 96, 128}},
  };
  TheRnd->SetClearColor({0.25f, 0.5f, 1});
  for (const auto& [blend, rgb] : kCases) {
    EXPECT_THAT(Shade(MakeString("(use_environ FALSE) (color 0.5 0.25 0 0.5) (blend %s)", blend)),
                IsColor(rgb[0], rgb[1], rgb[2]))
        << blend;
  }
}

TEST_F(Material, TestsAndWritesDepthByItsMode) {
  struct Case {
    const char* nearMode;
    const char* farMode;
    bool farShows;
  };
  for (const auto& [nearMode, farMode, farShows] : {Case{"normal", "normal", false},
                                                    {"transparent", "normal", true},
                                                    {"disable", "decal", true},
                                                    {"force", "transparent", false},
                                                    {"decal", "force", true},
                                                    {"normal", "disable", true}}) {
    LoadScene(
        MakeString(R"((Mat "near.mat" (color 1 0 0) (z_mode %s))
                            (Mat "far.mat" (color 0 1 0) (z_mode %s)))",
                   nearMode, farMode) +
        Quad{"near.mesh", "near.mat"} +
        Quad{
            .name = "far.mesh", .mat = "far.mat", .centre = {0, 5, 0}, .fields = "(draw_order 1)"});
    Draw();
    EXPECT_EQ(At(0, 0).green > 128, farShows) << nearMode << " then " << farMode;
  }
}

TEST_F(Material, CullsTheBackOfAFaceUnlessToldNotTo) {
  const Quad turned{.fields = "(local (rot 0 0 180))"};
  EXPECT_THAT(Shade("(use_environ FALSE)", "", turned), IsBlack());
  EXPECT_THAT(Shade("(use_environ FALSE) (cull FALSE)", "", turned), IsColor(255, 255, 255));
}

TEST_F(Material, CutsAwayAlphaUpToTheThreshold) {
  WriteAlphaSteps();
  Shade(R"((diffuse_tex "steps.tex") (alpha_cut TRUE) (alpha_threshold 100))",
        R"((Tex "steps.tex" (file "steps.png")))");
  EXPECT_THAT(At(-3, 0), IsBlack());
  EXPECT_THAT(At(-1, 0), IsBlack());
  EXPECT_THAT(At(1, 0), IsColor(255, 0, 0));
  EXPECT_THAT(At(3, 0), IsColor(255, 0, 0));
}

TEST_F(Material, WritesAlphaOnlyWhenAsked) {
  EXPECT_EQ(Shade("(color 1 1 1 0.5)").alpha, 0);
  EXPECT_EQ(Shade("(color 1 1 1 0.5) (alpha_write TRUE)").alpha, 128);
}

TEST_F(Material, IsNotDrawnWithWhereItIsTooTransparentToLeaveATrace) {
  const std::pair<const char*, uint64_t> kCases[] = {
      {"(blend src_alpha) (z_mode transparent)", 0},
      {"(blend src_alpha_add) (z_mode disable)", 0},
      {"(blend add) (z_mode disable)", 1},
      {"(blend src_alpha) (z_mode normal)", 1},
      {"(blend src_alpha) (z_mode disable) (alpha_write TRUE)", 1},
      {"(blend src_alpha) (z_mode disable) (prelit TRUE)", 1},
  };
  for (const auto& [fields, expected] : kCases) {
    LoadScene(MakeString(R"((Mat "quad.mat" (color 1 1 1 0) %s))", fields) + Quad{});
    uint64_t draws = 0;
    Draw([&] {
      draws -= TheWiiRnd->Device().GetTotals().draws;
      Scene().DrawShowing();
      draws += TheWiiRnd->Device().GetTotals().draws;
    });
    EXPECT_EQ(draws, expected) << fields;
  }
}

TEST_F(Material, AddsAmbientLightToUpToThreeDirectionalLights) {
  EXPECT_THAT(Shade("(color 1 1 0.5)", R"(
      (Light "slanted.lit" (color 1 0 0) (local (rot 0 0 60)))
      (Light "behind.lit" (local (rot 0 0 180)))
      (Light "third.lit" (color 0 0 1))
      (Light "fourth.lit")
      (Environ "test.env" (ambient_color 0 0.25 0)
                          (lights "slanted.lit" "behind.lit" "third.lit" "fourth.lit")))"),
              IsColor(128, 64, 128));
}

TEST_F(Material, TakesAPointLightAloneWhichIsHalvedAtHalfItsRange) {
  EXPECT_THAT(Shade("", R"((Light "sun.lit" (color 0 1 0))
                           (Light "bulb.lit" (type point) (color 1 0 0) (range 20) (local (pos 0 -10 0)))
                           (Environ "test.env" (lights "sun.lit" "bulb.lit")))",
                    {.side = 1}),
              IsColor(127, 0, 0));

  Get<RndLight>("bulb.lit").SetShowing(false);
  Draw([this] {
    Get<Vtn::Object>("test.env").Handle(Message("select"), true);
    Scene().DrawShowing();
  });
  EXPECT_THAT(At(0, 0), IsColor(0, 255, 0));
}

TEST_F(Material, CombinesVertexColoursWithLightWhenPrelit) {
  constexpr const char* kEnv = R"((Light "key.lit" (color 0 0.5 0.5))
                                  (Environ "test.env" (ambient_color 0.5 0.5 0.5) (lights "key.lit")))";
  const Quad red{.vertexColor = "1 0 0.5 1"};
  EXPECT_THAT(Shade("(prelit TRUE) (use_environ FALSE)", kEnv, red), IsColor(255, 0, 128));
  EXPECT_THAT(Shade("(prelit TRUE) (color 1 1 0)", kEnv, red), IsColor(128, 128, 64));
  EXPECT_THAT(Shade("(prelit TRUE) (color 1 1 0) (intensify TRUE)", kEnv, red),
              IsColor(255, 255, 128));
  Script("{rnd new_lighting FALSE}");
  EXPECT_THAT(Shade("(prelit TRUE) (color 1 1 0)", kEnv, red), IsColor(128, 0, 128));
}

TEST_F(Material, IsFoggedByDistanceUnlessItAddsLight) {
  const String env = MakeString(
      R"((Environ "test.env" (fog_enable TRUE) (fog_color 0 0 1) (fog_start %f) (fog_end %f)))",
      kCameraDistance - 5, kCameraDistance + 15);
  const String kRed = "(use_environ FALSE) (color 1 0 0)";
  EXPECT_THAT(Shade(kRed, env), IsColor(191, 0, 64));
  EXPECT_THAT(Shade(kRed, env, {.centre = {0, 20, 0}}), IsColor(0, 0, 255));
  EXPECT_THAT(Shade(kRed + "(blend add)", env), IsColor(255, 0, 0));
}

TEST_F(Material, FadesEachMeshByItsOwnDistance) {
  LoadScene(MakeString(
                R"((Environ "test.env" (fade_out TRUE) (fade_start %f) (fade_end %f) (fade_max 0.8))
                          (Mat "quad.mat" (use_environ FALSE) (blend src_alpha) (fade_out TRUE))
                          (Group "all.grp" (environ "test.env") (objects "near.mesh" "far.mesh")))",
                kCameraDistance, kCameraDistance + 4) +
            Quad{.name = "near.mesh", .centre = {-6, -1, 0}} +
            Quad{.name = "far.mesh", .centre = {6, 3, 0}});
  Draw();
  EXPECT_THAT(At(-6, 0), IsColor(204, 204, 204));
  EXPECT_THAT(At(6, 0), IsColor(51, 51, 51));
}

TEST_F(Material, DrawsEachPassOnceEvenInARing) {
  EXPECT_THAT(Shade(R"((color 0.25 0 0) (next_pass "second.mat"))",
                    R"((Mat "second.mat" (blend add) (color 0 0.25 0) (next_pass "third.mat"))
                       (Mat "third.mat" (blend add) (color 0 0 0.25) (next_pass "second.mat")))"),
              IsColor(64, 64, 64));
}

TEST_F(Material, DrawsAGlossTogetherWithThePassThatItLiesOn) {
  WriteImage("half.png", {8, 8}, [](int, int) { return Picture::Color{255, 128, 0, 128}; });
  const String env =
      MakeString(R"((Environ "test.env" (fade_out TRUE) (fade_start %f) (fade_end %f)))",
                 kCameraDistance - 1, kCameraDistance + 1);
  TheRnd->SetClearColor({0, 0, 0.5f});
  const auto draw = [&](const char* glossFields) {
    LoadScene(env +
              MakeString(R"((Tex "half.tex" (file "half.png")) (Mat "gloss.mat" (use_environ FALSE)
        (diffuse_tex "half.tex") (fade_out TRUE) (color 1 1 1 0.5) %s))",
                         glossFields) +
              R"((Mat "quad.mat" (use_environ FALSE) (diffuse_tex "half.tex") (fade_out TRUE)
            (blend src_alpha) (color 0.5 1 1) (next_pass "gloss.mat")))" +
              Quad{});
    uint64_t draws = 0;
    Draw([&] {
      Get<Vtn::Object>("test.env").Handle(Message("select"), true);
      draws -= TheWiiRnd->Device().GetTotals().draws;
      Scene().DrawShowing();
      draws += TheWiiRnd->Device().GetTotals().draws;
    });
    // A quarter of (0.5 0.5 0), three quarters of what is behind, and an eighth of (1 0.5 0).
    EXPECT_THAT(At(0, 0), IsColor(64, 48, 96)) << glossFields;
    return draws;
  };
  EXPECT_EQ(draw("(blend src_alpha_add) (z_mode transparent)"), 1);
  EXPECT_EQ(draw("(blend src_alpha_add) (z_mode normal)"), 2);
}

TEST_F(Material, ShowsAChangeBetweenTwoDrawsOfOneFrame) {
  LoadScene(R"((Mat "quad.mat" (blend add) (color 1 0 0)))" + Quad{});
  Draw([this] {
    Scene().DrawShowing();
    Get<RndMat>("quad.mat").SetColor(0, 1, 0);
    Scene().DrawShowing();
  });
  EXPECT_THAT(At(0, 0), IsColor(255, 255, 0));
}

class TexCoords : public Material {
 protected:
  /// Red grows with u and green with v.
  TexCoords() {
    WriteImage("uv.png", {256, 256}, [](int x, int y) {
      return Picture::Color{static_cast<uint8_t>(x), static_cast<uint8_t>(y), 0, 255};
    });
  }

  Picture::Color Sample(std::string_view fields, Quad quad = {}) {
    return Shade(MakeString(R"((use_environ FALSE) (diffuse_tex "uv.tex") %s)", fields),
                 R"((Tex "uv.tex" (file "uv.png")))", quad);
  }
};

TEST_F(TexCoords, AreTransformedAboutTheMiddleOrTheOrigin) {
  Sample("");
  EXPECT_THAT(At(-2, 2), IsColor(64, 64, 0));
  EXPECT_THAT(Sample("(tex_gen xfm) (tex_xfm (pos 0.25 0.25 0) (scale 0.5))"), IsColor(96, 160, 0));
  EXPECT_THAT(Sample("(tex_gen xfm_origin) (tex_xfm (pos 0.125 0 0) (scale 0.5))"),
              IsColor(96, 64, 0));
}

TEST_F(TexCoords, RepeatOrClamp) {
  const String kShifted = "(tex_gen xfm_origin) (tex_xfm (pos 0.75 0 0))";
  EXPECT_THAT(Sample(kShifted), IsColor(64, 128, 0));
  EXPECT_THAT(Sample(kShifted + "(tex_wrap clamp)"), IsColor(255, 128, 0));
}

TEST_F(TexCoords, AreProjectedFromTheWorldWhereverTheMeshIs) {
  EXPECT_THAT(
      Sample("(tex_gen projected) (tex_xfm (pos -8 0 24) (scale 32))", {.centre = {2, 0, 1}}),
      IsColor(64, 192, 0));
}

TEST_F(TexCoords, FollowTheReflectedView) {
  // Turned by 15 degrees, the quad sends the view 30 degrees to the right: u = (1 + sin 30) / 2.
  EXPECT_THAT(Sample("(tex_gen environ)", {.side = 1, .fields = "(local (rot 0 0 15))"}).red,
              testing::AllOf(testing::Gt(186), testing::Lt(198)));
}

}  // namespace
