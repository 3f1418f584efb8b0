#pragma once

#include "engine/system/data/DataArray.h"

class ObjectDir;
namespace Vtn {
class Object;
}

// What a running script sees: its variables, its object, and the directory where it finds other
// objects by name. Scripts run on the main thread only.

/// The variable `$name`, 0 until it is set. The reference stays valid as long as the process.
DataNode& DataVariable(Symbol name);
/// The name of a variable that DataVariable gave.
Symbol DataVarName(const DataNode* variable);
void DataClearVariables();

/// Puts variables back as they were when the scope ends. This is what makes a variable local.
class DataVarScope {
 public:
  DataVarScope();
  explicit DataVarScope(DataNode& variable) : DataVarScope() { Save(variable); }
  ~DataVarScope();
  DataVarScope(const DataVarScope&) = delete;
  DataVarScope& operator=(const DataVarScope&) = delete;

  void Save(DataNode& variable);
  void Set(DataNode& variable, DataNode value);

  /// Gives the variables of `parameters` the values of `args` from `firstArg` on, or 0 where those
  /// run out. All the values are taken before any variable changes.
  void Bind(const DataArray* parameters, const DataArray* args, int firstArg);

 private:
  size_t mBase = 0;  ///< Where this scope starts in the stack of saved values.
};

/// The object that the running script belongs to, `$this`; null if none or if it has been deleted.
Vtn::Object* DataThis();
/// Returns the previous one.
Vtn::Object* DataSetThis(Vtn::Object* object);

/// Makes an object `$this` until the end of the scope.
class DataThisScope {
 public:
  explicit DataThisScope(Vtn::Object* object);
  ~DataThisScope();
  DataThisScope(const DataThisScope&) = delete;
  DataThisScope& operator=(const DataThisScope&) = delete;

 private:
  DataVarScope mScope;
};

/// The data directory of `$this`, or else the main directory.
ObjectDir* DataDir();
/// The object of that name in DataDir, its holders or the main directory; null when there is none.
Vtn::Object* DataFindObject(std::string_view name);
