#include "game/menus/outfits/Shop.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/system/SystemConfig.h"
#include "game/menus/outfits/OutfitProvider.h"

Shop* TheShop = nullptr;

Shop::Shop() {
  TheShop = this;
  SetName("shop", ObjectDir::sMainDir);
  for (const DataNode& type : SystemConfig("objects", "OutfitLoader", "types")->Nodes(1)) {
    for (const DataNode& category : type.Array()->FindArray("category")->Nodes(1)) {
      AddProviders(type.Array()->Sym(0), category.Array());
    }
  }
}

Shop::~Shop() { TheShop = nullptr; }

void Shop::AddProviders(Symbol gender, DataArray* category) {
  mProviders.push_back(std::make_unique<OutfitProvider>(gender, category, category->Sym(0)));
  const DataArray* shelves = category->FindArray("shop_categories", false);
  for (int i = 1; shelves && i < shelves->Size(); ++i) {
    mProviders.push_back(std::make_unique<OutfitProvider>(gender, category, shelves->Sym(i)));
  }
}

DataNode Shop::Handle(DataArray* msg, bool warn) {
  static const MessageTable<Shop> kMessages{
      {"find_token", &Shop::FindToken},
      {"find_provider",
       [](Shop& self, Symbol gender, const DataNode& category) {
         return self.FindProvider(gender, category.ForceSym());
       }},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

OutfitProvider* Shop::FindProvider(Symbol gender, Symbol category) const {
  for (const auto& provider : mProviders) {
    if (provider->Gender() == gender && provider->Category() == category) return provider.get();
  }
  return nullptr;
}

Symbol Shop::FindToken(Symbol gender, Symbol category, Symbol outfit) const {
  for (const Symbol list : {"outfits", "groups"}) {
    const DataArray* entry = FindSystemConfig("objects", "OutfitLoader", "types", gender,
                                              "category", category, list, outfit);
    if (entry) return entry->FindOr("ui_name", outfit);
  }
  return outfit;
}
