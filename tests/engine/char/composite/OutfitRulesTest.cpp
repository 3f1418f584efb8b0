#include "engine/char/composite/DressingTest.h"

namespace {

constexpr char kWardrobe[] = R"(
  (OutfitLoader (types
    (wardrobe
      (category
        (hat (outfits (bare) (helmet (hide (hair))) (crown (hidden)) (cap)
                      (hood (desire (top cloak)))))
        (hair (outfits (bob) (braid (unhide (hat crown))) (spikes) (wig (hide (top 0 vest)))))
        (top (outfits (tee) (vest) (cloak) (armour (desire (hair bob)) (hide (top armour))))))
      (exclusions (((hat cap)) ((hair spikes wig)))))
    (faulty (category (hat (outfits (bare (hide (shoes) (hat sombrero 9)))))))))
)";

class OutfitRulesTest : public DressingTest {
 protected:
  OutfitRulesTest() : DressingTest({.objects = kWardrobe}) { mLoader.SetType("wardrobe"); }

  String Shown() {
    String names;
    for (const OutfitLoader::Category& category : mLoader.Categories()) {
      names += MakeString("%s%s", names.empty() ? "" : " ", category.OutfitName(category.Shown()));
    }
    return names;
  }

  OutfitLoader mLoader;
};

TEST_F(OutfitRulesTest, TheRulesOfWhatShowsDecideWhatElseMay) {
  const struct {
    const char* selections;
    const char* shown;
  } kCases[] = {
      {"", "bare bob tee"},
      {"(hat sombrero)", "none bob tee"},
      // Hiding, and taking it back.
      {"(hat helmet)", "helmet none tee"},
      {"(hair braid) (hat helmet) (hat bare)", "bare braid tee"},
      {"(hair wig)", "bare wig cloak"},
      {"(hat crown)", "cap bob tee"},
      {"(hair braid) (hat crown)", "crown braid tee"},
      {"(hair braid) (hat crown) (hair bob)", "cap bob tee"},
      // The later of two that exclude each other wins, until it goes.
      {"(hair spikes) (hat cap)", "cap bob tee"},
      {"(hair spikes) (hat cap) (hat bare)", "bare spikes tee"},
      {"(hat cap) (hair spikes)", "hood spikes cloak"},
      // A desire gives way to a selection.
      {"(top vest) (hat hood)", "hood bob cloak"},
      {"(top vest) (hat hood) (hat bare)", "bare bob vest"},
      {"(hat hood) (top vest)", "hood bob vest"},
      // An outfit that rules itself out is passed over.
      {"(hair braid) (top armour)", "bare braid tee"},
  };
  for (const auto& [selections, shown] : kCases) {
    mLoader.Reset();
    mLoader.SetPrefab(Data(MakeString("outfit %s", selections)));
    EXPECT_EQ(Shown(), shown) << selections;
  }
}

TEST_F(OutfitRulesTest, TheSelectionFollowsASearchInEitherDirection) {
  const OutfitLoader::Category& hat = *mLoader.FindCategory("hat");
  mLoader.Select("hat", "crown", 1);
  EXPECT_EQ(hat.OutfitName(hat.Selected()), "cap");
  mLoader.Select("hat", "crown", -1);
  EXPECT_EQ(hat.OutfitName(hat.Selected()), "helmet");
}

TEST_F(OutfitRulesTest, ScriptsSelectAndAsk) {
  DataVariable("loader") = &mLoader;
  EXPECT_EQ(Script("{$loader select_all 99} {$loader shown_name hair}"), Symbol("wig"));
  EXPECT_EQ(Script("{$loader select_all -1} {$loader shown_index top}"), -1);
  EXPECT_EQ(
      Script("{$loader set_prefab (x (hat hood))} {$loader get (categories 2 desired_outfit)}"),
      Symbol("cloak"));
  EXPECT_EQ(Script("{$loader find_outfit_index hair spikes}"), 2);
  EXPECT_EQ(Script("{$loader find_category_index shoes TRUE}"), -1);
  EXPECT_TRUE(Script("{== {$loader list_categories} ('' hat hair top)}").Bool());
  EXPECT_TRUE(
      Script("{== {$loader get (categories 2 list_outfits)} (tee vest cloak armour)}").Bool());
}

TEST_F(OutfitRulesTest, NamesThatResolveToNothingAreReportedAndChangeNothing) {
  mLoader.SetPrefab(Data("outfit (shoes clogs) (hat) 7"));
  mLoader.SetPrefab(nullptr);
  EXPECT_EQ(mWarnings.Take().size(), 4u);
  EXPECT_EQ(Shown(), "bare bob tee");

  mLoader.SetType("faulty");
  EXPECT_EQ(mWarnings.Take().size(), 3u);
  EXPECT_EQ(Shown(), "bare");
}

}  // namespace
