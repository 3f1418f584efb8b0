#include "engine/system/data/DataContext.h"

#include <unordered_map>
#include <vector>

#include "engine/obj/ObjectDir.h"

namespace {

struct NamedVariable : DataNode {
  Symbol name;
};

/// Never destroyed, since nodes in statics may point into it.
std::unordered_map<Symbol, NamedVariable>& Variables() {
  static auto* const sVariables = new std::unordered_map<Symbol, NamedVariable>;
  return *sVariables;
}

struct SavedValue {
  DataNode* variable = nullptr;  ///< Null while the value is an argument that waits to be bound.
  DataNode value;
};

constinit std::vector<SavedValue> sSaved;

DataNode& ThisVariable() {
  static DataNode& sThis = DataVariable("this");
  return sThis;
}

}  // namespace

DataNode& DataVariable(Symbol name) {
  NamedVariable& variable = Variables()[name];
  variable.name = name;
  return variable;
}

Symbol DataVarName(const DataNode* variable) {
  return static_cast<const NamedVariable*>(variable)->name;
}

void DataClearVariables() {
  for (auto& [name, variable] : Variables()) static_cast<DataNode&>(variable) = 0;
}

DataVarScope::DataVarScope() : mBase(sSaved.size()) {}

DataVarScope::~DataVarScope() {
  for (; sSaved.size() > mBase; sSaved.pop_back()) {
    SavedValue& saved = sSaved.back();
    if (saved.variable) *saved.variable = std::move(saved.value);
  }
}

void DataVarScope::Save(DataNode& variable) { sSaved.push_back({&variable, variable}); }

void DataVarScope::Set(DataNode& variable, DataNode value) {
  sSaved.push_back({&variable, std::exchange(variable, std::move(value))});
}

void DataVarScope::Bind(const DataArray* parameters, const DataArray* args, int firstArg) {
  const size_t base = sSaved.size();
  const int count = parameters->Size();
  for (int i = firstArg; i < firstArg + count; ++i) {
    sSaved.push_back({nullptr, args && i < args->Size() ? args->Evaluate(i) : DataNode()});
  }
  for (int i = 0; i < count; ++i) {
    SavedValue& saved = sSaved[base + i];
    saved.variable = &parameters->Var(i);
    std::swap(*saved.variable, saved.value);
  }
}

Vtn::Object* DataThis() {
  const DataNode& self = ThisVariable();
  return self.Type() == kDataObject ? self.GetObj() : nullptr;
}

Vtn::Object* DataSetThis(Vtn::Object* object) {
  Vtn::Object* previous = DataThis();
  ThisVariable() = object;
  return previous;
}

DataThisScope::DataThisScope(Vtn::Object* object) { mScope.Set(ThisVariable(), object); }

DataThisScope::~DataThisScope() = default;

ObjectDir* DataDir() {
  Vtn::Object* self = DataThis();
  ObjectDir* dir = self ? self->DataDir() : nullptr;
  return dir ? dir : ObjectDir::sMainDir;
}

Vtn::Object* DataFindObject(std::string_view name) {
  ObjectDir* dir = DataDir();
  return dir && !name.empty() ? dir->FindObject(name, true) : nullptr;
}
