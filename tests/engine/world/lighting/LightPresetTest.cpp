#include "engine/char/skeleton/Character.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/rnd/scene/RndLight.h"
#include "engine/world/lighting/LightHue.h"
#include "engine/world/lighting/LightPreset.h"
#include "engine/world/lighting/SpotlightDrawer.h"
#include "support/scene/RecordAt.h"
#include "support/world/WorldTest.h"

namespace {

using testing::ElementsAre;
using testing::FieldsAre;
using testing::FloatEq;
using testing::IsEmpty;

constexpr char kTypes[] = R"(
  (LightPreset (types (target_animator)))
  (Character (types (dancer (play_anim ($base $size $speed $phase $add)
                      {note $base {sprint {int $size} {int $speed}} $add} TRUE)))))";

constexpr char kRig[] = R"(
  (Trans "mark" (local (pos 0 0 -10)))
  (Spotlight "spot") (Light "lamp") (Environ "house" (lights "lamp")) (SpotlightDrawer "haze"))";

/// One step of a byte.
constexpr float kStep = 1.01f / 255;

testing::Matcher<Vtn::Color> IsRgb(float r, float g, float b, float tolerance = kStep) {
  using testing::FloatNear;
  return FieldsAre(FloatNear(r, tolerance), FloatNear(g, tolerance), FloatNear(b, tolerance),
                   testing::_);
}

class LightPresetTest : public WorldTest {
 protected:
  LightPresetTest() : WorldTest({.objects = kTypes}) {}

  LightPreset& LoadPreset(std::string_view fields, std::string_view objects = "") {
    LoadVenue(MakeString(R"(%s %s (LightPreset "preset" %s))", kRig, objects, fields));
    return Preset();
  }
  LightPreset& Preset() { return Get<LightPreset>("preset"); }
  Spotlight& Spot() { return Get<Spotlight>("spot"); }
  RndEnviron& House() { return Get<RndEnviron>("house"); }
  RndLight& Lamp() { return Get<RndLight>("lamp"); }
  float Haze() { return Get<SpotlightDrawer>("haze").GetLevels().smokeIntensity; }
};

TEST_F(LightPresetTest, KeyframesHoldAndThenFade) {
  struct Case {
    bool looping;
    float frame;
    LightPreset::Position expected;
  };
  LightPreset& preset = LoadPreset("(keyframes (100 50) (200 50))");
  EXPECT_EQ(preset.EndFrame(), 400);
  for (const auto& [looping, frame, expected] :
       std::initializer_list<Case>{{false, -5, {-1, 0, 1}},
                                   {false, 100, {-1, 0, 1}},
                                   {false, 120, {0, 1, 0.4f}},
                                   {false, 150, {-1, 1, 1}},
                                   {false, 375, {-1, 1, 1}},
                                   {false, 520, {-1, 1, 1}},
                                   {true, 375, {1, 0, 0.5f}},
                                   {true, 410, {-1, 0, 1}},
                                   {true, 520, {0, 1, 0.4f}}}) {
    preset.SetProperty("looping", looping);
    EXPECT_THAT(preset.GetKey(frame), FieldsAre(expected.prev, expected.next, FloatEq(expected.t)))
        << frame;
  }
}

