#pragma once

#include <optional>

#include "engine/system/data/DataArray.h"

// Script data that peers and servers send.

/// Whether the data is nothing but numbers, symbols, strings and arrays of them, so that reading it
/// can run no command and touch no variable, property or object.
bool DataIsPlain(const DataNode& node);
bool DataIsPlain(const DataArray* array);
inline bool DataIsPlain(const DataArrayPtr& array) { return DataIsPlain(array.Get()); }

/// Run an array as one command, or its elements from `first` on as a script, in restricted mode:
/// nothing they call may reach files or the system, their work is bounded, and an error gives a
/// warning and no value instead of ending the program. Commands that they leave behind, in a task
/// or a handler, are restricted too when their time comes.
std::optional<DataNode> DataExecuteRestricted(const DataArray* command);
std::optional<DataNode> DataExecuteScriptRestricted(const DataArray* script, int first = 0);

/// For a function or message that reaches files or the system. In restricted mode it fails the
/// script and answers false: `if (!DataMayReachSystem(msg)) return 0;`.
bool DataMayReachSystem(const DataArray* call);
