#include "engine/system/script/DataLexer.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstdint>

namespace {

using Kind = DataLexer::Kind;
using Token = DataLexer::Token;

constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";

bool IsBlank(unsigned char character) { return character <= ' '; }

bool IsDigit(char character) { return character >= '0' && character <= '9'; }

bool EndsWord(unsigned char character) {
  static constexpr auto kEndsWord = [] {
    std::array<bool, 256> ends{};
    std::fill_n(ends.begin(), ' ' + 1, true);
    for (const char mark : std::string_view("(){}[];\"")) ends[mark] = true;
    return ends;
  }();
  return kEndsWord[character];
}

char Unescape(char letter) {
  switch (letter) {
    case 'n':
      return '\n';
    case 't':
      return '\t';
    default:
      return letter;
  }
}

/// Parses `digits`, the rest of a word. A word that only starts like a number, such as `2nd`, stays
/// a word.
template <class Number, class... Base>
Kind ParseNumber(std::string_view digits, Number& number, Kind kind, Base... base) {
  const char* end = digits.data() + digits.size();
  const auto [stop, error] = std::from_chars(digits.data(), end, number, base...);
  if (stop != end || error == std::errc::invalid_argument) return Kind::kWord;
  return error == std::errc() ? kind : Kind::kError;
}

bool StartsLikeNumber(std::string_view word) {
  if (word.starts_with('-') || word.starts_with('+')) word.remove_prefix(1);
  if (word.starts_with('.')) word.remove_prefix(1);
  return !word.empty() && IsDigit(word[0]);
}

Token ClassifyWord(std::string_view word) {
  Token token{Kind::kWord, word};
  if (!StartsLikeNumber(word)) return token;
  if (word.starts_with('+')) word.remove_prefix(1);

  if (word.starts_with("0x")) {
    uint32_t bits = 0;
    token.kind = ParseNumber(word.substr(2), bits, Kind::kInt, 16);
    token.intValue = static_cast<int32_t>(bits);
  } else {
    token.kind = ParseNumber(word, token.intValue, Kind::kInt);
    if (token.kind == Kind::kWord) token.kind = ParseNumber(word, token.floatValue, Kind::kFloat);
  }
  if (token.kind == Kind::kError) token.text = "A number is out of range";
  return token;
}

}  // namespace

DataLexer::DataLexer(std::string_view text) : mRest(text) {
  if (mRest.starts_with(kByteOrderMark)) mRest.remove_prefix(kByteOrderMark.size());
}

Token DataLexer::Next() {
  const bool commentsEnd = SkipBlanksAndComments();
  mTokenLine = mLine;
  if (!commentsEnd) return {Kind::kError, "A comment does not end"};
  if (mRest.empty()) return {Kind::kEnd};

  switch (mRest[0]) {
    case '(':
    case '{':
    case '[':
      return {Kind::kOpen, Take(1)};
    case ')':
    case '}':
    case ']':
      return {Kind::kClose, Take(1)};
    case '"':
      return ReadQuoted(Kind::kString);
    case '\'':
      return ReadQuoted(Kind::kQuotedSymbol);
    case '$':
      return ReadPrefixed(Kind::kVariable);
    case '#':
      return ReadPrefixed(Kind::kDirective);
    default:
      return ClassifyWord(TakeWord());
  }
}

bool DataLexer::IsWord(std::string_view text) {
  const Token token = DataLexer(text).Next();
  return token.kind == Kind::kWord && token.text.size() == text.size();
}

bool DataLexer::SkipBlanksAndComments() {
  while (!mRest.empty()) {
    if (IsBlank(mRest[0])) {
      if (Take(1)[0] == '\n') ++mLine;
    } else if (mRest[0] == ';') {
      Take(std::min(mRest.find('\n'), mRest.size()));
    } else if (mRest.starts_with("/*")) {
      const size_t end = mRest.find("*/", 2);
      if (end == std::string_view::npos) return false;
      SkipCountingLines(end + 2);
    } else {
      break;
    }
  }
  return true;
}

std::string_view DataLexer::Take(size_t size) {
  const std::string_view taken(mRest.data(), size);
  mRest.remove_prefix(size);
  return taken;
}

std::string_view DataLexer::TakeWord() {
  return Take(std::ranges::find_if(mRest, EndsWord) - mRest.begin());
}

void DataLexer::SkipCountingLines(size_t size) {
  mLine += static_cast<int>(std::ranges::count(Take(size), '\n'));
}

Token DataLexer::ReadQuoted(Kind kind) {
  const char quote = mRest[0];
  mUnescaped.clear();
  for (size_t i = 1; i < mRest.size(); ++i) {
    if (mRest[i] == quote) {
      SkipCountingLines(i + 1);
      return {kind, mUnescaped};
    }
    const bool escaped = mRest[i] == '\\' && i + 1 < mRest.size();
    mUnescaped += escaped ? Unescape(mRest[++i]) : mRest[i];
  }
  return {Kind::kError, "A quotation does not end"};
}

Token DataLexer::ReadPrefixed(Kind kind) {
  const std::string_view name = TakeWord().substr(1);
  if (name.empty()) return {Kind::kError, "A name must follow $ or #"};
  return {kind, name};
}