TEST_F(LightPresetTest, BlendsEveryKindOfTarget) {
  LightPreset& preset = LoadPreset(R"(
    (spotlights "spot") (environments "house") (lights "lamp") (drawers "haze")
    (keyframes
      (0 100 (spotlights (2 (color 1 0 0) (flare FALSE)))
        (environments ((1 0 0) TRUE 100 200 (0 0 0)))
        (lights ((position 0 0 0) (color 0 0 0) (range 100)))
        (drawers ((smoke_intensity 0))))
      (0 0 (spotlights (1 (orientation 0 0 90) (color 0 0 1)))
        (environments ((0 1 0) TRUE 300 400 (1 1 1)))
        (lights ((rotation 0 0 90) (position 8 0 0) (color 1 1 0) (range 500)))
        (drawers ((smoke_intensity 2))))))");
  preset.SetFrame(0, 1);
  EXPECT_FALSE(Spot().FlareEnabled());

  preset.SetFrame(25, 1);
  EXPECT_THAT(Spot().Color(), IsRgb(0.75f, 0, 0.25f));
  EXPECT_NEAR(Spot().Intensity(), 1.75f, kStep);
  EXPECT_TRUE(Spot().FlareEnabled());
  EXPECT_THAT(House().AmbientColor(), IsRgb(0.75f, 0.25f, 0));
  EXPECT_THAT(House().FogColor(), IsRgb(0.25f, 0.25f, 0.25f));
  EXPECT_EQ(House().FogStart(), 150);
  EXPECT_THAT(Lamp().Color(), IsRgb(0.25f, 0.25f, 0));
  EXPECT_EQ(Lamp().Range(), 200);
  EXPECT_THAT(Lamp().WorldXfm().v, IsAt(2, 0, 0));
  EXPECT_EQ(Haze(), 0.5f);

  preset.SetFrame(50, 1);
  Spot().Poll();
  EXPECT_THAT(Spot().WorldXfm().m.y, IsAt(-0.707f, 0.707f, 0, 0.01f));
  EXPECT_THAT(Lamp().WorldXfm().m.y, IsAt(-0.707f, 0.707f, 0, 0.01f));
}

TEST_F(LightPresetTest, AWeightBlendsOverTheTargetsAndSwitchesOnlyAtOne) {
  LightPreset& preset = LoadPreset(R"((spotlights "spot") (environments "house")
    (keyframes (0 0 (spotlights (0 (target "mark"))) (environments ((1 1 1))))))");
  Cam().Select();
  House().SetFogEnable(true);
  House().SetFogRange(0, 0);
  preset.SetFrame(0, 0.25f);
  EXPECT_EQ(Spot().Intensity(), 0.75f);
  EXPECT_EQ(House().FogEnd(), Cam().FarPlane() / 4);
  EXPECT_TRUE(House().FogEnable());
  EXPECT_EQ(Spot().Target(), nullptr);

  preset.SetFrameEx(0, 1, true);
  EXPECT_EQ(Spot().Intensity(), 0.75f);
  preset.SetFrameEx(0, 1, false);
  EXPECT_FALSE(House().FogEnable());
  EXPECT_EQ(Spot().Target(), mVenue->FindObject("mark"));
}

TEST_F(LightPresetTest, AManualStepEndsFourBeatsAfterItIsAskedFor) {
  LightPreset& preset = LoadPreset(R"((manual TRUE) (looping TRUE) (drawers "haze")
    (keyframes {foreach $haze (0 1 3) (0 960 (drawers (1 $haze)))}))");
  const auto hazeAt = [&](float beat) {
    TheTaskMgr->SetSecondsAndBeat(0, beat, false);
    preset.SetFrame(beat * LightPreset::kFramesPerBeat, 1);
    return Haze();
  };
  Run("{preset reset_events} {preset next}");
  hazeAt(5);
  preset.StartAnim();
  EXPECT_EQ(hazeAt(10), 0) << "a step that was due before the start is dropped";

  Run("{preset next}");
  EXPECT_THAT((std::vector{hazeAt(11), hazeAt(12), hazeAt(13), hazeAt(14)}),
              ElementsAre(0, 0, 0.5f, 1));
  Run("{preset first}");
  EXPECT_EQ(hazeAt(20), 0);
  Run("{preset prev}");
  EXPECT_EQ(hazeAt(30), 3);

  Run("{preset remove (keyframes 2)}");
  EXPECT_EQ(hazeAt(31), 0);
}

TEST_F(LightPresetTest, DropsTargetsThatAreMissingUnwillingOrDeleted) {
  LightPreset& preset = LoadPreset(R"((lights "lost" "fixed" "doomed" "lamp")
    (keyframes (0 0 (lights {foreach $range (1 2 3 4) ((range $range))}))))",
                                   R"(
    (Light "doomed") (Light "spare")
    (Light "fixed" (animate_color_from_preset FALSE) (animate_position_from_preset FALSE)))");
  delete &Get<RndLight>("doomed");
  Lamp().ReplaceRefs(&Get<RndLight>("spare"));
  preset.SetFrame(0, 1);
  EXPECT_EQ(Get<RndLight>("spare").Range(), 4);
  EXPECT_EQ(Lamp().Range(), 1000);
  EXPECT_EQ(Spot().Intensity(), 0) << "a spotlight that the preset does not list is off";
}

