#pragma once

#include <compare>
#include <string_view>

#include "engine/system/String.h"

/// An interned text: as cheap as a pointer to copy and to test for equality. The table behind it is
/// safe on any thread, ready at any time and lives as long as the process. Making a symbol costs a
/// hash look-up, so code that runs every frame keeps its symbols in statics.
class Symbol {
 public:
  constexpr Symbol() = default;
  /// A null or empty text gives the empty symbol.
  Symbol(const char* text) : Symbol(std::string_view(text ? text : "")) {}
  Symbol(const String& text) : Symbol(std::string_view(text)) {}
  Symbol(std::string_view text);

  /// Makes room for this many bytes of text and this many symbols. The table still grows on demand.
  static void PreInit(int textBytes, int symbols);

  const char* Str() const { return mText; }
  std::string_view View() const { return mText; }
  bool Null() const { return mText == kEmptyText; }

  bool operator==(const Symbol&) const = default;
  bool operator==(const char* text) const { return View() == text; }
  /// Orders by text, so that every machine and every run agree.
  std::strong_ordering operator<=>(const Symbol& other) const { return View() <=> other.View(); }

 private:
  static constexpr char kEmptyText[] = "";

  const char* mText = kEmptyText;
};

/// Hashes the address: fine for look-ups, but never walk such a table where order matters.
template <>
struct std::hash<Symbol> {
  size_t operator()(Symbol symbol) const { return std::hash<const void*>()(symbol.Str()); }
};
