#include "engine/char/composite/CharDesc.h"
#include "engine/char/composite/DressingTest.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/system/data/DataFile.h"
#include "engine/system/data/DataMacro.h"
#include "support/scene/RecordAt.h"

namespace {

constexpr char kTypes[] = R"(
  (CompositeCharacter (types (drum)))
  (Group (types (skin_proxy (updates 0) (update {++ [updates]}))))
  (OutfitLoader (types (wardrobe
    (category (torso (outfits (none) (tee))) (drum (outfits (none) (big_red_kit)))))))
)";

constexpr char kPrefabs[] = R"(
  (characters (prefab
    (ada (gender female))
    (bo (gender male) (attitude 0x200) (height 0.25) (weight 1) (tattoo_prefab torso_tattoo_none)
        (skin_color_index 1) (eye_color_index 1) (eyebrow_color_index 1)
        (outfit (torso tee (colors 1)) (drum big_red_kit)))))
)";

constexpr char kPalettes[] = R"((skin_color_palette "hair.pal") (eye_color_palette "hair.pal"))";

constexpr char kParts[] = R"(
  (ColorPalette "hair.pal" (colors (1 0 0) (0 0.5 1)))
  (Mat "arm_skin.mat") (Mat "eyes.mat") (Mat "eyebrows.mat") (Tex "torso_skin_base.tex")
  (OutfitLoader "OutfitLoader.outfit" (type wardrobe) (directory "outfits")))";

class CompositeCharacterTest : public DressingTest {
 protected:
  CompositeCharacterTest() : DressingTest({.objects = kTypes, .other = kPrefabs}) {
    mScenes.Write("outfits/drum/big_red_kit.vesk", R"((Character "kit"))");
    mScenes.Write("outfits/torso/tee.vesk", R"(
      (Character "tee") (Mat "tee.mat") (Mat "neck_skin.mat")
      (ColorPalette "tee.pal" (colors (1 1 1) (0 0.25 0)))
      (OutfitConfig "torso.cfg" (colors (0 (mats ("tee.mat" "tee.pal"))))))");
  }

  RndMat& Mat(std::string_view name) { return *mBody->Find<RndMat>(name); }
};

TEST_F(CompositeCharacterTest, APrefabIsAppliedAgainOnceItsOutfitsAreIn) {
  LoadBody(kPalettes, kParts);
  EXPECT_TRUE(Script("{== {$body list_prefabs} (\"<None>\" bo)}").Bool());
  Script("{$body set prefab_name bo} {$body load_prefab} {$loader start_load FALSE}");

  EXPECT_EQ(Mat("tee.mat").GetColor().g, 0.25f);
  for (const char* name : {"arm_skin.mat", "neck_skin.mat", "eyebrows.mat"}) {
    EXPECT_EQ(Mat(name).GetColor().g, 0.5f) << name;
  }
  EXPECT_EQ(Mat("eyes.mat").Color1().g, 0.5f);

  DataSetMacro("kGenreDramatic", Data("0x200"));
  DataVariable("config") = mBody->MakeConfig();
  EXPECT_TRUE(Script(R"({== $config
    ((gender male) (instrument b_c) (attitude 'kGenreDramatic') (weight 1.0) (height 0.25)
     (skin_color_index 1) (eye_color_index 1) (eyebrow_color_index 1)
     (outfit (torso tee (colors 1)) (drum kit)))})")
                  .Bool())
      << testing::PrintToString(DataVariable("config"));

  Script("{$loader clear} {$body set_skin_color -3}");
  EXPECT_EQ(Mat("arm_skin.mat").GetColor().r, 1) << "and the outfit's material is forgotten";
}

