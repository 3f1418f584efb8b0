// What a player's character owns, and how it is dressed.

#include <algorithm>

#include "engine/char/composite/CompositeCharacter.h"
#include "engine/char/outfit/OutfitLoader.h"
#include "engine/os/BinStream.h"
#include "engine/system/SystemConfig.h"
#include "game/band/characters/TourCharLocal.h"

namespace {

constexpr int64_t kMaxMoney = 999'999'999;
/// Two empty names.
constexpr int kMinEntryBytes = 8;

int AddMoney(int total, int64_t amount) {
  return static_cast<int>(std::clamp(total + amount, -kMaxMoney, kMaxMoney));
}

/// Puts `entry` in the place of the one with the same key, or else at the end.
void PutEntry(DataArray* parent, const DataArrayPtr& entry) {
  const DataArray* old = parent->FindArray(entry->Sym(0), false);
  for (int i = 0; old && i < parent->Size(); ++i) {
    if (parent->Node(i).LiteralArray() != old) continue;
    parent->Node(i) = entry;
    return;
  }
  parent->Append(entry);
}

/// Null for a description whose gender has none.
const DataArray* WardrobeOf(const DataArray* description) {
  const DataArray* gender = description ? description->FindArray("gender", false) : nullptr;
  if (!gender || gender->Size() < 2) return nullptr;
  return FindSystemConfig("objects", "OutfitLoader", "types", Symbol(gender->Node(1).LiteralText()),
                          "category");
}

bool IsVariantOf(Symbol outfit, Symbol group) {
  return Contains(outfit.View(), MakeString("%s_", group));
}

}  // namespace

void TourCharLocal::SavePrefab(DataArray* out) const {
  for (const Symbol key : {"outfit", "skin_color_index", "eye_color_index", "eyebrow_color_index",
                           "tattoo_prefab", "weight", "height", "attitude", "gender"}) {
    if (const DataArray* entry = GetCharData()->FindArray(key, false)) out->Append(entry->Clone());
  }
}

// The closet

void TourCharLocal::Earn(int amount) {
  mMoney = AddMoney(mMoney, amount);
  SetDirty(true, kDirtySave | kDirtyUploadSec);
}

bool TourCharLocal::HasOutfit(Symbol category, Symbol outfit) const {
  return std::ranges::count(mCloset, OutfitId{category, GroupOf(category, outfit)}) > 0;
}

void TourCharLocal::BuyOutfit(Symbol category, Symbol outfit, int price) {
  mMoney = AddMoney(mMoney, -int64_t{price});
  mMoneySpent = AddMoney(mMoneySpent, price);
  mCloset.push_back({category, GroupOf(category, outfit)});
  SetDirty(true, kDirtySave);
}

// Dressing

TourCharLocal::OutfitPref& TourCharLocal::PrefOf(const OutfitId& id) {
  const auto found = std::ranges::find(mPrefs, id, &OutfitPref::id);
  if (found != mPrefs.end()) return *found;
  OutfitPref pref{id};
  for (int option = 0; option < kNumColors; ++option) {
    pref.colors[option] = CharDesc::OutfitColor(id.category, id.outfit, option);
  }
  return mPrefs.emplace_back(pref);
}

void TourCharLocal::Wear(const OutfitPref& pref) {
  DataArray* outfits = GetCharData()->FindArray("outfit", false);
  if (!outfits) return;
  const DataArrayPtr colors = DataArray::Of({Symbol("colors")});
  for (const int color : pref.colors) colors->Append(color);
  PutEntry(outfits, DataArray::Of({pref.id.category, pref.id.outfit, colors}));
}

void TourCharLocal::SelectOutfit(CompositeCharacter* character, Symbol category, Symbol outfit) {
  // The outfit that comes off keeps its colours for the next time.
  PrefOf({category, SelectedOutfit(category)});
  Wear(PrefOf({category, outfit}));
  SetDirty(true, kDirtySave);
  if (category == "hair" && mEyebrowsMatchHair) {
    SetLook(character, "eyebrow_color_index", OutfitColor(category, outfit, 0));
  }
  if (OutfitLoader* loader = character ? character->GetOutfitLoader() : nullptr) {
    loader->Select(category, outfit);
    loader->StartLoad(true);
  }
}

int TourCharLocal::OutfitColor(Symbol category, Symbol outfit, int option) const {
  const auto found = std::ranges::find(mPrefs, OutfitId{category, outfit}, &OutfitPref::id);
  const bool isKept = found != mPrefs.end() && option >= 0 && option < kNumColors;
  return isKept ? found->colors[option] : CharDesc::OutfitColor(category, outfit, option);
}

void TourCharLocal::SetOutfitColor(CompositeCharacter* character, Symbol category, Symbol outfit,
                                   int option, int color) {
  if (option < 0 || option >= kNumColors) return;
  OutfitPref& pref = PrefOf({category, outfit});
  pref.colors[option] = color;
  SetDirty(true, kDirtySave);
  if (outfit != SelectedOutfit(category)) return;
  Wear(pref);
  if (character) character->SetOutfitColor(category, option, color);
  if (category == "hair" && option == 0 && mEyebrowsMatchHair) {
    SetLook(character, "eyebrow_color_index", color);
  }
}

