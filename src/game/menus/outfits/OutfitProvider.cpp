#include "game/menus/outfits/OutfitProvider.h"

#include <algorithm>

#include "engine/char/outfit/OutfitLoader.h"
#include "engine/obj/MessageTable.h"
#include "engine/system/Locale.h"
#include "game/band/characters/TourCharLocal.h"

namespace {

constexpr size_t kExpectedOutfits = 200;

bool OutfitCmp(const OutfitProvider::Outfit& a, const OutfitProvider::Outfit& b) {
  if (a.cost != b.cost) return a.cost < b.cost;
  return CompareNoCase(Localize(a.name), Localize(b.name)) < 0;
}

}  // namespace

OutfitProvider::OutfitProvider(Symbol gender, DataArray* categoryData, Symbol category)
    : mGender(gender), mCategory(category), mCategoryData(categoryData) {
  mOutfits.reserve(kExpectedOutfits);
}

DataNode OutfitProvider::Handle(DataArray* msg, bool warn) {
  static const MessageTable<OutfitProvider> kMessages{
      {"has_outfits", [](OutfitProvider& self) { return self.NumData() > 0; }},
      {"cost", &OutfitProvider::Cost},
      {"token", &OutfitProvider::Token},
      {"is_closet_category", &OutfitProvider::IsClosetCategory},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

String OutfitProvider::Text(int, int data, Symbol) const {
  if (mOutfits.empty()) return "none";
  return mShowText ? String(Localize(mOutfits[data].token)) : String();
}

Symbol OutfitProvider::State(int, int data, Symbol state) const {
  static const Symbol kDisabled("disabled");
  return mOutfits[data].enabled ? state : kDisabled;
}

OutfitProvider::Outfit OutfitProvider::Listed(Symbol outfit) const {
  const int index = DataIndex(outfit);
  return index < 0 ? Outfit{outfit, outfit} : mOutfits[index];
}

void OutfitProvider::SetOutfits(Symbol genre, const TourCharLocal* tourChar, bool closet,
                                bool creator) {
  mOutfits.clear();
  if (!tourChar) return;
  const Visit visit{*tourChar, genre, closet, creator};
  const DataArray* outfits = mCategoryData->FindArray("outfits");
  if (const DataArray* groups = mCategoryData->FindArray("groups", false)) {
    ListGroups(groups, visit);
  } else {
    ListOutfits(outfits, visit);
  }
  if (mCategoryData->FindOr("sort", true)) std::ranges::sort(mOutfits, OutfitCmp);
}

void OutfitProvider::ListGroups(const DataArray* groups, const Visit& visit) {
  for (const DataNode& node : groups->Nodes(1)) {
    const Symbol name = node.Array()->Sym(0);
    const int cost = node.Array()->FindOr("cost", 0);
    const bool owned = visit.customer.HasOutfit(mCategory, name);
    if (owned || (!visit.closet && cost != 0)) {
      mOutfits.push_back({name, name, owned || visit.customer.Money() >= cost, cost});
    }
  }
}

void OutfitProvider::ListOutfits(const DataArray* outfits, const Visit& visit) {
  const Symbol none = NoneOutfit().Null() ? Symbol(OutfitLoader::kNoneName) : NoneOutfit();
  const bool freeOnesAreLocked = !visit.creator && mCategoryData->FindOr("has_unlocks", false);
  const String prefix = NamePrefix(visit.customer);
  for (const DataNode& node : outfits->Nodes(1)) {
    const DataArrayPtr entry = node.Array();
    if (!IsStocked(entry, visit)) continue;
    const Symbol name = entry->Sym(0);
    const int cost = entry->FindOr("cost", 0);
    const bool owned = visit.customer.HasOutfit(mCategory, name);
    const bool fits = name.View().starts_with(prefix) || !entry->FindOr("filter", true);
    const bool offered = name == none ? OffersNone(visit) : fits && (owned || !visit.closet);
    if (!offered || (cost == 0 && freeOnesAreLocked && !owned)) continue;
    const bool enabled = visit.creator || owned || visit.customer.Money() >= cost;
    mOutfits.push_back({name, entry->FindOr("ui_name", name), enabled, cost});
  }
}

bool OutfitProvider::IsStocked(const DataArray* entry, const Visit& visit) const {
  return !entry->FindOr("exclude", false) &&
         entry->FindOr("shop_category", CharCategory()) == mCategory &&
         (!visit.creator || entry->FindOr("creator", true)) &&
         (visit.genre.Null() || entry->FindOr("genre", Symbol()) == visit.genre);
}

/// Clothes come off in the closet; the shop only cuts hair.
bool OutfitProvider::OffersNone(const Visit& visit) const {
  return mCategoryData->FindOr("allow_none", true) &&
         (visit.closet || visit.creator || !IsClosetCategory() || mCategory == "hair" ||
          mCategory == "facehair");
}

String OutfitProvider::NamePrefix(const TourCharLocal& customer) const {
  const Symbol filter = mCategoryData->FindOr("filter", Symbol());
  if (filter.Null()) return {};
  return MakeString(filter == "heads" ? "%s_" : "%s", customer.SelectedOutfit(filter));
}
