#include "engine/system/Locale.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdlib>
#include <utility>

#include "engine/system/Debug.h"
#include "engine/system/MakeString.h"
#include "engine/system/Options.h"
#include "engine/system/data/DataFile.h"

Locale* TheLocale = nullptr;

namespace {

constexpr char kEnglish[] = "eng";

// UTF-8 spends two bytes on the upper half of Latin-1: 110000xx 10xxxxxx.
constexpr int kBitsPerTrailByte = 6;
constexpr unsigned kTrailMark = 0x80;
constexpr unsigned kTrailBits = 0x3F;
constexpr unsigned kLeadMark = 0xC0;
constexpr unsigned kLastLatin1Lead = 0xC3;

bool IsTrailByte(unsigned char byte) { return (byte & kLeadMark) == kTrailMark; }

/// The length of the UTF-8 sequence of several bytes that `text` starts with, or else 1.
size_t SequenceLength(std::string_view text) {
  const size_t length = std::countl_one(static_cast<unsigned char>(text[0]));
  const bool whole = length >= 2 && length <= std::min<size_t>(4, text.size()) &&
                     std::ranges::all_of(text.substr(1, length - 1), IsTrailByte);
  return whole ? length : 1;
}

/// The plain form of a mark or letter that Latin-1 lacks, or else "?".
std::string_view PlainForm(std::string_view character) {
  using Form = std::pair<std::string_view, std::string_view>;
  static constexpr Form kForms[] = {
      {"‘", "'"},  {"’", "'"},  {"‚", "'"},  {"′", "'"},  {"“", "\""},  {"”", "\""},
      {"„", "\""}, {"″", "\""}, {"‐", "-"},  {"‑", "-"},  {"‒", "-"},   {"–", "-"},
      {"—", "-"},  {"−", "-"},  {"Œ", "OE"}, {"œ", "oe"}, {"…", "..."},
  };
  const auto form = std::ranges::find(kForms, character, &Form::first);
  return form == std::end(kForms) ? "?" : form->second;
}

const char* EnglishOrdinalSuffix(int64_t number) {
  static constexpr std::array kSuffixes{"th", "st", "nd", "rd"};
  const bool teen = number / 10 % 10 == 1;
  return kSuffixes[teen || number % 10 > 3 ? 0 : number % 10];
}

std::string OrdinalSuffix(int64_t number, bool feminine, bool plural) {
  const std::string_view language = SystemLanguage().View();
  const std::string ending = plural ? "s" : "";
  if (language == "fre") return (number != 1 ? "e" : feminine ? "re" : "er") + ending;
  if (language == "esl" || language == "ita") return UTF8toASCII(feminine ? "ª" : "º");
  if (language == "deu") return ".";
  return EnglishOrdinalSuffix(number);
}

}  // namespace

void Locale::Init(const DataArray* config) {
  Symbol language = kEnglish;
  if (config) config->FindData("language", language, false);
  TheLocale = new Locale(Symbol(OptionStr("language", language.View())));

  const DataArray* files = config ? config->FindArray("files", false) : nullptr;
  if (!files) return;
  TheLocale->AddFiles(files, kEnglish);
  if (TheLocale->mLanguage != Symbol(kEnglish)) TheLocale->AddFiles(files, TheLocale->mLanguage);
}

void Locale::Terminate() { delete std::exchange(TheLocale, nullptr); }

void Locale::AddFiles(const DataArray* files, Symbol language) {
  for (int i = 1; i < files->Size(); ++i) {
    if (const DataArrayPtr table = DataReadFile(MakeString(files->Str(i), language))) {
      AddTexts(table);
    }
  }
}

void Locale::AddTexts(const DataArray* table) {
  for (int i = 0; i < table->Size(); ++i) {
    const DataArray* entry = table->Array(i);
    mTexts[entry->ForceSym(0)] = UTF8toASCII(entry->Str(1));
  }
}

void Locale::Replace(std::string_view part, std::string_view with) {
  for (auto& [token, text] : mTexts) {
    for (size_t at = 0; (at = text.find(part, at)) != text.npos; at += with.size()) {
      text.replace(at, part.size(), with);
    }
  }
}

const char* Locale::Find(Symbol token) const {
  const auto found = mTexts.find(token);
  return found == mTexts.end() ? nullptr : found->second.c_str();
}

Symbol SystemLanguage() { return TheLocale ? TheLocale->Language() : Symbol(kEnglish); }

const char* Localize(Symbol token, bool warn) {
  if (const char* text = TheLocale ? TheLocale->Find(token) : nullptr) return text;
  if (warn && !token.Null()) Warn("\"%s\" needs localization", token);
  return token.Str();
}

std::string LocalizeSeparatedInt(int number) {
  constexpr int kGroupSize = 3;
  const char* separator = TheLocale ? TheLocale->Find("locale_separator") : nullptr;
  if (!separator) separator = ",";

  std::string text = std::to_string(number);
  const int firstDigit = number < 0 ? 1 : 0;
  for (int at = static_cast<int>(text.size()) - kGroupSize; *separator && at > firstDigit;
       at -= kGroupSize) {
    text.insert(at, 1, *separator);
  }
  return text;
}

std::string LocalizeOrdinal(int number, LocaleGender gender, LocaleNumber count) {
  return std::to_string(number) + OrdinalSuffix(std::abs(int64_t{number}),
                                                gender == LocaleGender::kFeminine,
                                                count == LocaleNumber::kPlural);
}

std::string ASCIItoUTF8(std::string_view latin1) {
  std::string utf8;
  for (const unsigned char byte : latin1) {
    if (byte < kTrailMark) {
      utf8 += static_cast<char>(byte);
    } else {
      utf8 += static_cast<char>(kLeadMark | byte >> kBitsPerTrailByte);
      utf8 += static_cast<char>(kTrailMark | (byte & kTrailBits));
    }
  }
  return utf8;
}

std::string UTF8toASCII(std::string_view utf8) {
  std::string latin1;
  while (!utf8.empty()) {
    const size_t length = SequenceLength(utf8);
    const unsigned char lead = utf8[0];
    if (length == 1) {
      latin1 += utf8[0];
    } else if (lead <= kLastLatin1Lead) {
      latin1 += static_cast<char>(lead << kBitsPerTrailByte | (utf8[1] & kTrailBits));
    } else {
      latin1 += PlainForm(utf8.substr(0, length));
    }
    utf8.remove_prefix(length);
  }
  return latin1;
}
