#include "engine/system/Options.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <cstdlib>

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

struct KnownOption {
  std::string_view name;
  std::string_view value;  ///< What the usage text calls it; empty for none.
};

std::vector<KnownOption> ReadUsage(std::string_view usage) {
  constexpr std::string_view kStart = " --";
  const auto takeWord = [&usage] {
    const std::string_view word = usage.substr(0, usage.find_first_of(" \n"));
    usage.remove_prefix(word.size());
    return word;
  };
  std::vector<KnownOption> options;
  for (size_t at; (at = usage.find(kStart)) != usage.npos;) {
    usage.remove_prefix(at + kStart.size());
    KnownOption& option = options.emplace_back(takeWord());
    if (usage.starts_with(' ') && !usage.starts_with(kStart)) {
      usage.remove_prefix(1);
      option.value = takeWord();
    }
  }
  return options;
}

bool IsWholeNumber(std::string_view text) {
  int number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  return error == std::errc() && end == text.data() + text.size();
}

}  // namespace

std::string OptionMistake(const std::vector<std::string>& arguments, std::string_view usage) {
  const std::vector<KnownOption> options = ReadUsage(usage);
  for (size_t i = 0; i < arguments.size(); ++i) {
    const std::string& argument = arguments[i];
    const auto option = std::ranges::find_if(options, [&](const KnownOption& known) {
      return MatchOption(argument, known.name).has_value();
    });
    if (option == options.end()) return "There is no option " + argument;
    if (option->value.empty()) continue;
    std::string_view value = *MatchOption(argument, option->name);
    if (!value.empty()) {
      value.remove_prefix(1);
    } else if (++i < arguments.size()) {
      value = arguments[i];
    }
    if (value.empty()) return argument + " needs a value";
    if (option->value == "N" && !IsWholeNumber(value)) {
      return std::string(value) + " is not a whole number, which " + argument + " needs";
    }
  }
  return {};
}

std::optional<int> OptionExit(const std::vector<std::string>& arguments, std::string_view usage) {
  if (std::ranges::count(arguments, "--help") || std::ranges::count(arguments, "-h")) {
    std::fwrite(usage.data(), 1, usage.size(), stdout);
    return EXIT_SUCCESS;
  }
  const std::string mistake = OptionMistake(arguments, usage);
  if (mistake.empty()) return std::nullopt;
  std::fprintf(stderr, "%s. --help lists the options.\n", mistake.c_str());
  return EXIT_FAILURE;
}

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
