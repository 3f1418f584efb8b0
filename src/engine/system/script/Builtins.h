#pragma once

#include "engine/system/data/DataFunc.h"

// The functions of the language itself, a file for each topic. docs/scripting.md describes them.

void DataRegisterBuiltins(std::initializer_list<DataFuncEntry> entries);

void RegisterArrayFuncs();
void RegisterControlFuncs();
void RegisterMathFuncs();
void RegisterObjectFuncs();
void RegisterSystemFuncs();
void RegisterTextFuncs();

/// Sets the variable or the property of $this that element `index` of the call names.
void DataAssign(const DataArray* call, int index, const DataNode& value);
/// Whether `a` sorts before `b`: both numbers, or both text.
bool DataLess(const DataArray* call, const DataNode& a, const DataNode& b);
/// The values of the elements from `first` on as a person would read them, run together.
String DataJoinText(const DataArray* call, int first, std::string_view separator = {});
/// The entry of `array` at the path of keys that starts at element `firstKey` of the call.
DataArrayPtr DataFollowKeys(DataArrayPtr array, const DataArray* call, int firstKey, bool required);
