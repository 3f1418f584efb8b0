#include "engine/char/composite/DressingTest.h"
#include "engine/obj/ObjDirPtr.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/os/stream/MemStream.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/rnd/texture/RndMat.h"
#include "support/scene/RecordAt.h"

namespace {

constexpr char kTypes[] = R"(
  (CompositeCharacter (types (counting
    (syncs 0) (colored "")
    (sync_objects {++ [syncs]})
    (configure_outfit_color ($category)
      {set [colored] {sprint [colored] $category " "}}
      {if $matching_mic {$loader select mic $matching_mic} {$loader start_load}}))))
  (OutfitLoader (types (wardrobe
    (create_path ($outfit $category) {switch $outfit (ghost none) (beret cap) kDataUnhandled})
    (category
      (hat (outfits (cap) (helmet) (ghost) (beret) (lost)))
      (mic (path "gear") (outfits (wired) (radio)))))))
)";

constexpr char kLoader[] =
    R"((OutfitLoader "OutfitLoader.outfit" (type wardrobe) (directory "outfits")))";

class OutfitLoaderTest : public DressingTest {
 protected:
  OutfitLoaderTest() : DressingTest({.objects = kTypes}) {
    for (const char* outfit :
         {"outfits/hat/cap", "outfits/hat/helmet", "gear/mic/wired", "gear/mic/radio"}) {
      mScenes.Write(MakeString("%s.vesk", outfit),
                    MakeString(R"((Character "outfit") (Mesh "%s.mesh"))", FileGetName(outfit)));
    }
  }

  OutfitLoader& Dress(std::string_view objects = "", std::string_view fields = "") {
    return *LoadBody(MakeString("(type counting) %s", fields),
                     MakeString("%s %s", objects, kLoader))
                .GetOutfitLoader();
  }

  static void Wear(std::string_view hat) {
    Script(MakeString("{$loader select hat %s} {$loader start_load FALSE}", hat));
  }
};

TEST_F(OutfitLoaderTest, ABodyComesDressedAndAChangeLoadsOnlyItsCategory) {
  Dress();
  EXPECT_EQ(mBody->Property("syncs"), 1);
  const Vtn::Object* mic = mBody->FindObject("wired.mesh");
  ASSERT_TRUE(mic && Has("cap.mesh"));

  Wear("helmet");
  EXPECT_FALSE(Has("cap.mesh"));
  EXPECT_TRUE(mBody->Draws().Contains(mBody->Find<RndMesh>("helmet.mesh")));
  EXPECT_EQ(mBody->FindObject("wired.mesh"), mic);
  EXPECT_EQ(mBody->Property("syncs"), 2);
  EXPECT_EQ(mBody->Property("colored"), "hat mic hat ");
}

TEST_F(OutfitLoaderTest, TheTypeMayNameAnotherFileOrNone) {
  Dress();
  Wear("ghost");
  EXPECT_FALSE(Has("cap.mesh"));
  EXPECT_EQ(Script("{$loader current_name hat}"), Symbol("ghost"));
  Wear("beret");
  EXPECT_TRUE(Has("cap.mesh"));
  Wear("none");
  EXPECT_FALSE(Has("cap.mesh"));
}

TEST_F(OutfitLoaderTest, AMissingFileLeavesTheOldOutfitOnAndTheQueueGoesOn) {
  Dress();
  Script("{$loader select mic radio}");
  Wear("lost");
  EXPECT_EQ(mWarnings.Take("Couldn't load outfits/hat/lost.vesk"), 1);
  EXPECT_TRUE(Has("cap.mesh") && Has("radio.mesh"));
  EXPECT_EQ(Script("{$loader current_name hat}"), Symbol("cap"));

  Script("{$loader validate}");
  EXPECT_EQ(mWarnings.Take("lost.vesk"), 1);
}

