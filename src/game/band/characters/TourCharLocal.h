#pragma once

#include <vector>

#include "game/band/characters/CharData.h"
#include "game/band/profile/TourSavable.h"

/// A character that the player has made, with its money and its closet. Its profile keeps it.
///
/// The description always says how it looks now. Whatever changes its looks also takes the loaded
/// character that shows it, which may be null.
class TourCharLocal : public CharData, public TourSavable {
 public:
  /// A category whose outfits come in groups of variants, which are named <group>_<variant>. A
  /// group is bought as a whole.
  struct OutfitGroup {
    struct Choice {
      Symbol group;
      Symbol variant;
    };

    Symbol category;
    std::vector<Choice> choices;
  };

  /// A new character, with a copy of the description.
  explicit TourCharLocal(const DataArray* description);
  explicit TourCharLocal(BinStream& in) : CharData(nullptr) { TourCharLocal::Load(in); }

  DataNode Handle(DataArray* msg, bool warn) override;
  void Save(BinStream& out) override;
  void Load(BinStream& in) override;
  /// What the online service keeps of it.
  void SaveDb(BinStream& out) { Save(out); }

  String CharName() const override { return mCharName; }
  void SetCharName(std::string_view name);
  int Money() const override { return mMoney; }
  Symbol Hometown() const override { return mHometown; }
  void SaveRemote(DataArray* out) const override;
  void SetTourWinDiff(ControllerType type, Difficulty difficulty) override;

  /// Appends the entries of its description that say how it looks.
  void SavePrefab(DataArray* out) const;

  // The closet

  void Earn(int amount);
  bool HasOutfit(Symbol category, Symbol outfit) const;
  /// Whether it has the money, and has the outfit already, are the caller's to check.
  void BuyOutfit(Symbol category, Symbol outfit, int price);

  // Dressing

  /// Starts to load the outfit, in the colours that it was last worn in.
  void SelectOutfit(CompositeCharacter* character, Symbol category, Symbol outfit);
  int OutfitColor(Symbol category, Symbol outfit, int option) const override;
  void SetOutfitColor(CompositeCharacter* character, Symbol category, Symbol outfit, int option,
                      int color);
  void SetEyebrowsMatchHair(bool match) { mEyebrowsMatchHair = match; }
  /// An entry of the description that is no outfit, such as "height" or "tattoo_prefab".
  DataNode Look(Symbol key) const;
  void SetLook(CompositeCharacter* character, Symbol key, const DataNode& value);

  // Groups of outfits

  /// The wardrobe's outfits of that category whose names contain `part`.
  std::vector<Symbol> OutfitsContaining(Symbol category, std::string_view part) const;
  /// Null for a category without groups.
  const OutfitGroup* FindOutfitGroup(Symbol category) const;
  /// In a category without groups, the outfit itself.
  Symbol SelectedOutfitGroup(Symbol category) const;
  /// Whether the group has variants to choose between.
  bool HasGroupSelection(Symbol category, Symbol group) const;
  /// Selects the variant that was last chosen.
  void SelectOutfitGroup(CompositeCharacter* character, Symbol category, Symbol group);
  void SetGroupOutfit(Symbol category, Symbol outfit);

 private:
  struct OutfitId {
    bool operator==(const OutfitId&) const = default;

    Symbol category;
    Symbol outfit;
  };

  static constexpr int kNumColors = 2;

  struct OutfitPref {
    OutfitId id;
    std::array<int, kNumColors> colors{};
  };

  /// The outfit itself when it belongs to none.
  Symbol GroupOf(Symbol category, Symbol outfit) const;
  void ResetGroups();
  /// A new one has the colours that the category is wearing.
  OutfitPref& PrefOf(const OutfitId& id);
  void Wear(const OutfitPref& pref);
  void SaveCloset(BinStream& out) const;
  void LoadCloset(BinStream& in);

  String mCharName;
  int mMoney = 0;
  int mMoneySpent = 0;
  Symbol mHometown;
  std::vector<OutfitId> mCloset;
  std::vector<OutfitPref> mPrefs;
  std::vector<OutfitGroup> mGroups;
  bool mEyebrowsMatchHair = false;
};
