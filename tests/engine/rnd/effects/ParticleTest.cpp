#include "engine/obj/Message.h"
#include "engine/obj/ObjUtil.h"
#include "engine/obj/TaskMgr.h"
#include "engine/rnd/particles/RndParticleSys.h"
#include "engine/rnd/particles/RndParticleSysAnim.h"
#include "support/rnd/RndTest.h"

using testing::ElementsAre;

namespace {

class ParticleTest : public RndTest {
 protected:
  RndParticleSys& Load(std::string_view fields, std::string_view others = "") {
    LoadScene(
        MakeString("%s (ParticleSys p (max_parts 250) (frame_drive TRUE) %s)", others, fields));
    mFrame = 0;
    return Get<RndParticleSys>("p");
  }
  /// One particle, born at frame 0.
  const RndParticle& LoadOne(std::string_view fields, std::string_view others = "") {
    RndParticleSys& system = Load(MakeString("(emit_rate 0 0) %s", fields), others);
    system.ExplicitParticles(1, true);
    return *system.ActiveParticles();
  }
  int Run(int frames) {
    RndParticleSys& system = Get<RndParticleSys>("p");
    while (frames-- > 0) system.SetFrame(++mFrame, 1);
    return system.NumActiveParticles();
  }

  int mFrame = 0;
};

TEST_F(ParticleTest, CarriesFractionsOfTheEmitRateAndStopsAtTheMaximum) {
  Load("(emit_rate 2.5 2.5) (max_parts 11)");
  EXPECT_THAT((std::vector{Run(1), Run(1), Run(1), Run(1), Run(1)}), ElementsAre(2, 5, 7, 10, 11));
}

TEST_F(ParticleTest, TheMaximumIsCappedAndLoweredForLargeBands) {
  RndParticleSys& system = Load("(max_parts 1000)");
  EXPECT_EQ(system.MaxParticles(), 250);
  for (int user = 0; user < 3; ++user) TheRnd->AddUserNumber(user);
  for (const auto& [asked, given] : {std::pair{100, 70}, {25, 20}, {15, 15}}) {
    system.SetProperty("max_parts", asked);
    EXPECT_EQ(system.MaxParticles(), given);
  }
}

TEST_F(ParticleTest, ABurstSwellsAndEmitsHalfItsPeakOnAverage) {
  Load("(emit_rate 0 0) (max_burst 1) (duration 20 20) (peak_rate 6 6) (time_between 99 99)");
  EXPECT_EQ(Run(2), 0);
  EXPECT_NEAR(Run(30), 60, 1);
}

TEST_F(ParticleTest, ColourAndSizeEaseOverTheLifeWhichThenEnds) {
  const RndParticle& particle = LoadOne(
      "(start_color_low 0 0 0) (end_color_low 1 1 1) (delta_size -5 -5) (yaw 1.5708 1.5708)");
  Run(25);
  EXPECT_NEAR(particle.color.r, 0.16f, 0.01f);
  EXPECT_NEAR(particle.position.x, -25, 0.01f);
  Run(74);
  EXPECT_NEAR(particle.size, 0, 0.01f);
  EXPECT_EQ(Run(1), 0);
}

TEST_F(ParticleTest, FallsUnderItsForceAndBouncesOffThePlane) {
  const RndParticle& particle = LoadOne("(speed 0 0) (force_dir 0 0 -1) (bounce floor)",
                                        "(Trans floor (local (pos 0 0 -2)))");
  // It is at 0, -1 and -3; there its velocity of -2 is reversed before the force is added.
  Run(3);
  EXPECT_EQ(particle.position.z, -3);
  EXPECT_EQ(particle.velocity.z, 1);
}

TEST_F(ParticleTest, ParticlesFollowTheGivenShareOfTheEmittersMotion) {
  for (const float share : {0.0f, 0.25f, 1.0f}) {
    const RndParticle& particle = LoadOne(MakeString("(relative_motion %f)", share));
    RndParticleSys& system = Get<RndParticleSys>("p");
    system.SetLocalPos({8, 0, 0});
    system.DrawShowing();
    EXPECT_FLOAT_EQ((particle.position * system.RelativeXfm()).x, 8 * share);
  }
}

TEST_F(ParticleTest, OnTheClockItCatchesUpWhenDrawnAgainUnlessItPauses) {
  for (const auto& [pause, expected] : {std::pair{"FALSE", 30}, {"TRUE", 4}}) {
    TheTaskMgr->SetSeconds(0, true);
    RndParticleSys& system = Load(MakeString("(frame_drive FALSE) (pause_offscreen %s)", pause));
    system.Poll();
    TheTaskMgr->SetSeconds(1, false);
    system.Poll();
    EXPECT_EQ(system.NumActiveParticles(), 0);
    system.DrawShowing();
    EXPECT_EQ(system.NumActiveParticles(), expected);
  }
}

TEST_F(ParticleTest, WhatWasEmittedLongBeforeItIsDrawnAgainIsForgotten) {
  TheTaskMgr->SetSeconds(0, true);
  RndParticleSys& system = Load("(frame_drive FALSE) (life 10 10)");
  system.Poll();
  system.ExplicitParticles(200, false);
  TheTaskMgr->SetSeconds(60, false);
  system.Poll();
  system.DrawShowing();
  EXPECT_EQ(system.NumActiveParticles(), 10);
  TheTaskMgr->SetSeconds(60.1f, false);
  system.Poll();
  EXPECT_EQ(system.NumActiveParticles(), 10);
}

TEST_F(ParticleTest, PreSpawningStartsWithAFullLifetimeOfParticles) {
  Load("(pre_spawn TRUE) (life 40 40)").Enter();
  EXPECT_EQ(Run(1), 40);
}

TEST_F(ParticleTest, PreservedParticlesOutliveCullingAndCopyingAndAnEmptyPool) {
  constexpr char kPreserved[] =
      "(frame_drive FALSE) (preserve TRUE) (particles ((1 0 0)) ((2 0 0)))";
  RndParticleSys& system = Load(kPreserved);
  system.Enter();
  for (int poll = 0; poll <= 60; ++poll) system.Poll();
  ASSERT_EQ(system.NumActiveParticles(), 2);
  EXPECT_EQ(system.ActiveParticles()->position.x, 2);

  const auto copy = NewRndCopy(&system);
  EXPECT_EQ(copy->ActiveParticles()->position.x, 1);

  system.FreeAllParticles();
  copy->ExplicitParticles(5000, true);
  EXPECT_EQ(copy->NumActiveParticles(), ParticleCommonPool::kCapacity);
  copy->FreeParticle(copy->ActiveParticles()->next);
  EXPECT_EQ(Load(kPreserved).NumActiveParticles(), 1);
}

TEST_F(ParticleTest, ReadsARecordOfRevision15) {
  LoadScene(
      R"((Mat m) (ParticleSys p (with_layout (revision 15) (base Anim) (base Trans) (base Draw)
      (vec2 life 7 9) (array 16 float) (array 16 float) (vec3) (ref mat m)
      (int max 33) (array 4 int) (byte) (string) (byte relative 5) (bool preserve))))");
  RndParticleSys& system = Get<RndParticleSys>("p");
  EXPECT_EQ(system.EndFrame(), 9);
  EXPECT_EQ(system.MaxParticles(), 33);
  EXPECT_EQ(system.Property("relative_motion"), 1.0f);
  EXPECT_EQ(system.Property("frame_drive"), 1);
}

