#include "engine/system/data/DataFunc.h"

#include <unordered_map>

#include "engine/system/Debug.h"
#include "engine/system/data/DataContext.h"
#include "engine/system/data/DataMacro.h"
#include "engine/system/script/Builtins.h"
#include "engine/system/script/DataRun.h"

namespace {

using FuncTable = std::unordered_map<Symbol, DataFunc>;

FuncTable& Builtins() {
  static FuncTable sTable;
  return sTable;
}

FuncTable& Registered() {
  static FuncTable sTable;
  return sTable;
}

DataFunc Find(const FuncTable& table, Symbol name) {
  const auto found = table.find(name);
  return found == table.end() ? nullptr : found->second;
}

}  // namespace

void DataInit() {
  DataSetMacro("TRUE", DataArray::Of({true}));
  DataSetMacro("FALSE", DataArray::Of({false}));
  DataSetMacro("kDataUnhandled", DataArray::Of({DataNode::Unhandled()}));
  RegisterArrayFuncs();
  RegisterControlFuncs();
  RegisterMathFuncs();
  RegisterObjectFuncs();
  RegisterSystemFuncs();
  RegisterTextFuncs();
}

void DataTerminate() {
  DataClearVariables();
  DataClearMacros();
  Builtins().clear();
  Registered().clear();
}

void DataRegisterBuiltins(std::initializer_list<DataFuncEntry> entries) {
  for (const DataFuncEntry& entry : entries) Builtins()[entry.name] = entry.func;
}

void DataRegisterFunc(Symbol name, DataFunc func) {
  if (DataFindBuiltin(name)) Warn("The function %s is hidden by the language's own", name);
  Registered()[name] = func;
}

void DataRegisterFuncs(std::initializer_list<DataFuncEntry> entries) {
  for (const DataFuncEntry& entry : entries) DataRegisterFunc(entry.name, entry.func);
}

void DataUnregisterFunc(Symbol name) { Registered().erase(name); }

DataFunc DataFindBuiltin(Symbol name) { return name.Null() ? nullptr : Find(Builtins(), name); }

DataFunc DataFindFunc(Symbol name) {
  const DataFunc builtin = DataFindBuiltin(name);
  return builtin ? builtin : Find(Registered(), name);
}

Symbol DataFuncName(DataFunc func) {
  Symbol first;
  for (const FuncTable* table : {&Builtins(), &Registered()}) {
    for (const auto& [name, candidate] : *table) {
      if (candidate == func && (first.Null() || name < first)) first = name;
    }
  }
  return first;
}
