#pragma once

#include <memory>
#include <string_view>

#include "engine/system/data/DataArray.h"

// Macros: names that the reader replaces with the elements of an array. Main thread only.

/// Null when no macro has that name.
DataArray* DataGetMacro(Symbol name);
/// A null value removes the macro.
void DataSetMacro(Symbol name, DataArray* value);
/// The first macro defined whose name starts with `prefix` and that stands for the integer; the
/// empty symbol when there is none.
Symbol DataGetMacroByInt(int value, std::string_view prefix);
void DataClearMacros();

/// Puts all macros back as they were when the scope ends.
class DataMacroScope {
 public:
  DataMacroScope();
  ~DataMacroScope();
  DataMacroScope(const DataMacroScope&) = delete;
  DataMacroScope& operator=(const DataMacroScope&) = delete;

 private:
  struct Saved;

  std::unique_ptr<Saved> mSaved;
};
