#include "engine/system/MakeString.h"

#include <fmt/core.h>

#include <algorithm>
#include <optional>

namespace {

using Kind = FormatArg::Kind;

/// Keeps a format from data from asking for gigabytes of padding.
constexpr int kMaxWidth = 1024;
constexpr int kDefaultPrecision = 6;

/// What follows a '%': flags, width, precision and a letter.
struct Conversion {
  std::string_view flags;
  int width = 0;
  std::optional<int> precision;
  char letter = 0;

  bool Has(char flag) const { return flags.find(flag) != std::string_view::npos; }
  bool IsOneOf(std::string_view letters) const {
    return letters.find(letter) != std::string_view::npos;
  }
};

std::string_view TakeAnyOf(std::string_view& text, std::string_view characters) {
  const std::string_view taken = text.substr(0, text.find_first_not_of(characters));
  text.remove_prefix(taken.size());
  return taken;
}

int TakeNumber(std::string_view& text) {
  int number = 0;
  for (const char digit : TakeAnyOf(text, "0123456789")) {
    number = std::min(number * 10 + (digit - '0'), kMaxWidth);
  }
  return number;
}

/// Leaves `format` as it is when it does not start with a conversion.
std::optional<Conversion> TakeConversion(std::string_view& format) {
  std::string_view rest = format;
  Conversion conversion;
  conversion.flags = TakeAnyOf(rest, "-+0#");
  conversion.width = TakeNumber(rest);
  if (rest.starts_with('.')) {
    rest.remove_prefix(1);
    conversion.precision = TakeNumber(rest);
  }
  TakeAnyOf(rest, "hljzt");
  if (rest.empty()) return std::nullopt;
  conversion.letter = rest[0];
  if (!conversion.IsOneOf("diuoxXcsfeEgG")) return std::nullopt;
  format = rest.substr(1);
  return conversion;
}

String FormatReal(double value, const Conversion& conversion) {
  if (!conversion.IsOneOf("feEgG")) return fmt::format("{:g}", value);
  const char format[] = {'{', ':', '.', '{', '}', conversion.letter, '}', '\0'};
  return fmt::format(fmt::runtime(format), value, conversion.precision.value_or(kDefaultPrecision));
}

String FormatInteger(const FormatArg& arg, const Conversion& conversion) {
  const int digits = conversion.precision.value_or(1);
  const bool negative = arg.kind == Kind::kSigned && arg.integer < 0;
  auto bits = static_cast<uint64_t>(arg.integer);
  if (negative && !conversion.IsOneOf("uoxX")) return fmt::format("-{:0{}}", 0 - bits, digits);
  if (negative && arg.integer >= INT32_MIN) bits = static_cast<uint32_t>(bits);

  const char* prefix = conversion.Has('#') ? "0x" : "";
  if (conversion.letter == 'x') return fmt::format("{}{:0{}x}", prefix, bits, digits);
  if (conversion.letter == 'X') return fmt::format("{}{:0{}X}", prefix, bits, digits);
  if (conversion.letter == 'o') return fmt::format("{:0{}o}", bits, digits);
  return fmt::format("{:0{}}", bits, digits);
}

String FormatNumber(const FormatArg& arg, const Conversion& conversion) {
  if (arg.kind == Kind::kFloat) return FormatReal(arg.real, conversion);
  if (conversion.IsOneOf("feEgG")) return FormatReal(static_cast<double>(arg.integer), conversion);
  if (conversion.letter == 'c') return String(1, static_cast<char>(arg.integer));
  return FormatInteger(arg, conversion);
}

void AppendPadded(String& out, std::string_view text, const Conversion& conversion) {
  const size_t padding = conversion.width - std::min<size_t>(conversion.width, text.size());
  if (!conversion.Has('-')) out.append(padding, ' ');
  out += text;
  if (conversion.Has('-')) out.append(padding, ' ');
}

void AppendNumber(String& out, const FormatArg& arg, const Conversion& conversion) {
  String number = FormatNumber(arg, conversion);
  if (conversion.Has('+') && !number.starts_with('-')) number.insert(0, 1, '+');
  if (conversion.Has('0') && !conversion.Has('-') && std::ssize(number) < conversion.width) {
    const size_t prefix = number.starts_with("0x") ? 2 : number.find_first_of("+-") == 0 ? 1 : 0;
    number.insert(prefix, conversion.width - number.size(), '0');
  }
  AppendPadded(out, number, conversion);
}

void Append(String& out, const FormatArg& arg, const Conversion& conversion) {
  if (arg.kind != Kind::kText) return AppendNumber(out, arg, conversion);
  const bool cut = conversion.letter == 's' && conversion.precision;
  AppendPadded(out, cut ? arg.text.substr(0, *conversion.precision) : arg.text, conversion);
}

}  // namespace

String FormatArgs(std::string_view format, std::initializer_list<FormatArg> args) {
  return FormatArgs(format, args.begin(), args.end());
}

String FormatArgs(std::string_view format, const FormatArg* arg, const FormatArg* end) {
  String out;
  for (size_t mark; (mark = format.find('%')) != std::string_view::npos;) {
    out += format.substr(0, mark);
    format.remove_prefix(mark + 1);
    if (const auto conversion = arg != end ? TakeConversion(format) : std::nullopt) {
      Append(out, *arg++, *conversion);
    } else {
      out += '%';
      if (format.starts_with('%')) format.remove_prefix(1);
    }
  }
  out += format;
  return out;
}