TEST_F(CompositeCharacterTest, AHostileDescriptionIsReportedAndKeptWithinBounds) {
  LoadBody(kPalettes, kParts);
  Script(R"({$body load_prefab_array {clone
    ((attitude -1) (height 40) (weight -2.5) (tattoo_prefab "../../secret") (skin_color_index 99)
     (eye_color_index -5) (eyebrow_color_index 99)
     (outfit (wings angel) 7 (torso) (drum {fail "evaluated"} (colors x))))}})");
  Script("{$body sync_objects}");
  EXPECT_EQ(mWarnings.Take("no category \"wings\""), 2);
  EXPECT_EQ(mWarnings.Take("malformed"), 4);
  EXPECT_EQ(mWarnings.Take("no name for a tattoo"), 2);

  EXPECT_EQ(mBody->StateFlags(), kCharRocker | kCharMedium);
  EXPECT_EQ(mBody->Property("height"), 1);
  EXPECT_EQ(mBody->Property("weight"), 0);
  EXPECT_EQ(mBody->Property("skin_color_index"), 1);
  EXPECT_EQ(mBody->Property("eye_color_index"), 0);
  EXPECT_EQ(Mat("eyebrows.mat").GetColor().r, 1);
  EXPECT_TRUE(mBody->Find<RndTex>("torso_skin_base.tex")->File().Empty());
}

TEST_F(CompositeCharacterTest, ATattooIsAFileOfItsGender) {
  LoadBody("(gender female)", kParts).SetTattooPrefab("rose");
  EXPECT_EQ(mWarnings.Take("char/female/outfits/torso/naked/rose_base_keep.bmp"), 1);
}

TEST_F(CompositeCharacterTest, ARenderedSkinAndItsMakeUpFollowTheBody) {
  mScenes.Write("head.vesk", R"(
    (RndDir "head") (Mat "makeup_eyes.mat") (Mat "makeup_lips.mat")
    (ScreenMask "makeup_eyes.mask" (showing FALSE)) (ScreenMask "makeup_lips.mask"))");
  LoadBody(R"((skin_color_palette "skin.pal") (skin_tattoo_palette "ink.pal"))", R"(
    (ColorPalette "skin.pal" (colors (1 0.5 0))) (ColorPalette "ink.pal" (colors (0 0 1)))
    (RndDir "head_skin_proxy" (proxy_file "head.vesk")) (Tex "makeup_eyes.tex")
    (Group "painted.grp" (type skin_proxy)) (TexRenderer "skin.rndtex" (draw "painted.grp")))");
  EXPECT_EQ(PropertyOf("painted.grp", "color"), 0x007FFF);
  EXPECT_EQ(PropertyOf("painted.grp", "tattoo_overlay_color"), 0xFF0000);
  EXPECT_EQ(PropertyOf("painted.grp", "updates"), 1);
  EXPECT_EQ(PropertyOf("head_skin_proxy/makeup_eyes.mask", "showing"), 1);
  EXPECT_EQ(PropertyOf("head_skin_proxy/makeup_lips.mask", "showing"), 0);
  EXPECT_EQ(Mat("head_skin_proxy/makeup_eyes.mat").DiffuseTex(),
            mBody->FindObject("makeup_eyes.tex"));
}

TEST_F(CompositeCharacterTest, FeetShowSocksOnlyWithLegsThatHaveThem) {
  LoadBody("", R"(
    (Mat "legs_skin.mat" (color 1 0 0)) (Mat "legs_socks.mat" (color 0 0 1))
    (Mat "feet_socks_skin.mat") (Mat "feet_socks.mat") (Mat "feet_skin.mat")
    (Group "sock.grp") (Group "toes.grp") (Group "feet.grp" (objects "sock.grp" "toes.grp")))");
  EXPECT_EQ(PropertyOf("feet.grp", "draw_only"), "sock.grp");
  EXPECT_EQ(Mat("feet_socks.mat").GetColor().r, 0);
  EXPECT_EQ(Mat("feet_socks_skin.mat").GetColor().r, 0);
  EXPECT_EQ(Mat("feet_skin.mat").GetColor().b, 0);

  delete &Mat("legs_socks.mat");
  mBody->SetOutfitColor("legs", 0, 0);
  EXPECT_EQ(PropertyOf("feet.grp", "draw_only"), "toes.grp");
  EXPECT_EQ(Mat("feet_socks_skin.mat").GetColor().r, 1);
}

TEST_F(CompositeCharacterTest, WhatOnlyBuildingNeedsIsFreedExceptInEditMode) {
  LoadBody("", R"(
    (Mesh "arm.mesh" (mutable all) (verts ((0 0 0)))) (MeshDeform "arm.deform")
    (Group "painted.grp") (TexRenderer "skin.rndtex" (draw "painted.grp")))");
  const RndMesh& arm = *mBody->Find<RndMesh>("arm.mesh");
  Script("{set $char.edit_mode TRUE} {$body finalize} {$body clear_ram}");
  EXPECT_TRUE(Has("arm.deform") && Has("painted.grp") && !arm.Verts().empty());
  Script("{set $char.edit_mode FALSE} {$body finalize}");
  EXPECT_FALSE(Has("arm.deform") || Has("painted.grp") || !arm.Verts().empty());
}

