#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

#include "engine/system/Symbol.h"

class DataArray;

/// The texts of one language, by token. Tables are written in UTF-8 and held in Latin-1, the
/// encoding of all text in the game. `TheLocale` exists between Init and Terminate.
class Locale {
 public:
  /// Whether labels check that their text fits.
  static inline bool sVerboseNotify = false;

  /// Reads `(locale (language eng) (files "locale/%s/menus.dta"...))`, which may be null. `%s`
  /// stands for the language, which the option "language" overrides. English fills the gaps.
  static void Init(const DataArray* config);
  static void Terminate();

  explicit Locale(Symbol language) : mLanguage(language) {}

  Symbol Language() const { return mLanguage; }
  /// Adds entries `(token "text")`, which replace earlier ones.
  void AddTexts(const DataArray* table);
  /// In every text.
  void Replace(std::string_view part, std::string_view with);
  /// Null when the token has no text.
  const char* Find(Symbol token) const;

 private:
  void AddFiles(const DataArray* files, Symbol language);

  Symbol mLanguage;
  std::unordered_map<Symbol, std::string> mTexts;
};

extern Locale* TheLocale;

enum class LocaleGender { kMasculine, kFeminine };
enum class LocaleNumber { kSingular, kPlural };

/// Three letters: "eng", "fre", "deu", "esl", "ita".
Symbol SystemLanguage();

/// The token's text, valid until the locale ends; without one, its own name and, if `warn`, a
/// warning.
const char* Localize(Symbol token, bool warn = false);
/// "-1,234,567", with the language's "locale_separator".
std::string LocalizeSeparatedInt(int number);
/// "1st", "22nd".
std::string LocalizeOrdinal(int number, LocaleGender gender = LocaleGender::kMasculine,
                            LocaleNumber count = LocaleNumber::kSingular);

/// Encodes the game's 8-bit text for the world outside.
std::string ASCIItoUTF8(std::string_view latin1);
/// What Latin-1 lacks becomes plain, as quotes do, or else '?'. Bytes that are not UTF-8 are kept.
std::string UTF8toASCII(std::string_view utf8);
