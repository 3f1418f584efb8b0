#include "engine/char/composite/CharDesc.h"

#include <algorithm>
#include <bit>

#include "engine/char/composite/CompositeCharacter.h"
#include "engine/char/outfit/OutfitLoader.h"
#include "engine/obj/MessageTable.h"
#include "engine/system/Debug.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataRestricted.h"

namespace {

int LiteralInt(const DataArray* entry, int index) {
  return entry && index < entry->Size() && entry->Type(index) == kDataInt ? entry->Int(index) : 0;
}

/// The position, from `start` on, of the first entry of `list` that has this name; 0 for none.
int IndexOfEntry(const DataArray* list, Symbol name, int start = 1) {
  for (int i = start; i < list->Size(); ++i) {
    if (list->Array(i)->Sym(0) == name) return i;
  }
  return 0;
}

}  // namespace

DataNode CharDesc::Handle(DataArray* msg, bool warn) {
  static const MessageTable<CharDesc> kMessages{
      {"get_char_name", &CharDesc::CharName},
      {"get_char_data", &CharDesc::mData},
      {"get_gender", &CharDesc::GetGender},
      {"selected_outfit", &CharDesc::SelectedOutfit},
      {"configure_char", &CharDesc::ConfigureChar},
      {"configure_outfit_color", &CharDesc::ConfigureOutfitColor},
  };
  return kMessages.Dispatch<>(*this, msg, warn);
}

const DataArray* CharDesc::Required(const DataArray* parent, Symbol key) const {
  const DataArray* entry = parent ? parent->FindArray(key, false) : nullptr;
  if (entry && entry->Size() > 1) return entry;
  Warn("The description of the character \"%s\" has no %s", DebugName(), key);
  return nullptr;
}

Symbol CharDesc::SymbolOf(Symbol key) const {
  const DataArray* entry = Required(mData, key);
  return entry ? entry->Node(1).LiteralText() : Symbol();
}

int CharDesc::IntOf(Symbol key) const { return LiteralInt(Required(mData, key), 1); }

float CharDesc::FloatOf(Symbol key) const {
  const DataArray* entry = Required(mData, key);
  return entry && entry->Type(1) == kDataFloat ? entry->Float(1) : LiteralInt(entry, 1);
}

bool CharDesc::Valid() const {
  if (!mData || !DataIsPlain(mData.Get())) return false;
  const DataArray* flag = mData->FindArray("valid", false);
  return !flag || LiteralInt(flag, 1) != 0;
}

Symbol CharDesc::SelectedOutfit(Symbol category) const {
  const DataArray* outfits = Required(mData, "outfit");
  const DataArray* entry = outfits ? Required(outfits, category) : nullptr;
  return entry ? entry->Node(1).LiteralText() : Symbol();
}

int CharDesc::OutfitColor(Symbol category, Symbol, int which) const {
  const DataArray* outfits = Required(mData, "outfit");
  const DataArray* entry = outfits ? Required(outfits, category) : nullptr;
  return entry && which >= 0 ? LiteralInt(entry->FindArray("colors", false), which + 1) : 0;
}

void CharDesc::ConfigureChar(CompositeCharacter* character) {
  if (!character) return;
  // A subclass may rewrite the description as it hears of each outfit.
  const DataArrayPtr outfits = mData ? mData->FindArray("outfit", false) : nullptr;
  if (!outfits) Warn("The description of the character \"%s\" has no outfit", DebugName());
  for (int i = 1; outfits && i < outfits->Size(); ++i) {
    const DataArray* entry = outfits->Node(i).LiteralArray();
    if (!entry || entry->Size() < 2) {
      Warn("The description of the character \"%s\" has a malformed outfit", DebugName());
      continue;
    }
    const Symbol category = entry->Node(0).LiteralText();
    const Symbol outfit = entry->Node(1).LiteralText();
    UpdatePref(character, category, outfit);
    ApplyOutfitColors(*character, category, outfit);
  }
  character->SetSkinColor(SkinColor());
  character->SetEyeColor(EyeColor());
  character->SetEyebrowColor(EyebrowColor());
  // Exactly one attitude, and no other bit of the character's state.
  character->SetAttitude(kCharRocker << GetAttitudeIndex(GetAttitude()));
  character->SetWeight(Limit(Weight(), 0, 1));
  character->SetHeight(Limit(Height(), 0, 1));
  character->SetTattooPrefab(TattooPrefab());
}

void CharDesc::UpdatePref(CompositeCharacter* character, Symbol category, Symbol outfit) {
  if (OutfitLoader* loader = character->GetOutfitLoader()) loader->Select(category, outfit);
}

void CharDesc::ConfigureOutfitColor(CompositeCharacter* character, Symbol category) {
  if (!character) return;
  ApplyOutfitColors(*character, category, SelectedOutfit(category));
  if (category == "heads") {
    character->SetEyeColor(EyeColor());
    character->SetEyebrowColor(EyebrowColor());
  }
}

void CharDesc::ApplyOutfitColors(CompositeCharacter& character, Symbol category,
                                 Symbol outfit) const {
  for (const int which : {0, 1}) {
    character.SetOutfitColor(category, which, OutfitColor(category, outfit, which));
  }
}

DataArray* CharDesc::OutfitCategories() const {
  return SystemConfig("objects", "OutfitLoader", "types", GetGender(), "category");
}

DataArrayPtr CharDesc::TattooPrefabNames() const {
  return SystemConfig("characters", GetGender(), "tattoos")->Array(1);
}

int CharDesc::GetCategoryIndex(Symbol category) const {
  return IndexOfEntry(OutfitCategories(), category);
}

int CharDesc::GetOutfitIndex(Symbol category, Symbol outfit, int start) const {
  const DataArray* categories = OutfitCategories();
  for (int at = std::max(start, 1); (at = IndexOfEntry(categories, category, at)) != 0; ++at) {
    if (const int index = IndexOfEntry(categories->Array(at)->FindArray("outfits"), outfit)) {
      return index;
    }
  }
  return 0;
}

int CharDesc::GetTattooPrefabIndex(Symbol tattoo) const {
  const DataArrayPtr names = TattooPrefabNames();
  for (int i = 0; i < names->Size(); ++i) {
    if (names->Sym(i) == tattoo) return i;
  }
  return 0;
}

int CharDesc::GetAttitudeIndex(int attitude) {
  const unsigned flags = attitude >> 8 & 0xF;
  return flags ? std::countr_zero(flags) : 0;
}

int CharDesc::GetHeightIndex(float height) {
  int index = 0;
  for (const float bound : {0.25f, 0.5f, 0.75f, 1.0f}) index += !(height < bound);
  return index;
}
