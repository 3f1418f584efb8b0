#include "engine/os/stream/MemStream.h"
#include "game/band/characters/CharCache.h"
#include "game/band/characters/PrefabChar.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/bandselect/DuviCreatePanel.h"
#include "game/menus/charselect/CharDataProvider.h"
#include "game/menus/charselect/CharProvider.h"
#include "game/menus/frontend/FrontEndTest.h"
#include "game/menus/outfits/OutfitProvider.h"
#include "game/menus/outfits/Shop.h"

namespace {

class Characters : public FrontEndTest {
 protected:
  Characters() {
    Join("wii_roguitar");
    mOwner.SetSaveState(kSaveStateValid);
  }

  static DataArrayPtr Data(std::string_view text) { return Script(text).Array(); }
  TourCharLocal& Add(std::string_view name) {
    const auto character =
        std::make_shared<TourCharLocal>(Data("((gender female) (outfit (heads oval) (hair bob "
                                             "(colors 3 4)) (torso tee (colors 1 2))))"));
    character->SetCharName(name);
    mOwner.AddNewChar(character);
    return *character;
  }

  /// The first rows, with headings in brackets.
  static String Rows(const CharProvider& list, int count) {
    String rows;
    for (int i = 0; i < std::min(count, list.NumData()); ++i) {
      rows += list.IsActive(i) ? list.Text(i, i, "character") + list.Text(i, i, "option") + " "
                               : "[" + list.Text(i, i, "heading") + "] ";
    }
    return rows;
  }

