#pragma once

#include <string_view>
#include <vector>

#include "engine/system/data/DataArray.h"

// Script data as text. Whatever does not read gives null and one warning that names the file and
// line; it never ends the program. Reading uses macros and variables, so it is for the main thread.

enum class DataOrigin {
  kTrusted,
  /// A song pack, peer or server. The text may use macros, but its own end with it, and it can
  /// neither include files nor run commands while it is read.
  kOutside,
};

/// The file's top-level elements as one array. A missing file is reported only if `warn`.
DataArrayPtr DataReadFile(std::string_view path, bool warn = true,
                          DataOrigin origin = DataOrigin::kTrusted);
DataArrayPtr DataReadString(std::string_view text, DataOrigin origin = DataOrigin::kTrusted);
/// Reads `text` as the contents of the file `path`, which errors name and includes start from.
/// The path of each file that it includes or merges is added to `included`.
DataArrayPtr DataReadText(std::string_view text, std::string_view path,
                          DataOrigin origin = DataOrigin::kTrusted,
                          std::vector<String>* included = nullptr);

/// Writes the elements from `first` on, so that DataReadFile gives them back. False on failure.
[[nodiscard]] bool DataWriteFile(std::string_view path, const DataArray* array, int first = 0);

/// Adds to `dest` a copy of each tagged array of `src` that it lacks, and merges those that both
/// have in the same way. The values in `dest` win.
void DataMergeTags(DataArray* dest, const DataArray* src);
