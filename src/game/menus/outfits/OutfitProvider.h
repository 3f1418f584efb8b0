#pragma once

#include <vector>

#include "engine/ui/list/ListProvider.h"

class TourCharLocal;

/// The outfits of one gender and category that a screen offers, with their prices. The shop owns
/// it; docs/creator.md lists what it reads from the wardrobe.
class OutfitProvider : public ListProviderObject {
 public:
  struct Outfit {
    Symbol name;
    Symbol token;
    bool enabled = false;  ///< The player owns it or can pay for it.
    int cost = 0;
  };

  /// `category` is that of `categoryData`, or one of its "shop_categories".
  OutfitProvider(Symbol gender, DataArray* categoryData, Symbol category);

  DataNode Handle(DataArray* msg, bool warn) override;

  int NumData() const override { return static_cast<int>(mOutfits.size()); }
  Symbol DataSymbol(int data) const override { return mOutfits[data].name; }
  String Text(int, int data, Symbol) const override;
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }
  Symbol State(int, int data, Symbol state) const override;

  Symbol Gender() const { return mGender; }
  Symbol Category() const { return mCategory; }
  Symbol CharCategory() const { return mCategoryData->Sym(0); }
  bool IsClosetCategory() const { return mCategoryData->Find<bool>("closet"); }
  /// Empty unless the category names one.
  Symbol NoneOutfit() const { return mCategoryData->FindOr("none", Symbol()); }
  String CamBaseName() const { return mCategoryData->FindOr("cam", String(mCategory.View())); }

  /// Lists what the closet, the creator or else the shop offers. An empty genre stands for all.
  void SetOutfits(Symbol genre, const TourCharLocal* tourChar, bool closet, bool creator);
  void SetShowText(bool show) { mShowText = show; }
  /// An outfit that is not listed costs nothing and is its own token.
  int Cost(Symbol outfit) const { return Listed(outfit).cost; }
  Symbol Token(Symbol outfit) const { return Listed(outfit).token; }

 private:
  /// Who is looking at the list, and where.
  struct Visit {
    const TourCharLocal& customer;
    Symbol genre;
    bool closet = false;
    bool creator = false;
  };

  Outfit Listed(Symbol outfit) const;
  void ListGroups(const DataArray* groups, const Visit& visit);
  void ListOutfits(const DataArray* outfits, const Visit& visit);
  /// Whatever its price and whoever owns it.
  bool IsStocked(const DataArray* entry, const Visit& visit) const;
  bool OffersNone(const Visit& visit) const;
  String NamePrefix(const TourCharLocal& customer) const;

  Symbol mGender;
  Symbol mCategory;
  DataArrayPtr mCategoryData;
  bool mShowText = false;
  std::vector<Outfit> mOutfits;
};