  Profile& mOwner = *TheProfileMgr->GetProfileFromPad(0);
};

TEST_F(Characters, TheListHasOwnCharactersByNameAndThenThePrefabsOrOnTourTheBandFirst) {
  const TourCharLocal& cy = Add("Cy");
  const TourCharLocal& bo = Add("bo");
  CharProvider list(0);
  list.Reload();
  EXPECT_EQ(Rows(list, 7), "[Your own] bo Cy [Regulars] Anybody Bram Ezra ");
  EXPECT_EQ(list.FindPosFromChar(&cy), 2);
  EXPECT_EQ(list.FindPosFromChar(nullptr), 1);
  EXPECT_EQ(list.GetCharData(0), nullptr);
  EXPECT_EQ(list.GetCharData(-1), nullptr);
  const CharData* anybody = list.GetCharData(4);
  EXPECT_NE(anybody, nullptr);
  EXPECT_EQ(list.GetCharData(4), anybody);

  TourDuviLocal* band = DuviCreatePanel::CreateDuvi(&mOwner, "Band");
  band->AddMember({cy.Guid(), "Cy"});
  TheTour->SetDuvi(band);
  Script("{gamemode set is_tour TRUE}");
  list.Reload();
  EXPECT_EQ(Rows(list, 9), "New character [In the band] Cy [Your own] bo ");
  EXPECT_TRUE(list.IsCreateNew(0));
  EXPECT_EQ(list.FindPosFromChar(&bo), 4);
  EXPECT_EQ(list.FindPosFromChar(PrefabChar::Get(0)), 2);
}

TEST_F(Characters, TheJukeboxPutsTheBandOfTheChosenRowOnStage) {
  const TourCharLocal& cy = Add("Cy");
  DuviCreatePanel::CreateDuvi(&mOwner, "Band")->AddMember({cy.Guid(), "Cy"});
  Script("{gamemode set is_jukebox TRUE} {new JukeboxPanel box}");
  const auto firstOnStage = [&](int row) {
    Script(MakeString("{box set_duvi %d} {gamecfg load_all_chars}", row));
    return TheCharCache->Requested(0);
  };
  EXPECT_NE(firstOnStage(0), &cy);
  EXPECT_EQ(firstOnStage(1), &cy);

  std::set<Symbol> parts;
  for (int cast = 0; cast < 8; ++cast) {
    firstOnStage(1);
    parts.insert(TheCharCache->GetTrack(0));
  }
  EXPECT_EQ(parts.size(), 1u) << "The parts change between the loading screen and the stage";
}

TEST_F(Characters, NoTwoOnStageLookAlike) {
  Join("wii_drums");
  for (const int user : {0, 1}) {
    TheDuviUserMgr->GetDuviUser(user)->SetChar(PrefabChar::Get(0), false);
  }
  Script("{gamecfg load_all_chars}");
  std::set<const CharData*> cast;
  for (int i = 0; i < kMaxUsers; ++i) cast.insert(TheCharCache->Requested(i));
  EXPECT_EQ(cast.size(), 4u);
}

TEST_F(Characters, ABandsStandInForBassPlaysBesideAGuitarist) {
  DuviUser& guitarist = *TheDuviUserMgr->GetDuviUser(0);
  guitarist.SetTrackType(kTrackGuitar);
  guitarist.SetChar(&Add("Al"), false);
  const TourCharLocal& bo = Add("Bo");
  TourDuviLocal* band = DuviCreatePanel::CreateDuvi(&mOwner, "Band");
  band->SetStandInGuid(kTrackBass, bo.Guid());
  TheTour->SetDuvi(band);
  Script("{gamecfg load_all_chars}");
  std::vector<const CharData*> cast;
  for (int i = 0; i < kMaxUsers; ++i) cast.push_back(TheCharCache->Requested(i));
  EXPECT_THAT(cast, testing::Contains(&bo));
}

TEST_F(Characters, WhenTheSelectedCharacterIsTakenTheSelectionMovesOnOrElseBack) {
  Join("wii_roguitar");
  Join("wii_drums");
  Add("Al");
  TourCharLocal& bo = Add("Bo");
  TourCharLocal& cy = Add("Cy");
  CharProvider list(0);
  list.Reload();
  list.SaveRelativePos(2);

  for (const auto& [user, taken, next] : {std::tuple(1, &bo, "Cy"), std::tuple(2, &cy, "Al")}) {
    TheDuviUserMgr->GetDuviUser(user)->SetChar(taken, false);
    list.Reload();
    EXPECT_EQ(list.GetCharData(list.GetRelativePos())->CharName(), next);
  }
}

TEST_F(Characters, AnybodyStaysWhoTheyAreWhenAnotherTakesACharacterFromTheList) {
  Join("wii_drums");
  TourCharLocal& al = Add("Al");
  CharProvider list(0);
  list.Reload();
  int pos = 3;
  const CharData* anybody = list.GetCharData(pos);
  for (int change = 0; change < 10; ++change) {
    list.SaveRelativePos(pos);
    TheDuviUserMgr->GetDuviUser(1)->SetChar(change % 2 ? nullptr : &al, false);
    list.Reload();
    pos = list.GetRelativePos();
    EXPECT_EQ(pos, change % 2 ? 3 : 1);
    EXPECT_EQ(list.GetCharData(pos), anybody);
  }
}

TEST_F(Characters, ARenamedCharacterMovesToItsPlaceHoweverLongItsName) {
  Add("Al");
  Add("bo");
  CharDataProvider& list = *TheCharDataProvider;
  list.Init(0);
  list.SetCharacterName(0, String(300, 'Z'));
  EXPECT_EQ(list.GetCharacterName(0), "bo");
  list.DeleteCharacter(2);
  list.DeleteCharacter(0);
  ASSERT_EQ(mOwner.NumChars(), 1);
  EXPECT_EQ(list.GetCharacterName(0).size(), 300u);
}

TEST_F(Characters, EachScreenOffersItsOwnOutfits) {
  TourCharLocal& customer = Add("Al");
  customer.Earn(100);
  customer.BuyOutfit("hats", "crown", 0);
  constexpr char kHats[] = R"((outfits (none) (crown (cost 900)) (top (cost 101) (creator FALSE))
    (Cap (genre punk)) (beret (cost 100)) (band) (gone (exclude TRUE))
    (mask (shop_category masks))))";
  constexpr char kFitted[] = "(outfits (oval_a) (ovalb) (round_a) (any (filter FALSE)) (none))";
  constexpr char kGroups[] = "(groups (free) (crown (cost 500)) (dear (cost 200))) (outfits)";
  enum Screen { kShop, kCloset, kCreator };
  const struct {
    const char* settings;
    const char* outfits;
    Screen screen;
    const char* genre;
    const char* listed;  ///< A star marks what is disabled.
  } kCases[] = {
      {"", kHats, kShop, "", "band Cap beret top* crown "},
      {"", kHats, kCloset, "", "none crown "},
      {"(sort FALSE)", kHats, kCreator, "", "none crown Cap beret band "},
      {"(allow_none FALSE)", kHats, kCloset, "", "crown "},
      {"(none band)", kHats, kCloset, "", "band crown "},
      {"(closet FALSE)", "(outfits (none))", kShop, "", "none "},
      {"", kHats, kShop, "punk", "Cap "},
      {"(has_unlocks TRUE)", kHats, kShop, "", "beret top* crown "},
      {"(has_unlocks TRUE)", kHats, kCreator, "punk", "Cap "},
      {"(filter heads) (sort FALSE)", kFitted, kCreator, "", "oval_a any none "},
      {"", kGroups, kShop, "punk", "dear* crown "},
      {"", kGroups, kCloset, "", "crown "},
  };
  for (const auto& test : kCases) {
    const String category = MakeString("(hats %s (closet TRUE) %s)", test.settings, test.outfits);
    OutfitProvider list("female", Data(category), "hats");
    list.SetOutfits(test.genre, &customer, test.screen == kCloset, test.screen == kCreator);
    String listed;
    for (int i = 0; i < list.NumData(); ++i) {
      listed +=
          MakeString(list.State(i, i, "normal") == "normal" ? "%s " : "%s* ", list.DataSymbol(i));
    }
    EXPECT_EQ(listed, test.listed) << category;
  }
}

