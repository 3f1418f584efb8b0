#pragma once

#include <set>
#include <vector>

#include "engine/obj/Object.h"

class RndOverlay;

/// Tunes the numbers of a piece of script data while the game runs. Scripts know it as "paramedit",
/// and it shows the current item in the overlay of that name. The renderer owns it.
///
/// A set is `(TITLE ITEM...)`, and an item is
/// `(LABEL VALUE (range LOW HIGH) (step STEP) (desc TEXT) (type bool))` with all options optional.
class ParamEdit : public virtual Vtn::Object {
 public:
  ParamEdit();

  DataNode Handle(DataArray* msg, bool warn) override;

 private:
  enum class Kind { kBool, kInt, kFloat, kOther };

  struct ChangedSet {
    DataArrayPtr set;
    std::set<int> items;
  };

  Kind IdxType(int index) const;
  void Edit(DataArrayPtr set, std::optional<DataArrayPtr> command);
  void SelectItem(int index);
  void Scroll(int delta);
  void ScaleStep(float factor);
  void Increment(float count);
  DataNode Incremented(const DataArray* item, float count) const;
  void RecordChange();
  void PrintChanges();
  String ValueText(const DataArray* item) const;
  void ShowTxt();

  RndOverlay* mOverlay = nullptr;
  /// Null when no set is open.
  DataArrayPtr mSet;
  /// Runs after each change. May be null.
  DataArrayPtr mCommand;
  int mItem = 1;
  float mStep = 1;
  /// In the order in which the sets were first changed.
  std::vector<ChangedSet> mChanged;
};