DataNode TourCharLocal::Look(Symbol key) const {
  const DataArray* entry = GetCharData()->FindArray(key, false);
  return entry && entry->Size() > 1 ? entry->Node(1) : DataNode();
}

void TourCharLocal::SetLook(CompositeCharacter* character, Symbol key, const DataNode& value) {
  PutEntry(GetCharData(), DataArray::Of({key, value}));
  SetDirty(true, kDirtySave);
  if (!character) return;
  ConfigureChar(character);
  if (key == "height" || key == "weight") character->SyncObjects();
}

// Groups of outfits

std::vector<Symbol> TourCharLocal::OutfitsContaining(Symbol category, std::string_view part) const {
  std::vector<Symbol> names;
  for (const DataNode& entry : OutfitCategories()->FindArray(category, "outfits")->Nodes(1)) {
    const Symbol name = entry.Array()->Sym(0);
    if (Contains(name.View(), part)) names.push_back(name);
  }
  return names;
}

/// Each group starts with its first variant, or with the one that is being worn.
void TourCharLocal::ResetGroups() {
  mGroups.clear();
  const DataArray* wardrobe = Valid() ? WardrobeOf(GetCharData()) : nullptr;
  if (!wardrobe) return;
  for (const DataNode& node : wardrobe->Nodes(1)) {
    const Symbol category = node.Array()->Sym(0);
    const DataArray* groups = node.Array()->FindArray("groups", false);
    if (!groups) continue;
    OutfitGroup& record = mGroups.emplace_back(OutfitGroup{category});
    for (const DataNode& entry : groups->Nodes(1)) {
      const Symbol group = entry.Array()->Sym(0);
      const std::vector<Symbol> variants = OutfitsContaining(category, MakeString("%s_", group));
      record.choices.push_back({group, variants.empty() ? group : variants.front()});
    }
    SetGroupOutfit(category, SelectedOutfit(category));
  }
}

const TourCharLocal::OutfitGroup* TourCharLocal::FindOutfitGroup(Symbol category) const {
  const auto found = std::ranges::find(mGroups, category, &OutfitGroup::category);
  return found == mGroups.end() ? nullptr : &*found;
}

Symbol TourCharLocal::GroupOf(Symbol category, Symbol outfit) const {
  if (const OutfitGroup* record = FindOutfitGroup(category)) {
    for (const OutfitGroup::Choice& choice : record->choices) {
      if (IsVariantOf(outfit, choice.group)) return choice.group;
    }
  }
  return outfit;
}

Symbol TourCharLocal::SelectedOutfitGroup(Symbol category) const {
  return GroupOf(category, SelectedOutfit(category));
}

bool TourCharLocal::HasGroupSelection(Symbol category, Symbol group) const {
  return FindOutfitGroup(category) && OutfitsContaining(category, group.View()).size() >= 2;
}

void TourCharLocal::SelectOutfitGroup(CompositeCharacter* character, Symbol category,
                                      Symbol group) {
  const OutfitGroup* record = FindOutfitGroup(category);
  if (!record) return;
  const auto choice = std::ranges::find(record->choices, group, &OutfitGroup::Choice::group);
  if (choice != record->choices.end()) SelectOutfit(character, category, choice->variant);
}

void TourCharLocal::SetGroupOutfit(Symbol category, Symbol outfit) {
  const auto record = std::ranges::find(mGroups, category, &OutfitGroup::category);
  if (record == mGroups.end()) return;
  const auto choice =
      std::ranges::find(record->choices, GroupOf(category, outfit), &OutfitGroup::Choice::group);
  if (choice != record->choices.end()) choice->variant = outfit;
}

// The record

void TourCharLocal::SaveCloset(BinStream& out) const {
  const auto saveIds = [&out](const std::vector<OutfitId>& ids) {
    out << static_cast<int32_t>(ids.size());
    for (const OutfitId& id : ids) out << id.category << id.outfit;
  };
  std::vector<OutfitId> variants;
  for (const OutfitGroup& record : mGroups) {
    for (const auto& choice : record.choices) variants.push_back({record.category, choice.variant});
  }
  out << mMoneySpent;
  saveIds(mCloset);
  saveIds(variants);
  out << static_cast<int32_t>(mPrefs.size());
  for (const OutfitPref& pref : mPrefs) {
    out << pref.id.category << pref.id.outfit;
    for (const int color : pref.colors) out << color;
  }
}

void TourCharLocal::LoadCloset(BinStream& in) {
  const auto loadIds = [&in] {
    std::vector<OutfitId> ids(in.ReadCount(kMinEntryBytes));
    for (OutfitId& id : ids) in >> id.category >> id.outfit;
    return ids;
  };
  in >> mMoneySpent;
  mCloset = loadIds();
  for (const OutfitId& variant : loadIds()) SetGroupOutfit(variant.category, variant.outfit);
  mPrefs.resize(in.ReadCount(kMinEntryBytes));
  for (OutfitPref& pref : mPrefs) {
    in >> pref.id.category >> pref.id.outfit;
    for (int& color : pref.colors) in >> color;
  }
}
