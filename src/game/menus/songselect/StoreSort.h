#pragma once

#include "engine/obj/Object.h"

class Offer;

/// One order of a list of offers, and the groups that it falls into. Its OfferProvider owns it. The
/// definition is its script type:
///
///   (by_year
///     (cmp_song_to_song ($a $b) ...)  ; negative when $a comes first
///     (browser_group ($offer) ...))   ; the header that the offer stands under
///
/// Comparisons can use {$this compare_text a b}, which gives the alphabetical order, and
/// {$this first_difference order ...}, which gives the first of its arguments that is not 0.
class StoreSort : public Vtn::Object {
 public:
  explicit StoreSort(DataArray* definition) { SetTypeDef(definition); }

  DataNode Handle(DataArray* msg, bool warn) override;

  Symbol SortName() const { return Type(); }
  /// Before each sorting.
  void Init();
  /// 0 when no handler takes that pair of types.
  float Compare(Offer& a, Offer& b);

  bool HasScript(Symbol name) const { return TypeDef()->FindArray(name, false) != nullptr; }
  /// The unhandled value when there is no such script.
  DataNode Run(Symbol script, Offer& offer);
  /// The result as a symbol; empty when there is no such script.
  Symbol RunForSymbol(Symbol script, Offer& offer);

 private:
  Symbol HandlerFor(const Offer& a, const Offer& b);
  DataNode OnFirstDifference(DataArray* msg) const;

  // The last handler's name, since a list is mostly of one type.
  std::pair<Symbol, Symbol> mLastTypes;
  Symbol mLastHandler;
};
