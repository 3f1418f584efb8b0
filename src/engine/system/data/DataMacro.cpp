#include "engine/system/data/DataMacro.h"

#include <unordered_map>

namespace {

struct Macro {
  DataArrayPtr value;
  int64_t order = 0;  ///< Grows with each definition.
};

std::unordered_map<Symbol, Macro>& Macros() {
  static std::unordered_map<Symbol, Macro> sMacros;
  return sMacros;
}

bool StandsFor(const DataArray* macro, int value) {
  return macro->Size() > 0 && macro->Type(0) == kDataInt && macro->Int(0) == value;
}

}  // namespace

DataArray* DataGetMacro(Symbol name) {
  const auto found = Macros().find(name);
  return found == Macros().end() ? nullptr : found->second.value.Get();
}

void DataSetMacro(Symbol name, DataArray* value) {
  static int64_t sDefinitions = 0;
  if (value) {
    Macros()[name] = {value, ++sDefinitions};
  } else {
    Macros().erase(name);
  }
}

Symbol DataGetMacroByInt(int value, std::string_view prefix) {
  Symbol first;
  int64_t firstOrder = INT64_MAX;
  for (const auto& [name, macro] : Macros()) {
    if (macro.order < firstOrder && name.View().starts_with(prefix) &&
        StandsFor(macro.value, value)) {
      first = name;
      firstOrder = macro.order;
    }
  }
  return first;
}

void DataClearMacros() { Macros().clear(); }

struct DataMacroScope::Saved {
  std::unordered_map<Symbol, Macro> macros = Macros();
};

DataMacroScope::DataMacroScope() : mSaved(std::make_unique<Saved>()) {}

DataMacroScope::~DataMacroScope() { Macros() = std::move(mSaved->macros); }