TEST_F(CompositeCharacterTest, ItIsKeptUprightUnlessFrozen) {
  CompositeCharacter& body = LoadBody("(type drum)");
  const auto leanAfterPoll = [&](float degrees) {
    body.SetLocalRot(Vector3{degrees, 0, 0});
    body.Poll();
    return body.LocalXfm().m.z.y;
  };
  EXPECT_EQ(leanAfterPoll(10), 0);
  body.SetFrozen(true);
  EXPECT_NE(leanAfterPoll(10), 0);
  body.Enter();
  EXPECT_EQ(leanAfterPoll(10), 0);
}

TEST_F(CompositeCharacterTest, EveryRevisionOfTheRecordIsRead) {
  for (int rev = 2; rev <= 18; ++rev) {
    SCOPED_TRACE(rev);
    LoadBody(RecordAt(rev, {{"(base Character)"},
                            {"(bool frozen TRUE)", 10},
                            {"(int clip_mode 2)", 12},
                            {"(int skin 1) (ref skin_palette \"hair.pal\")", 3},
                            {"(int eye 2) (ref eye_palette \"hair.pal\")", 6},
                            {"(int eyebrow 3)", 9},
                            {"(int state 0x1040)", 4},
                            {"(symbol gender female)", 5},
                            {"(ref tattoo_palette \"hair.pal\")", 8},
                            {"(symbol early_prefab ada)", 14, 14},
                            {"(ref shader \"torso_skin_base.tex\")", 16},
                            {"(symbol prefab ada)", 15},
                            {"(float height 0.75) (float weight 0.25)", 18}}) +
                 (rev < 18 ? "(props height 0.75 weight 0.25)" : ""),
             kParts);
    const auto has = [&](const char* property) { return mBody->Property(property).Bool(); };
    EXPECT_EQ(mBody->StateFlags(), rev < 3     ? 0x420u
                                   : rev == 3  ? 0x100u
                                   : rev <= 6  ? 0x1460u
                                   : rev <= 10 ? 0x1450u
                                               : 0x1040u);
    EXPECT_EQ(mBody->Property("clip_mode"), rev < 12 ? 0 : rev == 12 ? 3 : 2);
    EXPECT_EQ(mBody->Gender() == "female", rev >= 5);
    EXPECT_EQ(mBody->Property("prefab_name") == "ada", rev >= 14);
    EXPECT_EQ(has("frozen"), rev >= 10);
    EXPECT_EQ(has("skin_color_index"), rev >= 3);
    EXPECT_EQ(has("eye_color_index"), rev >= 6);
    EXPECT_EQ(has("skin_tattoo_palette"), rev >= 8);
    EXPECT_EQ(has("eyebrow_color_index"), rev >= 9);
    EXPECT_EQ(has("skin_shader"), rev >= 16);
    EXPECT_EQ(mBody->Property("height"), 0.75f);
    EXPECT_EQ(mBody->Property("weight"), 0.25f);
  }
}

TEST_F(CompositeCharacterTest, AsAProxyItKeepsWhatItsHolderSaysOfShapeAndClips) {
  LoadBody("(gender female) (height 1) (clip_mode 4)");
  LoadScene(R"(
    (CompositeCharacter "new" (proxy_file "body.vesk") (height 0.25) (clip_mode 1))
    (CompositeCharacter "old"
      (with_layout (revision 15) (base Character) (bool) (int) (symbol prefab ada))))");
  const auto& proxy = Get<CompositeCharacter>("new");
  EXPECT_EQ(proxy.Gender(), "female");
  EXPECT_EQ(proxy.Property("height"), 0.25f);
  EXPECT_EQ(proxy.Property("clip_mode"), 1);
  EXPECT_EQ(Get<CompositeCharacter>("old").Property("prefab_name"), "ada");

  mBody->Copy(&proxy, Vtn::Object::kCopyMerge);
  EXPECT_EQ(mBody->Property("height"), 0.25f);
  EXPECT_EQ(mBody->Property("clip_mode"), 4);
}

}  // namespace
