#pragma once

#include <memory>
#include <vector>

#include "engine/ui/list/ListProvider.h"
#include "game/menus/songselect/StoreSort.h"

/// The base of lists of offers. It has the sorts to choose from, and knows the shortcuts by which
/// the player jumps through the list.
class OfferProvider : public virtual Vtn::Object {
 public:
  /// Each element of `sorts` after its key defines a StoreSort; there must be one at least.
  explicit OfferProvider(const DataArray* sorts);

  DataNode Handle(DataArray* msg, bool warn) override;

  std::vector<Symbol> GetSorts() const;
  StoreSort& CurrentSort() const { return *mSorts[mCurrentSort]; }
  /// Ignores a name that no sort has.
  void SetSort(Symbol name);
  void NextSort();
  /// Goes back to the first sort without applying it.
  void ResetSort() { mCurrentSort = 0; }

  /// The sort's "shortcut_groups", or else those that occur.
  std::vector<Symbol> GetShortcuts() const;
  /// Those that lead to something that can be chosen.
  std::vector<Symbol> GetActiveShortcuts() const;
  virtual bool AllowActiveShortcut(Symbol) const { return true; }
  /// In the order in which they first occur.
  virtual std::vector<Symbol> GetRepresentedShortcuts() const = 0;

 protected:
  virtual void ApplySort() = 0;
  bool SortCmp(Offer& a, Offer& b) const { return CurrentSort().Compare(a, b) < 0; }

 private:
  DataArrayPtr OnShortcutGroups() const;

  std::vector<std::unique_ptr<StoreSort>> mSorts;
  size_t mCurrentSort = 0;
};

/// Lists tokens of an OfferProvider, as they were when a list last took this provider.
class OfferTokenProvider : public ListProviderObject {
 public:
  explicit OfferTokenProvider(const OfferProvider& owner) : mOwner(owner) {}

  int NumData() const override { return static_cast<int>(mTokens.size()); }
  Symbol DataSymbol(int data) const override { return mTokens[data]; }
  String Text(int showing, int data, Symbol slot) const override;
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }

 protected:
  const OfferProvider& mOwner;
  std::vector<Symbol> mTokens;
};

/// The names of the sorts.
class SortProvider : public OfferTokenProvider {
 public:
  using OfferTokenProvider::OfferTokenProvider;
  void InitData(RndDir*) override { mTokens = mOwner.GetSorts(); }
};

/// The shortcuts of the current sort.
class GroupProvider : public OfferTokenProvider {
 public:
  using OfferTokenProvider::OfferTokenProvider;
  void InitData(RndDir*) override;
  bool IsActive(int data) const override;

 private:
  std::vector<Symbol> mActive;
};