TEST_F(OutfitLoaderTest, ALaterChoiceReplacesARequestThatIsStillPending) {
  OutfitLoader& loader = Dress();
  Script("{$loader set (categories 0 selected_outfit) lost} {$loader select mic radio}");
  Script("{$loader start_load} {$loader set (categories 0 selected_outfit) helmet}");
  EXPECT_TRUE(loader.IsLoading());
  while (loader.IsLoading()) TheLoadMgr->Poll();
  EXPECT_TRUE(Has("helmet.mesh") && Has("radio.mesh"));
  EXPECT_EQ(mBody->Property("syncs"), 3) << "each outfit of an asynchronous batch takes effect";
}

TEST_F(OutfitLoaderTest, ASynchronousStartAlsoWaitsForWhatItsOutfitsAskFor) {
  OutfitLoader& loader = Dress();
  Script("{set $matching_mic radio}");
  Wear("helmet");
  Script("{set $matching_mic FALSE}");
  EXPECT_FALSE(loader.IsLoading());
  EXPECT_TRUE(Has("helmet.mesh") && Has("radio.mesh"));
}

TEST_F(OutfitLoaderTest, ClearingOrDeletingItAbandonsTheLoadAndTakesTheOutfitsOff) {
  OutfitLoader& loader = Dress();
  Script("{$loader select hat helmet} {$loader start_load} {$loader clear}");
  EXPECT_TRUE(TheLoadMgr->IsIdle());
  EXPECT_FALSE(Has("cap.mesh") || Has("wired.mesh"));
  loader.StartLoad(false);
  EXPECT_TRUE(Has("helmet.mesh") && Has("wired.mesh"));

  Script("{$loader select hat none} {$loader start_load} {delete $loader}");
  EXPECT_TRUE(TheLoadMgr->IsIdle());
  EXPECT_FALSE(Has("helmet.mesh") || mBody->GetOutfitLoader());
}

TEST_F(OutfitLoaderTest, WhileDisabledItOnlyUndresses) {
  Dress();
  Script("{$loader set disable_all TRUE}");
  Wear("helmet");
  Script("{$loader set disable_all FALSE}");
  EXPECT_FALSE(Has("cap.mesh") || Has("helmet.mesh"));
  EXPECT_EQ(Script("{$loader current_name hat}"), Symbol("cap"));
}

TEST_F(OutfitLoaderTest, ABodyAtTheBackOfTheQueueWaitsFrameByFrameForItsOutfits) {
  const FilePath file = mScenes.Write(
      "body.vesk", MakeString(R"((CompositeCharacter "body" (type counting)) %s)", kLoader));
  TheLoadMgr->SetLoaderPeriod(0);
  ObjDirPtr<CompositeCharacter> body;
  body.LoadFile(file, true, false, kLoadStayBack);
  bool sawLastOutfitLoad = false;
  while (!body.IsLoaded()) {
    TheLoadMgr->Poll();
    sawLastOutfitLoad |= TheLoadMgr->GetLoader(FilePath("gear/mic/wired.vesk")) != nullptr;
  }
  EXPECT_TRUE(sawLastOutfitLoad);
  EXPECT_TRUE(body->Draws().Contains(body->Find<RndMesh>("wired.mesh")));
}

