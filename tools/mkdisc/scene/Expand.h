#pragma once

#include "engine/system/data/DataArray.h"

namespace mkdisc {

/// A copy of source data in which each variable and command has given way to what it yields: loops,
/// conditions and templates to their entries, any other command to its result. An array that is
/// yielded is spliced in, as a macro's elements are. See docs/data-formats.md.
DataArrayPtr Expand(DataArray* source);

/// Whether a command is {ref "name"}, which stays for the writer to store as an object value.
bool IsObjectName(const DataArray* command);

}  // namespace mkdisc
