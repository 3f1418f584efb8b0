#pragma once

#include <vector>

#include "engine/math/Color.h"
#include "engine/obj/Object.h"

class RndDir;
class RndMat;

/// Where a list gets its rows. A list does not own its provider, and never asks it about a row that
/// it lacks.
///
/// `data` is the provider's own index of a row, and `showing` the row's place among those that are
/// not hidden. `slot` names a part of the row, from the "element" entry of the list's type.
class ListProvider {
 public:
  virtual ~ListProvider() = default;

  virtual int NumData() const = 0;
  /// A list is taking this provider. `dir` is the list's resource scene, or null if that is
  /// missing.
  virtual void InitData([[maybe_unused]] RndDir* dir) {}

  // What a row's slots hold

  /// Already localized.
  virtual String Text(int showing, int data, Symbol slot) const = 0;
  /// Null hides the slot's mesh.
  virtual RndMat* Mat(int showing, int data, Symbol slot) const = 0;
  /// The rows of a nested list.
  virtual ListProvider* Provider(int showing, int data, Symbol slot) const;
  /// Sets up the object of a slot of any other class.
  virtual void Custom(int showing, int data, Symbol slot, Vtn::Object* object) const;

  // What a row is

  /// The name by which scripts select it; the empty symbol by default.
  virtual Symbol DataSymbol(int data) const;
  /// -1 when no row has that name.
  virtual int DataIndex(Symbol symbol) const;
  /// An inactive row is drawn as "disabled", and scrolling passes it over.
  virtual bool IsActive([[maybe_unused]] int data) const { return true; }
  /// Asked only when a list takes the provider.
  virtual bool IsHidden([[maybe_unused]] int data) const { return false; }

  // How a row is drawn

  /// The component state whose colours it takes, given the list's own.
  virtual Symbol State(int showing, int data, Symbol componentState) const;
  /// Extra space after it.
  virtual float GapSize(int showing, int data, int selectedData) const;
  /// `color` arrives as the material's own. `rowState` is "normal", "highlight" or "disabled", and
  /// `def` the "element" entry, whose "colors" are the default.
  virtual void GetColor(Vtn::Color& color, int showing, int data, Symbol slot,
                        Symbol componentState, Symbol rowState, DataArray* def) const;
  /// From UIList::PreDraw, for each row in view.
  virtual void PreDraw([[maybe_unused]] int data) {}
};

/// The base of providers that scripts can hand to a list.
class ListProviderObject : public ListProvider, public virtual Vtn::Object {};

/// Serves an array of tokens, or of arrays that each begin with one. Its list owns it.
class DataProvider : public ListProvider {
 public:
  /// Element `first` is row 0.
  DataProvider(DataArray* array, int first);

  int NumData() const override;
  String Text(int showing, int data, Symbol slot) const override;
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }
  Symbol DataSymbol(int data) const override;
  bool IsActive(int data) const override;

  void Disable(Symbol symbol) { mDisabled.push_back(symbol); }

 private:
  DataArrayPtr mArray;
  int mFirst = 0;
  std::vector<Symbol> mDisabled;
};

/// What the object of a custom slot implements in order to fade with its row.
class ListAlphable {
 public:
  virtual ~ListAlphable() = default;
  virtual void SetAlpha(float alpha) = 0;
};
