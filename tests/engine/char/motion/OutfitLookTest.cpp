// Colours, cuffs and the shape of the body.

#include "engine/char/clips/CharClipSet.h"
#include "engine/char/hair/CharCollide.h"
#include "engine/char/motion/MotionTest.h"
#include "engine/char/outfit/CharCuff.h"
#include "engine/char/outfit/CharDeform.h"
#include "engine/rnd/mesh/RndMeshDeform.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"

namespace {

using Vtn::Color;

class ColorTest : public MotionTest {
 protected:
  ColorTest() {
    LoadScene(R"((ColorPalette "two" (colors (1 0 0) (0 1 0)))
      (ColorPalette "three" (colors (0 0 0) (0 0 1) (1 1 0))) (Tex "print")
      (Mat "plain" (color 1 1 1 0.5)) (Mat "printed") (Mat "mixed" (two_color TRUE))
      (OutfitConfig "cfg" (colors
        (-1 (mats ("plain" "two") ("printed" "two" (textures "" "print")) ("mixed" "two" "three") ()))
        (7 (mats ("" "" "three")))
        (8))))");
  }
  OutfitConfig& Config() { return Get<OutfitConfig>("cfg"); }
  RndMat& Mat(std::string_view name) { return Get<RndMat>(name); }
};

TEST_F(ColorTest, AnIndexChoosesAColourOrATextureWhereThePaletteHasOne) {
  Config().Apply();
  EXPECT_EQ(Mat("plain").GetColor(), (Color{1, 1, 1, 0.5f}));
  Config().SetColorIndex(0, 1);
  EXPECT_EQ(Mat("mixed").Color2(), (Color{0, 0, 1}));
  Set("cfg", "colors 0 color_index", 2);
  EXPECT_EQ(Mat("plain").GetColor(), (Color{0, 1, 0, 0.5f}));
  EXPECT_EQ(Mat("printed").DiffuseTex(), &Get<RndTex>("print"));
  EXPECT_EQ(Mat("printed").GetColor(), Color{});
  EXPECT_EQ(Mat("mixed").GetColor(), Color{});
  EXPECT_EQ(Mat("mixed").Color1(), (Color{0, 1, 0}));
  EXPECT_EQ(Mat("mixed").Color2(), (Color{1, 1, 0}));
}

TEST_F(ColorTest, MaterialsFollowAChangeOfPalette) {
  Config().SetColorIndex(0, 0);
  Set("two", "colors 0 b", 1);
  EXPECT_EQ(Mat("plain").GetColor(), (Color{1, 0, 1, 0.5f}));
  Set("cfg", "colors 0 mats 0 primary_palette", &Get<ColorPalette>("three"));
  EXPECT_EQ(Mat("plain").GetColor(), (Color{0, 0, 0, 0.5f}));
}

TEST_F(ColorTest, RandomColoursComeFromEachOptionsPalette) {
  std::set<std::array<int, 3>> seen;
  for (int i = 0; i < 200; ++i) {
    Send("cfg", "randomize_colors");
    const DataArrayPtr config = Config().MakeColorConfig();
    ASSERT_EQ(config->Sym(0), Symbol("colors"));
    seen.insert({config->Int(1), config->Int(2), config->Int(3)});
  }
  EXPECT_EQ(seen.size(), 6u);
  EXPECT_EQ(*seen.rbegin(), (std::array{1, 2, 8}));
}

class CuffTest : public MotionTest, public SyncMeshCB {
 protected:
  void SyncMesh(RndMesh*, int flags) override { mAnnounced.push_back(flags); }
  bool HasMesh(RndMesh*) override { return false; }

