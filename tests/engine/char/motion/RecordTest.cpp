// The controllers' scene records, old and new.

#include "engine/char/motion/MotionTest.h"
#include "engine/os/stream/MemStream.h"
#include "support/scene/RecordAt.h"

namespace {

class RecordTest : public MotionTest {
 protected:
  /// Loads "x" beside the bones "a" and "b".
  void LoadAt(const char* className, int rev, std::initializer_list<RecordField> fields) {
    LoadScene(MakeString(R"((Trans "a") (Trans "b") (CharLookAt "look") (%s "x" %s))", className,
                         RecordAt(rev, fields)));
  }
  float Number(std::string_view path) { return Read("x", path).Float(); }
  String NameAt(std::string_view path) {
    const Vtn::Object* object = Read("x", path).GetObj();
    return object ? object->Name() : "";
  }
  static std::vector<uint8_t> Saved(Vtn::Object& object) {
    MemStream out;
    object.Save(out);
    return out.TakeBytes();
  }
};

TEST_F(RecordTest, WhatIsLoadedAndCopiedIsSavedAsItWasWritten) {
  for (
      const char* object : {
          R"(CharLookAt "x" (source "a") (pivot "b") (dest "a") (half_time 1) (min_yaw 2) (max_yaw 3)
              (min_pitch 4) (max_pitch 5) (min_weight_yaw 6) (max_weight_yaw 7) (weight_yaw_speed 8)
              (allow_roll FALSE) (weight_owner "w"))",
          R"(CharEyes "x" (eyes ("w" "a" "b")) (interests ("a" 2)) (weight_owner "w"))",
          R"(CharNeckTwist "x" (head "a") (twist "b"))",
          R"(CharForeTwist "x" (hand "a") (twist2 "b") (offset 1) (length_scale 2))",
          R"(CharIKFoot "x" (hand "a") (finger "b") (targets "b" "a") (stretch FALSE) (scalable TRUE)
              (elbow_swing 1) (constrain_wrist TRUE) (wrist_radians 2) (toe "a") (weight_owner "w"))",
          R"(CharIKRod "x" (left_end "a") (right_end "b") (vertical TRUE) (offset (pos 1 2 3)))",
          R"(CharIKScale "x" (dest "a") (scale 2) (secondary_targets "b") (top_height 3)
              (weight_owner "w"))",
          R"(CharIKMidi "x" (bone "a") (anim_blend_weightable "w") (anim_blend_max 2))",
          R"(CharMirror "x" (servo "servo") (weight 0.5) (weight_owner "w"))",
          R"(CharPosConstraint "x" (targets "a") (source "b") (min 1 2 3))",
          R"(CharHair "x" (torsion 2) (max_slack 3) (simulate FALSE)
              (strands ("a" 4 (points ((1 2 3) "b" 5 6 7 8)) (hookup_flags 9))))",
          R"(ColorPalette "x" (colors (1 0 0) (0 1 0 0.5)))",
          R"(OutfitConfig "x" (colors (2 (mats ((secondary_palette "palette") (textures ""))))))",
      }) {
    SCOPED_TRACE(object);
    const String objects = MakeString(R"((Trans "a") (Trans "b") (CharLookAt "w")
      (CharServoBone "servo") (ColorPalette "palette") (%s))",
                                      object);
    LoadScene(objects);
    const auto copy = Vtn::Object::NewObject(Get<Vtn::Object>("x").ClassName());
    copy->Copy(&Get<Vtn::Object>("x"), Vtn::Object::kCopyDeep);
    EXPECT_EQ(Saved(*copy), mScenes.Compile(R"((RndDir "root"))" + objects).records.back().bytes);
  }
}

TEST_F(RecordTest, HairOfEveryRevision) {
  for (int rev = 0; rev <= 10; ++rev) {
    SCOPED_TRACE(rev);
    LoadAt("CharHair", rev,
           {{"(base Object) (vec3) (vec3)"},
            {"(float) (float slack 3)", 8},
            {R"((int strands 1) (ref root "a") (float) (int points 1) (vec3) (ref) (float))"},
            {"(int)", 0, 3},
            {"(string)", 0, 2},
            {"(float radius 1)"},
            {"(float outer 2)", 2},
            {"(float padding 0.5)", 6, 8},
            {"(string)", 6, 6},
            {"(int) (int)", 6, 7},
            {"(bool)", 8, 8},
            {"(float side 7)", 8},
            {"(CharHairAxes base) (CharHairAxes tilted)"},
            {"(int flags 4)", 3},
            {"(bool)"}});
    const float padding = rev >= 6 && rev <= 8 ? 0.5f : 0;
    EXPECT_EQ(Number("strands 0 points 0 radius"), 1 + padding);
    EXPECT_EQ(Number("strands 0 points 0 outer_radius"), rev >= 2 ? 2 + padding : 0);
    EXPECT_EQ(Number("strands 0 points 0 side_length"), rev >= 9 ? 7 : -1);
    EXPECT_EQ(Number("strands 0 hookup_flags"), rev >= 3 ? 4 : 0);
    EXPECT_EQ(Number("max_slack"), rev >= 8 ? 3 : 0);
  }
}

