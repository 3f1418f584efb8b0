// The characters on the disc: every outfit and clip set loads without a warning and looks right.

#include "Studio.h"
#include "engine/char/clips/CharDriver.h"
#include "engine/char/outfit/OutfitLoader.h"
#include "engine/system/SystemConfig.h"

namespace {

using testing::Not;

Vector3 Where(Character& character, std::string_view bone) {
  return character.Find<RndTransformable>(MakeString("bone_%s.mesh", bone))->WorldXfm().v;
}

void Perform(CompositeCharacter& member, std::string_view activity) {
  member.Handle(EngineTest::Data(MakeString("member perform %s", activity)), true);
}

class WardrobeTest : public Studio {
 protected:
  static void Wear(CompositeCharacter& member, Symbol category, Symbol outfit) {
    OutfitLoader& loader = *member.GetOutfitLoader();
    loader.Handle(Message("select_instrument", 0, category), true);
    loader.Handle(Message("select", category, outfit), true);
    loader.StartLoad(false);
    EXPECT_EQ(loader.Handle(Message("current_name", category), true).Sym(), outfit);
  }
};

TEST_F(WardrobeTest, EveryOutfitAndTattooFitsBothBodies) {
  Script("{set $char.edit_mode 1}");
  for (const Symbol prefab : {"juno", "otis"}) {
    CompositeCharacter& member = AddPrefab(prefab, "guitar");
    const DataArray* wardrobe =
        SystemConfig("objects", "OutfitLoader", "types")->FindArray(member.Gender());
    for (const DataNode& category : wardrobe->FindArray("category")->Nodes(1)) {
      for (const DataNode& outfit : category.Array()->FindArray("outfits")->Nodes(1)) {
        Wear(member, category.Array()->Sym(0), outfit.Array()->Sym(0));
        Play(0.1f);
      }
    }
    const DataArrayPtr tattoos = SystemConfig("characters", member.Gender(), "tattoos")->Array(1);
    for (const DataNode& tattoo : tattoos->Nodes()) member.SetTattooPrefab(tattoo.Sym());
  }
}

TEST_F(WardrobeTest, InEverySongClipHandsHoldTheirInstrumentAndFeetStayAboveTheFloor) {
  // The tallest and the shortest, and between them every attitude.
  for (const Symbol prefab : {"rafe", "mika", "otis", "juno"}) {
    for (const Symbol part : {"guitar", "bass", "drum", "vocals"}) {
      ClearRow();
      CompositeCharacter& member = AddPrefab(prefab, part);
      for (const char* activity :
           {"kCharIdle", "kCharMellow", "kCharPlaying", "kCharIntense", "kCharSolo"}) {
        SCOPED_TRACE(MakeString("%s %s %s", prefab, part, activity));
        Perform(member, activity);
        Play(2);
        const uint32_t state = Script(activity).Int();
        ASSERT_EQ(member.Driver()->FirstPlayingClip()->Flags() & state, state);
        float worstMiss = 0;
        float lowestAnkle = 100;
        for (int step = 0; step < 32; ++step) {
          Play(0.25f);
          worstMiss =
              std::max(worstMiss, Distance(Where(member, "R-hand"), Where(member, "R-grip")));
          if (part != "vocals") {
            worstMiss =
                std::max(worstMiss, Distance(Where(member, "L-hand"), Where(member, "L-grip")));
          }
          lowestAnkle =
              std::min({lowestAnkle, Where(member, "L-ankle").z, Where(member, "R-ankle").z});
        }
        EXPECT_LT(worstMiss, 1);
        EXPECT_GT(lowestAnkle, 2.9f);
      }
    }
  }
}

TEST_F(WardrobeTest, ABandIsDrawnInItsOwnColoursAndHeights) {
  CompositeCharacter& tall = AddPrefab("rafe", "bass");
  CompositeCharacter& small = AddPrefab("mika", "guitar");
  Perform(AddPrefab("bram", "drum"), "kCharPlaying");
  Perform(AddPrefab("suki", "vocals"), "kCharPlaying");
  Play(3);
  EXPECT_GT(Where(tall, "head").z, Where(small, "head").z + 3);

  const Picture picture = Shoot("band");
  const auto green =
      testing::Truly([](Picture::Color c) { return c.green > 2 * c.red && c.green > 2 * c.blue; });
  const Picture::Region bass = picture.BoundsOf(green);
  EXPECT_GT(bass.width, 0.03f);
  EXPECT_LT(bass.x + bass.width, 0.3f);
  for (int quarter = 0; quarter < 4; ++quarter) {
    EXPECT_GT(picture.Share(Not(IsColor(51, 51, 76)), {quarter * 0.25f, 0, 0.25f, 1}), 0.08f);
  }
}

TEST_F(WardrobeTest, TheAudienceRaisesItsHandsWhenItCheers) {
  for (int number = 0; number < 4; ++number) {
    ObjDirPtr<Character> fan;
    fan.LoadFile(FilePath(MakeString("char/crowd/fan%d.vesk", number)));
    ClearRow();
    Add(*fan);
    const auto handIsUp = [&](Symbol mood) {
      fan->Driver()->SetProperty("idle_group", mood);
      Play(2);
      return fan->Find<RndTransformable>("spot_R-hand.trans")->WorldXfm().v.z >
             Where(*fan, "head").z;
    };
    EXPECT_FALSE(handIsUp("sway"));
    EXPECT_TRUE(handIsUp("cheer"));
  }
}

}  // namespace
