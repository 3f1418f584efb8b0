#pragma once

#include <cstdint>
#include <map>
#include <string_view>
#include <vector>

#include "engine/system/String.h"

namespace mkdisc {

/// What the last build made of each source, and from what.
struct Manifest {
  struct Entry {
    /// The Stamp of each, by full path.
    std::map<String, uint64_t> inputs;
    /// Paths on the disc.
    std::vector<String> outputs;
  };

  /// Empty when the file is missing or damaged.
  static Manifest Read(std::string_view path);
  [[nodiscard]] bool Write(std::string_view path) const;

  std::map<String, Entry> entries;
};

/// A number that changes with a file, or with anything in a folder.
uint64_t Stamp(const String& path);

}  // namespace mkdisc
