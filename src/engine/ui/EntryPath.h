#pragma once

#include "engine/os/file/FilePath.h"
#include "engine/system/data/DataArray.h"

/// The file that the entry (key path) names, from the folder of the script in which it is written.
inline FilePath EntryPath(const DataArray* entry) {
  return FilePath(FileGetPath(entry->File().View()), entry->Str(1));
}