TEST_F(Characters, TheShopKnowsEachGendersCategoriesAndTheOutfitsNames) {
  EXPECT_EQ(TheShop->FindProvider("male", "hair")->Gender(), "male");
  EXPECT_EQ(TheShop->FindProvider("female", "hair")->CamBaseName(), "head");
  EXPECT_EQ(TheShop->FindProvider("female", "wings"), nullptr);
  EXPECT_EQ(TheShop->FindToken("male", "torso", "tee"), "outfit_tee");
  EXPECT_EQ(TheShop->FindToken("male", "torso", "toga"), "toga");
}

TEST_F(Characters, AGenderWithoutTattoosIsReported) {
  Script("{new InkPanel ink_panel} {ink_panel set_gender neither}");
  EXPECT_EQ(mWarnings.Take("no tattoos for the gender"), 1);
}

TEST_F(Characters, AnOutfitKeepsItsColoursWhileItIsOffAndInTheRecord) {
  TourCharLocal& al = Add("Al");
  al.Earn(80);
  al.BuyOutfit("torso", "tank", 30);
  al.SelectOutfit(nullptr, "torso", "tank");
  al.SetOutfitColor(nullptr, "torso", "tank", 1, 7);

  MemStream out;
  al.Save(out);
  MemStream in(out.TakeBytes());
  TourCharLocal copy(in);
  ASSERT_FALSE(in.Fail());
  EXPECT_EQ(copy.Money(), 50);
  EXPECT_TRUE(copy.HasOutfit("torso", "tank"));
  EXPECT_FALSE(copy.HasOutfit("legs", "tank"));
  // Other machines are sent the description alone.
  const CharDesc described(copy.GetCharData());
  EXPECT_EQ(described.SelectedOutfit("torso"), "tank");
  EXPECT_EQ(described.OutfitColor("torso", "tank", 1), 7);
  copy.SelectOutfit(nullptr, "torso", "tee");
  EXPECT_EQ(described.OutfitColor("torso", "tee", 1), 2);
}

TEST_F(Characters, ARecordFromBeforeClosetsStillLoads) {
  MemStream out;
  out << 1 << VtGuid::Generate() << String("Al") << Data("((gender male))") << 40 << Symbol();
  out << 0 << kDifficultyEasy << kDifficultyEasy << kDifficultyEasy;
  MemStream in(out.TakeBytes());
  EXPECT_EQ(TourCharLocal(in).Money(), 40);
  EXPECT_FALSE(in.Fail());
}

}  // namespace