TEST_F(ParticleTest, ScriptsSetRatesColoursAndAnglesInDegrees) {
  RndParticleSys& system = Load("(emit_rate 1 3)");
  EXPECT_EQ(system.Handle(Message("add_emit_rate", -2), true), 0);
  EXPECT_EQ(system.EmitRate(), (Vector2{0, 1}));
  EXPECT_EQ(system.Handle(Message("add_emit_rate", -2), true), 1);
  system.Handle(Message("set_start_color_int", 0x0000FF, 0xFF0000, 0.5f, 1), true);
  EXPECT_EQ(system.StartColorLow(), (Vtn::Color{1, 0, 0, 0.5f}));
  system.SetProperty(Data("pitch x"), 90);
  EXPECT_FLOAT_EQ(system.Settings().pitch.x, kHalfPi);
}

TEST_F(ParticleTest, AnAnimatorKeepsTheSpreadOfAColourAndConvertsOldRates) {
  RndParticleSys& system = Load("(start_color_low 0.2 0.2 0.2) (start_color_high 0.4 0.4 0.4)", R"(
      (ParticleSysAnim new (particle_sys p) (start_color_keys ((0.5 0 0) 0)))
      (ParticleSysAnim old (with_layout (revision 1) (base Anim) (ref target p) (int) (int)
          (list FloatKey rates (2 0) (4 10)) (ref) (float scale 1.5))))");
  Get<RndParticleSysAnim>("new").SetFrame(0, 0.5f);
  EXPECT_FLOAT_EQ(system.StartColorLow().r, 0.35f);
  EXPECT_FLOAT_EQ(system.StartColorHigh().g, 0.3f);
  Get<RndParticleSysAnim>("old").SetFrame(5, 1);
  EXPECT_EQ(system.EmitRate(), (Vector2{3, 4.5f}));
}

}  // namespace
