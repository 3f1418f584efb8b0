#include "game/menus/battles/rules/CodedText.h"

#include <algorithm>
#include <cstdlib>

std::vector<String> CodedText::Split(std::string_view text) {
  std::vector<String> fields;
  for (size_t start = 0; start < text.size();) {
    const size_t end = std::min(text.find('|', start), text.size());
    if (end > start) fields.emplace_back(text.substr(start, std::min(end - start, kMaxLength)));
    start = end + 1;
  }
  return fields;
}

int CodedText::Number(size_t index) const { return std::atoi(Field(index).c_str()); }
