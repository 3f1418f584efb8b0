#pragma once

#include <string>
#include <string_view>

/// Cuts script text into tokens for the reader, which owns it. The text must outlive it.
class DataLexer {
 public:
  enum class Kind {
    kEnd,
    kOpen,   ///< One of ( { [
    kClose,  ///< One of ) } ]
    kInt,
    kFloat,
    kWord,
    kQuotedSymbol,
    kString,
    kVariable,
    kDirective,
    kError,  ///< The text says what is wrong.
  };

  struct Token {
    Kind kind = Kind::kEnd;
    /// Without quotes, `$` or `#`. Valid until the next token is read.
    std::string_view text;
    int intValue = 0;
    float floatValue = 0;
  };

  explicit DataLexer(std::string_view text);

  Token Next();
  /// Of the token last read, from 1.
  int Line() const { return mTokenLine; }

  /// Whether the text, written without quotes, reads as a word.
  static bool IsWord(std::string_view text);

 private:
  /// False when a comment does not end.
  bool SkipBlanksAndComments();
  std::string_view Take(size_t size);
  std::string_view TakeWord();
  void SkipCountingLines(size_t size);
  Token ReadQuoted(Kind kind);
  Token ReadPrefixed(Kind kind);

  std::string_view mRest;
  int mLine = 1;
  int mTokenLine = 1;
  std::string mUnescaped;
};
