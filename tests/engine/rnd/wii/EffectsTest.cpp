#include "Quad.h"
#include "engine/rnd/particles/RndParticleSys.h"
#include "engine/rnd/wii/WiiPostProc.h"
#include "engine/rnd/wii/WiiRnd.h"
#include "support/rnd/PictureTest.h"

using testing::Not;

namespace {

class PostProcessing : public PictureTest {
 protected:
  PostProcessing() { WiiPostProc::SetFullEffects(true); }
  ~PostProcessing() override { WiiPostProc::SetWorldFinder(nullptr); }

  /// The middle of a quad in the world, through settings with those script properties.
  Picture::Color Through(std::string_view properties, const char* color = "0.5 0.25 0",
                         std::string_view objects = "") {
    LoadScene(
        MakeString(R"(%s (PostProc "look.pp") (Mat "quad.mat" (use_environ FALSE) (color %s)))",
                   objects, color) +
        Quad{});
    RndPostProc& look = Get<RndPostProc>("look.pp");
    const DataArrayPtr pairs = Data(properties);
    for (int i = 0; i < pairs->Size(); i += 2) {
      Vtn::Object* object = Scene().FindObject(pairs->Node(i + 1).LiteralText());
      look.SetProperty(pairs->Sym(i), object ? DataNode(object) : pairs->Node(i + 1));
    }
    look.Select();
    DrawWorld();
    return At(0, 0);
  }
};

TEST_F(PostProcessing, BloomAddsWhatExceedsItsThresholdAndSpreadsIt) {
  // The threshold takes 50 for each unit.
  EXPECT_THAT(Through("bloom_intensity 1.99 bloom_threshold 2.0"), IsColor(156, 64, 0));
  EXPECT_THAT(Through("bloom_intensity 2.0 bloom_threshold 2.0"), IsColor(184, 64, 0));

  Through("bloom_intensity 1.0 bloom_threshold 0.0 bloom_size 64.0", "1 1 1");
  EXPECT_THAT(At(5, 0), IsColor(64, 64, 64));
  EXPECT_THAT(At(7, 0), IsBlack());
}

TEST_F(PostProcessing, LeavesAloneWhatIsDrawnOverTheWorld) {
  Through("saturation -100.0 bloom_intensity 1.0");
  Draw();
  Draw();
  EXPECT_THAT(At(0, 0), IsColor(128, 64, 0));
}

TEST_F(PostProcessing, DesaturatesOnlyBelowZero) {
  EXPECT_THAT(Through("saturation -100.0"), IsColor(76, 76, 76));
  EXPECT_THAT(Through("saturation -50.0"), IsColor(102, 70, 38));
  EXPECT_THAT(Through("saturation 50.0"), IsColor(128, 64, 0));
}

TEST_F(PostProcessing, ScalesAndShiftsEachChannel) {
  EXPECT_THAT(Through("out_hi 0xFFFF80"), IsColor(64, 64, 0));
  EXPECT_THAT(Through("in_hi 0xFF80FF"), IsColor(128, 128, 0));
  EXPECT_THAT(Through("out_lo 0x800000"), IsColor(128, 64, 128));
  EXPECT_THAT(Through("in_lo 0x000040"), IsColor(85, 64, 0));
  Script("{rnd wii_postproc FALSE}");
  EXPECT_THAT(Through("out_hi 0xFFFF80"), IsColor(128, 64, 0));
}

TEST_F(PostProcessing, AddsFilmNoise) {
  WriteImage("noise.png", {8, 8}, [](int, int) { return Picture::Color{0, 0, 128, 255}; });
  EXPECT_THAT(Through("noise_intensity 0.125 noise_map noise.tex", "0.5 0.25 0",
                      R"((Tex "noise.tex" (file "noise.png")))"),
              IsColor(128, 64, 64));
}

TEST_F(PostProcessing, TheHallOfTimeEchoesTheVenuesPictureOrTurnsItselfOff) {
  Through("hall_of_time_rate 1.0");
  EXPECT_FALSE(RndPostProc::Current()->HallOfTime());

  static ObjectDir* sVenue = nullptr;
  WiiPostProc::SetWorldFinder([] { return sVenue; });
  sVenue = &LoadScene(R"((Tex "echo.tex" (width 128) (height 72) (tex_type rendered))
      (TexRenderer "postproc.rndtex" (draw "quad.mesh") (output_texture "echo.tex")
                   (force TRUE) (draw_world_only TRUE))
      (Mat "quad.mat" (use_environ FALSE) (color 1 0 1))
      (PostProc "look.pp" (hall_of_time_rate 1) (hall_of_time_color 0 1 0)))" +
                      Quad{});
  Get<RndPostProc>("look.pp").Select();
  DrawWorld();
  EXPECT_THAT(At(0, 0), IsColor(255, 0, 255));
  // The first ring is enlarged by 512 / 432, and has half the tint.
  EXPECT_GE(At(4.4f, 0).green, 127);
  EXPECT_THAT(At(15.5f, 8.5f), IsBlack());
}

class Particles : public PictureTest {
 protected:
  Particles() {
    WriteImage("spark.png", {8, 8}, [](int, int y) {
      return Picture::Color{255, 255, static_cast<uint8_t>(y < 4 ? 255 : 0), 255};
    });
    LoadScene(R"((Tex "spark.tex" (file "spark.png"))
                 (Mat "spark.mat" (use_environ FALSE) (blend src_alpha_add) (diffuse_tex "spark.tex"))
                 (ParticleSys "sparks.part" (mat "spark.mat")))");
    Get<RndParticleSys>("sparks.part").SetPreserveParticles(true);
  }

  void Add(const Vector3& position, float angle, const Vtn::Color& color) {
    RndParticle& particle = *Get<RndParticleSys>("sparks.part").AllocParticle();
    particle.position = position;
    particle.size = 8;
    particle.angle = angle;
    particle.color = color;
    particle.deathFrame = 1000;
  }
};

TEST_F(Particles, AreTintedSquaresThatFaceTheCameraAndTurn) {
  Add({-8, 0, 0}, 0, {1, 0, 1, 0.5f});
  Add({8, 0, 0}, kPi / 4, {0, 1, 0, 1});
  Draw();
  EXPECT_THAT(At(-11.5f, 3.5f), IsColor(128, 0, 128));
  EXPECT_THAT(At(-8, -3), IsColor(128, 0, 0));
  EXPECT_THAT(At(8, 5), IsColor(0, 255, 0));
  EXPECT_THAT(At(11.5f, 3.5f), IsBlack());
}

using Flare = PictureTest;

TEST_F(Flare, ShowsUnlessSomethingNearerCoversItsPoint) {
  const auto showsWithQuadAt = [this](float y, bool inWorld) {
    const auto draw = [&] { return (inWorld ? DrawWorld() : Draw()).Share(Not(IsBlack())); };
    LoadScene(R"((Mat "quad.mat" (color 0 0 0)) (Mat "glow.mat" (use_environ FALSE) (blend add))
                 (Flare "sun.flare" (mat "glow.mat") (draw_order 1)))" +
              Quad{.centre = {0, y, 0}, .side = 0.5f});
    draw();
    return draw() > 0;
  };
  for (const bool inWorld : {false, true}) {
    EXPECT_TRUE(showsWithQuadAt(1, inWorld));
    EXPECT_FALSE(showsWithQuadAt(-1, inWorld));
  }
}

}  // namespace