  std::vector<int> mAnnounced;
};

TEST_F(CuffTest, VerticesAreSqueezedOntoTheTubeAndThosePastItsEndCollapse) {
  LoadScene(R"((Mesh "leg") (CharCuff "cuff" (eccentricity 0.5) (local (pos 0 0 10))))");
  const std::pair<Vector3, Vector3> kMoves[] = {
      {{9, 0, 10}, {2.6f, 0, 10}}, {{0, 9, 11}, {0, 1.525f, 11}}, {{1, 0, 10}, {1, 0, 10}},
      {{9, 0, 12}, {9, 0, 12}},    {{1, 0, 0}, {1.9f, 0, 7.1f}},  {{0, 9, 0}, {0, 0.95f, 7.1f}},
      {{0, 0, 0}, {0, 0, 7.1f}},
  };
  RndMesh& leg = Get<RndMesh>("leg");
  for (const auto& [from, to] : kMoves) leg.Verts().push_back({.pos = from});
  leg.Verts().push_back({.pos = {9, 0, 10}, .boneIndices = {1, -1, 32, 64}});
  leg.Faces() = {{4, 5, 6}, {0, 1, 4}, {1, 2, 3}};

  Get<CharCuff>("cuff").DeformMesh(&leg, 1, this);
  for (size_t i = 0; i < std::size(kMoves); ++i) {
    const Vector3& to = kMoves[i].second;
    EXPECT_THAT(leg.Verts()[i].pos, IsAt(to.x, to.y, to.z)) << i;
  }
  EXPECT_THAT(leg.Verts().back().pos, IsAt(9, 0, 10)) << "it follows other bones";
  EXPECT_EQ(leg.Faces(), (std::vector<RndMesh::Face>{{1, 2, 3}, {0, 1, 4}}));
  EXPECT_THAT(mAnnounced, testing::ElementsAre(0xA1));
}

TEST_F(CuffTest, ACuffOnABoneActsWhereTheMeshWasBound) {
  LoadScene(R"((Trans "bone_knee" (local (pos 50 0 0))) (Mesh "leg")
               (CharCuff "cuff" (parent "bone_knee") (open_end TRUE)))");
  RndMesh& leg = Get<RndMesh>("leg");
  leg.Verts() = {{.pos = {59, 0, 0}}, {.pos = {59, 0, -9}}};
  leg.SetNumBones(1);
  Get<CharCuff>("cuff").DeformMesh(&leg, 1, this);
  EXPECT_THAT(mAnnounced, testing::IsEmpty()) << "its first bone is missing";

  leg.SetBone(0, &Bone("bone_knee"), true);
  Bone("bone_knee").SetLocalXfm({MakeRotMatrix(Vector3{1, 2, 3}), {4, 5, 6}});
  Get<CharCuff>("cuff").DeformMesh(&leg, 1, this);
  EXPECT_THAT(leg.Verts()[0].pos, IsAt(52.6f, 0, 0));
  EXPECT_THAT(leg.Verts()[1].pos, IsAt(59, 0, -9));
}

TEST_F(CuffTest, OnlyTheWidestCuffOfABoneLooksForItsOutfit) {
  LoadScene(R"((Trans "bone_knee") (CharCuff "a" (bone "bone_knee") (outer_radius 4))
    (CharCuff "b" (bone "bone_knee") (outer_radius 4) (category legs))
    (CharCuff "c" (bone "bone_knee")) (CharCuff "d"))");
  CharCuff::DeformAll(&Scene(), this);
  EXPECT_THAT(mWarnings.Take(), testing::ElementsAre(testing::HasSubstr("legs")));
}

TEST(CharDeformTest, ABodyIsABlendOfTheThreeNearestReferences) {
  const struct {
    float weight, height;
    std::array<float, 5> shares;
  } kCases[] = {
      {0.5f, 0.5f, {1, 0, 0, 0, 0}},       {1, 1, {0, 1, 0, 0, 0}},
      {1, 0.5f, {0, 0.5f, 0.5f, 0, 0}},    {0.75f, 0.5f, {0.5f, 0.25f, 0.25f, 0, 0}},
      {0, 0.25f, {0, 0, 0, 0.25f, 0.75f}}, {0.5f, 0, {0, 0, 0.5f, 0, 0.5f}},
      {1.2f, 0.5f, {-1, -1, -1, -1, -1}},
  };
  for (const auto& [weight, height, shares] : kCases) {
    for (int body = 0; body < 5; ++body) {
      EXPECT_EQ(CharDeform::Frame(body, weight, height), shares[body]) << weight << ' ' << height;
    }
  }
}

TEST_F(MotionTest, ADeformedBodyHasItsControllersMeasuredAgain) {
  mScenes.Write("bodies.vesk", R"((CharClipSet "bodies")
    (CharClipSamples "deform" (end_frame 4) (channels hips.pos hips.scale) (num_samples 5)
      (samples 0 0 40 1 1 1  0 0 50 2 2 2  0 0 30 2 2 2  0 0 50 1 1 1  0 0 30 1 1 1)))");
  LoadScene(R"((CharClipSet "deform_clips" (proxy_file "bodies.vesk")) (Trans "hips.mesh")
    (CharCollide "belly" (parent "hips.mesh") (radius 4)) (CharIKScale "scale" (dest "hips.mesh")))");
  ObjPtrList<RndMesh> deformed;
  EXPECT_TRUE(CharDeform::Apply(Scene(), 0.75f, 0.75f, deformed, true));
  EXPECT_THAT(World("hips.mesh").v, IsAt(0, 0, 45));
  EXPECT_FLOAT_EQ(Read("scale", "scale").Float(), 45.0f / 40);
  EXPECT_FLOAT_EQ(Get<CharCollide>("belly").Radius(), 6);

  delete &Get<CharClipSet>("deform_clips");
  EXPECT_FALSE(CharDeform::Apply(Scene(), 0, 0, deformed, true));
}

}  // namespace
