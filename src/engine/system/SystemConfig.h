#pragma once

#include <initializer_list>
#include <string_view>

#include "engine/system/data/DataArray.h"

// The configuration: one tree of script data, read at start-up and owned here.

/// Defines a macro for each option "define" (`NAME` or `NAME=VALUE`), then reads the file that the
/// option "config" names, or else `path`. A file that does not read is fatal. After DataInit.
void SystemConfigInit(std::string_view path);
/// Takes the tree from script text instead.
void SystemConfigInitFromText(std::string_view text);
void SystemConfigTerminate();

/// The array at a path of keys. When one is missing, fails if `required`, else gives null.
DataArray* SystemConfigAt(std::initializer_list<Symbol> keys, bool required);

/// `SystemConfig("sound", "banks")`; with no keys, the root. A missing key is a fatal error that
/// names the file and line where it should be.
template <class... Keys>
DataArray* SystemConfig(const Keys&... keys) {
  return SystemConfigAt({Symbol(keys)...}, true);
}

/// For optional sections: null when any key is missing or no configuration has been read.
template <class... Keys>
DataArray* FindSystemConfig(const Keys&... keys) {
  return SystemConfigAt({Symbol(keys)...}, false);
}