TEST_F(RecordTest, ControllersOfEveryRevision) {
  for (int rev = 1; rev <= 8; ++rev) {
    SCOPED_TRACE(rev);
    LoadAt("CharCollide", rev,
           {{"(base Object) (base Trans) (int) (float radius 2)"},
            {"(float min 3)", 5},
            {"(float max 4)", 3},
            {"(int flags 5)", 2},
            {"(float)", 4}});
    EXPECT_EQ(Number("min_length"), rev >= 5 ? 3 : 0);
    EXPECT_EQ(Number("max_length"), rev >= 3 ? 4 : 0);

    LoadAt(
        "CharLookAt", rev,
        {{"(base Object) (base CharWeightable) (ref) (ref) (ref) (float) (vec4 limits -99 0 0 0)"},
         {"(vec3)", 2},
         {"(bool)", 3}});
    EXPECT_EQ(Number("min_yaw"), -80);
    EXPECT_EQ(Number("allow_roll"), rev < 3);

    LoadAt("CharEyes", rev,
           {{"(base Object)"},
            {"(base CharWeightable)", 6},
            {R"((list ref eyes "look"))"},
            {R"((ref upper "a"))", 5},
            {R"((ref lower "b"))", 7},
            {"(ref)", 3, 4},
            {"(int)", 4},
            {"(ref)", 5},
            {"(ref)", 8}});
    EXPECT_EQ(NameAt("eyes 0 eye"), "look");
    EXPECT_EQ(NameAt("eyes 0 lower_lid"), rev >= 7 ? "b" : "");

    LoadAt("CharIKHand", rev,
           {{"(base Object) (base CharWeightable) (ref)"},
            {"(ref)", 5},
            {"(int count 1)", 3},
            {R"((ref target "a") (bool) (bool))"},
            {"(bool)", 2},
            {"(bool)", 4},
            {"(float swing 2)", 6},
            {"(bool)", 7},
            {"(bool) (float)", 8}});
    EXPECT_EQ(NameAt("targets 0"), "a");
    EXPECT_EQ(Number("move_elbow"), rev < 4);
    EXPECT_EQ(Number("elbow_swing"), rev >= 6 ? 2 : 0);

    LoadAt("CharForeTwist", rev, {{"(base Object) (float) (ref) (ref)"}, {"(float)", 2}});
    EXPECT_EQ(Number("length_scale"), rev >= 2 ? 0 : 0.5f);

    LoadAt("CharIKScale", rev,
           {{"(base Object) (base CharWeightable) (ref) (float)"},
            {"(int)", 2},
            {"(bool) (vec2 heights 1 2)", 3}});
    EXPECT_EQ(Number("top_height"), rev >= 3 ? 2 : 0);

    LoadAt("CharIKMidi", rev,
           {{"(base Object) (ref)"},
            {R"((list ref spots "a"))", 0, 2},
            {"(string)", 2, 3},
            {"(ref) (float)", 5}});
    EXPECT_EQ(Number("anim_blend_max"), rev >= 5 ? 0 : 1);

    LoadAt("CharPosConstraint", rev, {{"(base Object) (int) (ref)"}, {"(vec3) (vec3)", 2}});
    EXPECT_EQ(Number("box max_z"), rev >= 2 ? 0 : 1000);
  }
}

TEST_F(RecordTest, PartsOfOutfitsOfEveryRevision) {
  for (int rev = 0; rev <= 8; ++rev) {
    SCOPED_TRACE(rev);
    LoadAt("CharCuff", rev,
           {{R"((base Object) (base Trans) (default parent "a") (vec2) (vec2 ring 4 1) (vec2))"},
            {"(float)", 2},
            {"(bool)", 3},
            {R"((ref bone "b"))", 4},
            {"(float)", 5},
            {"(symbol)", 6},
            {"(int)", 8}});
    EXPECT_EQ(Number("outer_radius"), rev >= 2 ? 0 : 4.5f);
    EXPECT_EQ(NameAt("bone"), rev >= 4 ? "b" : "a");
    EXPECT_EQ(mWarnings.Take().size(), rev < 7 ? 1u : 0u);

    LoadAt("ColorPalette", rev,
           {{"(base Object) (int count 1) (color first 0.5 0 0)"}, {"(color)", 0, 0}});
    EXPECT_EQ(Number("colors 0 r"), 0.5f);

    LoadAt("OutfitConfig", rev,
           {{"(base Object) (int options 1) (int index 3) (int mats 1) (ref) (ref) (int)"},
            {"(ref)", 1},
            {"(int)", 1, 1}});
    EXPECT_EQ(Number("colors 0 color_index"), 3);
  }
}

}  // namespace
