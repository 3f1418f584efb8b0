#include "engine/system/String.h"

#include <algorithm>

namespace {

char UpperCase(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c; }

char LowerCase(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; }

}  // namespace

String ToUpper(std::string_view text) {
  String upper(text);
  std::ranges::transform(upper, upper.begin(), UpperCase);
  return upper;
}

String ToLower(std::string_view text) {
  String lower(text);
  std::ranges::transform(lower, lower.begin(), LowerCase);
  return lower;
}

int CompareNoCase(std::string_view a, std::string_view b) {
  const auto [inA, inB] = std::ranges::mismatch(a, b, {}, LowerCase, LowerCase);
  const int left = inA == a.end() ? -1 : static_cast<unsigned char>(LowerCase(*inA));
  const int right = inB == b.end() ? -1 : static_cast<unsigned char>(LowerCase(*inB));
  return left - right;
}
