#pragma once

#include <initializer_list>

#include "engine/system/data/DataArray.h"

// The functions that scripts can call. One receives the whole call, unevaluated: its name in node
// 0 and its arguments from node 1.

/// Registers the language's own functions and defines TRUE, FALSE and kDataUnhandled.
void DataInit();
/// Forgets every function and macro, and sets every variable to 0.
void DataTerminate();

/// Replaces an earlier function of that name. One that reaches files or the system starts by asking
/// DataMayReachSystem.
void DataRegisterFunc(Symbol name, DataFunc func);
void DataUnregisterFunc(Symbol name);

struct DataFuncEntry {
  Symbol name;
  DataFunc func = nullptr;
};

void DataRegisterFuncs(std::initializer_list<DataFuncEntry> entries);

/// Null when no native function has that name.
DataFunc DataFindFunc(Symbol name);