TEST_F(OutfitLoaderTest, EachKindOfNamesakeIsMergedInItsOwnWay) {
  mScenes.Write("outfits/hat/helmet.vesk", R"(
    (Character "outfit" (lods ("near.grp")) (shadow "hat_shadow.grp"))
    (Trans "bone_neck.mesh" (local (pos 0 0 99)))
    (Trans "Bone_head.mesh" (local (pos 0 0 7)) (parent "bone_neck.mesh"))
    (Mat "skin.mat" (color 0 1 0))
    (Mesh "nose.mesh" (draw_order 5))
    (Mesh "helmet.mesh" (mat "skin.mat") (parent "Bone_head.mesh"))
    (Group "parts.grp" (objects "helmet.mesh"))
    (Group "near.grp" (objects "helmet.mesh"))
    (Group "hat_shadow.grp" (objects "helmet.mesh")))");
  Dress(R"(
    (Trans "bone_neck.mesh" (local (pos 0 0 60)))
    (Trans "Bone_head.mesh" (local (pos 0 0 5)) (parent "bone_neck.mesh"))
    (Mat "skin.mat" (color 1 0 0))
    (Mesh "nose.mesh")
    (Group "parts.grp" (objects "nose.mesh"))
    (Group "lod0.grp"))",
        R"((lods ("lod0.grp")))");
  Wear("helmet");

  auto* helmet = mBody->Find<RndMesh>("helmet.mesh");
  EXPECT_EQ(helmet->WorldXfm().v.z, 67);
  EXPECT_EQ(helmet->Mat(), mBody->Find<RndMat>("skin.mat"));
  EXPECT_EQ(helmet->Mat()->GetColor().r, 1);
  EXPECT_EQ(mBody->Find<RndMesh>("nose.mesh")->DrawOrder(), 5);
  EXPECT_EQ(mBody->Find<RndGroup>("parts.grp")->Objects().size(), 2);
  EXPECT_TRUE(mBody->Lods()[0].group->Objects().contains(helmet));
  EXPECT_FALSE(Has("near.grp"));
  EXPECT_TRUE(mBody->Shadow()->Objects().contains(helmet));

  Wear("none");
  EXPECT_TRUE(Has("nose.mesh") && Has("Bone_head.mesh"));
  EXPECT_EQ(mBody->Find<RndGroup>("parts.grp")->Objects().size(), 1);
}

TEST_F(OutfitLoaderTest, EveryRevisionOfTheRecordGivesItsSelection) {
  for (int rev = 1; rev <= 3; ++rev) {
    const String record = RecordAt(rev, {{"(base Object) (path d \"outfits\") (short n 2)"},
                                         {"(bytes \"01 01\")"},
                                         {"(string old \"x\")", 2, 2},
                                         {"(short m 1)"},
                                         {"(bytes \"77\")", 0, 1},
                                         {"(bytes \"01 00  00 63\")"},
                                         {"(string older)", 2, 2},
                                         {"(short k 0)"}});
    LoadBody("", MakeString("(OutfitLoader \"OutfitLoader.outfit\" %s (type wardrobe))", record));
    EXPECT_TRUE(Has("helmet.mesh")) << rev;
    EXPECT_EQ(Script("{$loader shown_index mic}"), -1) << "99 is no outfit";
    EXPECT_EQ(Script("{$loader select hat cap} {$loader shown_name hat}"), Symbol("helmet"))
        << "the cap was stored as hidden";
  }
}

TEST_F(OutfitLoaderTest, ARecordOfAnotherWardrobeIsReadToItsEndAndFitted) {
  const auto load = [&](const char* categories) {
    LoadBody("", MakeString(R"((OutfitLoader "OutfitLoader.outfit" (type wardrobe)
                                 (directory "outfits") %s))",
                            categories));
  };
  load("(num_categories 1) (categories (1 1 1 (outfits (0 0))))");
  EXPECT_EQ(mWarnings.Take("other categories"), 1);
  EXPECT_TRUE(Has("cap.mesh") && Has("wired.mesh"));

  load("(num_categories 2) (categories (1 1 0) (2 2 3 (outfits (0 0) (1 0) (0 0))))");
  EXPECT_EQ(mWarnings.Take("more outfits"), 1);
  EXPECT_TRUE(Has("helmet.mesh") && Has("radio.mesh"));
}

TEST_F(OutfitLoaderTest, WhatItSavesDressesAnotherBody) {
  MemStream record;
  Dress().Select("hat", "helmet");
  mBody->GetOutfitLoader()->Save(record);
  record.Seek(0);
  Dress().Load(record);
  mBody->GetOutfitLoader()->WaitUntilLoaded();
  EXPECT_TRUE(record.Eof() && !record.Fail());
  EXPECT_TRUE(Has("helmet.mesh"));
}

}  // namespace
