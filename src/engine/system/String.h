#pragma once

#include <string>
#include <string_view>

/// Owned text, in single-byte Latin-1. Functions that only read text take a std::string_view.
using String = std::string;

/// Case folding is ASCII only, whatever the locale.
String ToUpper(std::string_view text);
String ToLower(std::string_view text);

/// Negative, zero or positive as `a` sorts before, with or after `b` when case is ignored.
int CompareNoCase(std::string_view a, std::string_view b);

inline bool Contains(std::string_view text, std::string_view part) {
  return text.find(part) != std::string_view::npos;
}