TEST_F(LightPresetTest, ACaptureChangesOnlyItsOwnPresetAndNoEntryThatIsOff) {
  LightPreset& preset = LoadPreset(R"((spotlights "spot") (keyframes (0 0 (spotlights (1)))))",
                                   R"((Spotlight "off"))");
  LightPreset& copy = *mVenue->New<LightPreset>("copy");
  copy.Copy(&preset, Vtn::Object::kCopyDeep);
  Run("{spot set intensity 3} {lamp set range 7} {preset set_keyframe 0}");
  Run("{preset set_keyframe 1} {preset view_keyframe -1}");
  EXPECT_EQ(Get<Spotlight>("off").Intensity(), 0);

  Run("{lamp set range 8} {copy view_keyframe 0}");
  EXPECT_EQ(Spot().Intensity(), 1);
  Run("{preset view_keyframe 0}");
  EXPECT_EQ(Spot().Intensity(), 3);
  EXPECT_EQ(Lamp().Range(), 7);

  Run(R"({spot set intensity 2} {spot set target mark} {spot propogate_coloring_to_presets}
         {spot set intensity 0} {copy view_keyframe 0})");
  EXPECT_EQ(Spot().Intensity(), 2);
  EXPECT_EQ(Spot().Target(), nullptr);

  Run("{lamp set range 9} {preset insert (keyframes 0) 0} {preset set (keyframes 0 duration) 10}");
  EXPECT_EQ(preset.EndFrame(), 10);
  preset.SetFrame(20, 1);
  EXPECT_EQ(Lamp().Range(), 7);
  preset.SetFrame(5, 1);
  EXPECT_EQ(Lamp().Range(), 9);
}

TEST_F(LightPresetTest, ReadsEveryRevision) {
  mScenes.Write("dancer.vesk", R"((Character "dancer") (Trans "bone_pelvis.mesh"))");
  for (int rev = 0; rev <= 13; ++rev) {
    SCOPED_TRACE(rev);
    LightPreset& preset = LoadPreset(
        RecordAt(rev, {{"(base Object) (base Anim) (int 1) (float 30) (float 10)"},
                       {R"((int 1) (float 2) (quat) (color 0 1 0) (string "dancer") (symbol))"},
                       {"(bool FALSE)", 2},
                       {"(int)", 0, 8},
                       {"(int 0) (int 0)"},
                       {R"((string "calm"))", 6},
                       {"(int 1) (float 1) (float 5) (float 1)", 10},
                       {"(array 9 int)", 12},
                       {R"((int 1) (string "spot") (int 0) (int 0))"},
                       {"(byte)", 0, 4},
                       {"(bool TRUE) (symbol verse) (int 1) (symbol red) (string)"},
                       {"(string)", 0, 4},
                       {"(float 60)"},
                       {"(int 1)", 1},
                       {"(int 3)", 3},
                       {"(bool FALSE) (bool TRUE)", 4},
                       {"(int 2)", 13},
                       {R"((int 1) (string "haze"))", 10},
                       {"(array 8 int)", 11, 11}}),
        R"((Character "dancer" (proxy_file "dancer.vesk")))");
    preset.SetFrame(0, 1);
    EXPECT_EQ(preset.EndFrame(), 40);
    EXPECT_EQ(preset.FadeIn(), 60);
    EXPECT_THAT(Spot().Light(), IsRgb(0, 2, 0));
    EXPECT_EQ(Spot().FlareEnabled(), rev < 2);
    EXPECT_EQ(Spot().Subpart(), rev < 8 ? "bone_pelvis.mesh" : "");
    EXPECT_EQ(Haze(), rev >= 10 ? 5 : 1);
    EXPECT_EQ(preset.Property("max_excitement").Int(), rev >= 3 ? 3 : rev >= 1 ? 1 : 0);
    EXPECT_EQ(preset.Property("locked").Bool(), rev >= 4);
    EXPECT_EQ(preset.PlatformOk(), rev < 13);
  }
}

