// Text and localisation.

#include <algorithm>
#include <vector>

#include "engine/obj/Object.h"
#include "engine/system/Locale.h"
#include "engine/system/TextStream.h"
#include "engine/system/script/Builtins.h"
#include "engine/system/script/DataRun.h"

namespace {

/// Unlike script text, this has no quotes.
String DisplayText(const DataNode& value) {
  if (value.IsText()) return value.Str();
  if (value.Type() == kDataObject) return value.GetObj() ? value.GetObj()->Name() : "";
  StringStream text;
  text << value;
  return text.Str();
}

/// An argument as text, which costs a restricted script its length.
String TextArg(const DataArray* call, int index) {
  String text = DisplayText(call->Evaluate(index));
  return DataChargeWork(call, std::ssize(text)) ? text : String();
}

/// Fills the format from the call's elements from 2 on.
String Format(std::string_view format, const DataArray* call) {
  // The arguments only borrow their text.
  std::vector<String> texts(call->Size());
  std::vector<FormatArg> args;
  for (int i = 2; i < std::ssize(texts); ++i) {
    const DataNode value = call->Evaluate(i);
    if (value.Type() == kDataInt) {
      args.emplace_back(value.Int());
    } else if (value.Type() == kDataFloat) {
      args.emplace_back(value.Float());
    } else {
      args.emplace_back(texts[i] = DisplayText(value));
      if (!DataChargeWork(call, std::ssize(texts[i]))) return {};
    }
  }
  return FormatArgs(format, args.data(), args.data() + args.size());
}

DataNode LocalizeToken(DataArray* call) {
  const String text = Localize(call->ForceSym(1));
  return call->Size() > 2 ? Format(text, call) : text;
}

DataNode IsLocalized(DataArray* call) {
  const Symbol token = call->ForceSym(1);
  return TheLocale && TheLocale->Find(token);
}

DataNode Substr(DataArray* call) {
  const String text = TextArg(call, 1);
  const int size = static_cast<int>(text.size());
  const int begin = std::clamp(call->Int(2), 0, size);
  const int end = call->Size() > 3 ? std::clamp(call->Int(3), begin, size) : size;
  return text.substr(begin, end - begin);
}

template <auto kSearch>
DataNode Search(DataArray* call) {
  const String text = TextArg(call, 1);
  return kSearch(text, TextArg(call, 2));
}

int FindSubstr(std::string_view text, std::string_view part) {
  return Contains(text, part) ? static_cast<int>(text.find(part)) : -1;
}

bool StartsWith(std::string_view text, std::string_view part) { return text.starts_with(part); }

bool EndsWith(std::string_view text, std::string_view part) { return text.ends_with(part); }

DataArrayPtr Split(std::string_view text, std::string_view separator) {
  const DataArrayPtr parts = DataArray::New();
  for (size_t at; !separator.empty() && (at = text.find(separator)) != std::string_view::npos;) {
    parts->Append(text.substr(0, at));
    text.remove_prefix(at + separator.size());
  }
  parts->Append(text);
  return parts;
}

DataNode Join(DataArray* call) {
  const DataArrayPtr parts = call->Array(1);
  return DataJoinText(parts, 0, call->Size() > 2 ? TextArg(call, 2) : "");
}

DataNode SearchReplace(DataArray* call) {
  const DataArrayPtr parts = Search<Split>(call).Array();
  return DataJoinText(parts, 0, TextArg(call, 3));
}

}  // namespace

String DataJoinText(const DataArray* call, int first, std::string_view separator) {
  String text;
  for (int i = first; i < call->Size() && DataChargeWork(call, std::ssize(separator) + 1); ++i) {
    if (i > first) text += separator;
    text += TextArg(call, i);
  }
  return text;
}

void RegisterTextFuncs() {
  DataRegisterBuiltins({
      {"sprint", [](DataArray* call) { return DataNode(DataJoinText(call, 1)); }},
      {"symbol", [](DataArray* call) { return DataNode(Symbol(DataJoinText(call, 1))); }},
      {"sprintf", [](DataArray* call) { return DataNode(Format(TextArg(call, 1), call)); }},

      {"strlen", [](DataArray* call) { return DataNode(TextArg(call, 1).size()); }},
      {"substr", Substr},
      {"has_substr", Search<Contains>},
      {"find_substr", Search<FindSubstr>},
      {"starts_with", Search<StartsWith>},
      {"ends_with", Search<EndsWith>},
      {"search_replace", SearchReplace},
      {"split", Search<Split>},
      {"join", Join},
      {"to_upper", [](DataArray* call) { return DataNode(ToUpper(TextArg(call, 1))); }},
      {"to_lower", [](DataArray* call) { return DataNode(ToLower(TextArg(call, 1))); }},

      {"localize", LocalizeToken},
      {"is_localized", IsLocalized},
      {"localize_separated_int",
       [](DataArray* call) { return DataNode(LocalizeSeparatedInt(call->Int(1))); }},
      {"localize_ordinal", [](DataArray* call) { return DataNode(LocalizeOrdinal(call->Int(1))); }},
      {"system_language", [](DataArray*) { return DataNode(SystemLanguage()); }},
  });
}
