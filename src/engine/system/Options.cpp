#include "engine/system/Options.h"

#include <charconv>
#include <optional>

namespace {

constinit std::vector<std::string> sArguments;

/// What follows the name, when `argument` is that option: nothing, or "=VALUE".
std::optional<std::string_view> MatchOption(std::string_view argument, std::string_view name) {
  if (!argument.starts_with('-')) return std::nullopt;
  argument.remove_prefix(argument.starts_with("--") ? 2 : 1);
  if (!argument.starts_with(name)) return std::nullopt;
  argument.remove_prefix(name.size());
  if (!argument.empty() && !argument.starts_with('=')) return std::nullopt;
  return argument;
}

}  // namespace

void OptionInit(std::vector<std::string> arguments) { sArguments = std::move(arguments); }

void OptionTerminate() { sArguments.clear(); }

bool OptionBool(std::string_view name, bool fallback) {
  bool on = fallback;
  for (const std::string& argument : sArguments) {
    if (const auto rest = MatchOption(argument, name)) on = *rest != "=0" && *rest != "=false";
  }
  return on;
}

std::vector<std::string> OptionStrs(std::string_view name) {
  std::vector<std::string> values;
  for (size_t i = 0; i < sArguments.size(); ++i) {
    const auto rest = MatchOption(sArguments[i], name);
    if (!rest) continue;
    if (!rest->empty()) {
      values.emplace_back(rest->substr(1));
    } else if (i + 1 < sArguments.size()) {
      values.push_back(sArguments[++i]);
    }
  }
  return values;
}

std::string OptionStr(std::string_view name, std::string_view fallback) {
  const std::vector<std::string> values = OptionStrs(name);
  return values.empty() ? std::string(fallback) : values.back();
}

int OptionInt(std::string_view name, int fallback) {
  const std::string text = OptionStr(name);
  int value = fallback;
  std::from_chars(text.data(), text.data() + text.size(), value);
  return value;
}
