#pragma once

#include <memory>
#include <vector>

#include "engine/obj/Object.h"

class OutfitProvider;

/// The lists of outfits: one for each gender's categories and shop categories. The front end's root
/// panel owns it, and scripts know it as "shop".
class Shop : public Vtn::Object {
 public:
  Shop();
  ~Shop() override;

  DataNode Handle(DataArray* msg, bool warn) override;

  /// Null when there is none.
  OutfitProvider* FindProvider(Symbol gender, Symbol category) const;
  /// The text that names an outfit or a group. One that has no "ui_name" is its own token.
  Symbol FindToken(Symbol gender, Symbol category, Symbol outfit) const;

 private:
  void AddProviders(Symbol gender, DataArray* category);

  std::vector<std::unique_ptr<OutfitProvider>> mProviders;
};

extern Shop* TheShop;
