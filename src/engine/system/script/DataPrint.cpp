// Script values as text that the reader takes back.

#include <algorithm>
#include <charconv>

#include "engine/obj/Object.h"
#include "engine/system/TextStream.h"
#include "engine/system/data/DataContext.h"
#include "engine/system/script/DataLexer.h"
#include "engine/system/script/DataRun.h"

namespace {

constexpr int kIndentWidth = 2;

void PrintQuoted(TextStream& out, std::string_view text, char quote) {
  String quoted(1, quote);
  for (const char character : text) {
    if (character == quote || character == '\\' || character == '\n') quoted += '\\';
    quoted += character == '\n' ? 'n' : character;
  }
  out << quoted << quote;
}

void PrintName(TextStream& out, std::string_view name) {
  if (DataLexer::IsWord(name)) {
    out << name;
  } else {
    PrintQuoted(out, name, '\'');
  }
}

/// The fewest digits that read back as the same float, and not as an integer.
void PrintFloat(TextStream& out, float value) {
  char digits[32];
  const std::string_view text(digits, std::to_chars(digits, std::end(digits), value).ptr);
  out << text;
  if (text.find_first_not_of("-0123456789") == std::string_view::npos) out << ".0";
}

void PrintAtom(TextStream& out, const DataNode& node) {
  switch (node.Type()) {
    case kDataInt:
      out << node.Int();
      break;
    case kDataFloat:
      PrintFloat(out, node.Float());
      break;
    case kDataVar:
      out << '$' << DataVarName(&node.Var());
      break;
    case kDataFunc:
      PrintName(out, DataFuncName(node.LiteralFunc()).View());
      break;
    case kDataObject:
      PrintName(out, node.GetObj() ? node.GetObj()->Name() : "");
      break;
    case kDataSymbol:
      PrintName(out, node.LiteralText());
      break;
    case kDataUnhandled:
      out << "kDataUnhandled";
      break;
    default:
      PrintQuoted(out, node.LiteralText(), '"');
  }
}

/// Unless compact, an array that holds others gives each of them a line.
void PrintArray(TextStream& out, const DataArray* array, DataType type, bool compact, int indent) {
  const char* brackets = type == kDataCommand ? "{}" : type == kDataProperty ? "[]" : "()";
  out << brackets[0];
  const DataDescent descent(array);
  for (int i = 0; descent && i < array->Size(); ++i) {
    const DataNode& node = array->Node(i);
    const DataArray* inner = node.LiteralArray();
    if (i > 0 && inner && !compact) {
      out << '\n' << String(indent + kIndentWidth, ' ');
    } else if (i > 0) {
      out << ' ';
    }
    if (inner) {
      PrintArray(out, inner, node.Type(), compact, indent + kIndentWidth);
    } else if (DataChargeWork(array, std::ssize(node.LiteralText()))) {
      PrintAtom(out, node);
    }
  }
  out << brackets[1];
}

}  // namespace

void DataNode::Print(TextStream& out, bool compact) const {
  if (const DataArray* array = LiteralArray()) {
    array->Print(out, mType, compact);
  } else {
    PrintAtom(out, *this);
  }
}

void DataArray::Print(TextStream& out, DataType type, bool compact) const {
  PrintArray(out, this, type, compact, 0);
}

TextStream& TextStream::operator<<(const DataArray* array) {
  if (!array) return *this << "<null>";
  array->Print(*this);
  return *this;
}

TextStream& TextStream::operator<<(const DataArrayPtr& array) { return *this << array.Get(); }

TextStream& TextStream::operator<<(const DataNode& node) {
  node.Print(*this);
  return *this;
}