TEST_F(LightPresetTest, RefusesCountsThatDisagree) {
  const auto compressed = [](int total) {
    return MakeString(R"((with_layout (revision 13) (base Object) (base Anim) (int -2) (int %d)
      (uncounted PresetKeyframe keyframes) (list ref spotlights "spot")
      (int) (int) (bool) (symbol) (int) (ref) (float) (int) (int) (bool) (bool) (int) (int))
      (keyframes (0 10 (spotlights (-1 (color 1 1 1)))) (0 0 (spotlights (1 (color 1 1 1))))))",
                      total);
  };
  LoadPreset(compressed(1)).SetFrame(5, 1);
  EXPECT_THAT(Spot().Color(), IsRgb(0.5f, 0.5f, 0.5f));

  for (const String& fields : {compressed(0), String(R"((lights "lamp") (keyframes (0 0)))"),
                               String("(keyframes (0 0 (drawers ())))")}) {
    EXPECT_FALSE(mScenes.LoadObjects(MakeString(R"(%s (LightPreset "preset" %s))", kRig, fields)));
    EXPECT_THAT(mWarnings.Take(), testing::Not(IsEmpty()));
  }
}

TEST_F(LightPresetTest, EntriesRoundAndSaturate) {
  SpotlightEntryCompressed entry;
  entry.SetOrientation({1, -0.5f, 0.5f, -0.004f});
  EXPECT_THAT(entry.orientation, ElementsAre(127, -63, 64, -1));
  entry.SetIntensity(1e9f);
  EXPECT_EQ(entry.intensity, 65535);

  LoadPreset("");
  SpotlightEntry off;
  off.Animate(Spot(), SpotlightEntry(), 0.5f);
  EXPECT_THAT(off.orientation, FieldsAre(0, 0, 0, 0));
}

TEST_F(LightPresetTest, AnAnimatorSetsItsCharactersMovingAtTheStart) {
  LoadPreset(R"((type target_animator)
    (props target3 {ref "dancer"} base3_anim sway base3_amplitude 2 add3_anim nod))",
             R"((Character "dancer" (proxy_file "figure.vesk") (type dancer)))")
      .StartAnim();
  EXPECT_THAT(Notes(), ElementsAre("sway 20 nod"));
}

TEST_F(LightPresetTest, AHueRecoloursThePreset) {
  const auto loadHue = [&](std::string_view fields) -> LightHue& {
    LoadPreset(R"((environments "house") (keyframes (0 0 (environments ((2 1 0))))))",
               MakeString(R"((LightHue "hue" %s))", fields));
    Run("{preset set hue hue} {preset view_keyframe 0}");
    return Get<LightHue>("hue");
  };
  TheLoadMgr->SetCacheMode(true);
  LightHue& cached = loadHue(R"((with_layout (revision 0) (base Object) (path)
                                  (int 1) (vec3 0.6666667 1 0.5) (float)))");
  EXPECT_THAT(House().AmbientColor(), IsRgb(0, 0, 2));
  EXPECT_THAT(cached.TranslateColor({0.5f, 0.5f, 0.5f}), IsRgb(0.5f, 0.5f, 0.5f));
  TheLoadMgr->SetCacheMode(false);

  Run(R"({hue save_default "ramp.bmp"})");
  LightHue& read = loadHue(R"((path "ramp.bmp"))");
  EXPECT_THAT(House().AmbientColor(), IsRgb(2, 1, 0, 0.03f));
  EXPECT_NE(read.TranslateColor({0.3f, 0.6f, 1}), (Vtn::Color{0.3f, 0.6f, 1}));
  Run(R"({hue set path ""})");
  EXPECT_EQ(read.TranslateColor({0.3f, 0.6f, 1}), (Vtn::Color{0.3f, 0.6f, 1}));
}

}  // namespace
