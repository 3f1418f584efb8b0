#pragma once

#include "engine/os/file/FilePath.h"
#include "engine/system/data/DataConvert.h"

/// As a property or an argument, a path is text, relative to FilePath::sRoot.
template <>
struct DataConvert<FilePath> {
  static FilePath From(const DataNode& node, const DataArray* source) {
    return FilePath(node.Str(source));
  }
  static DataNode To(const FilePath& path) { return path.RelativeToRoot(); }
};
