#include "game/menus/shell/MetaUtl.h"

#include <algorithm>
#include <array>
#include <numeric>

#include "engine/system/Locale.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataFunc.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/setup/Venues.h"
#include "game/menus/shell/CameraChoice.h"

namespace {

std::array<uint8_t, 256> gLatinToAscii;
std::array<uint8_t, 256> gLatinToLwrAscii;

void BuildCharTables() {
  std::iota(gLatinToAscii.begin(), gLatinToAscii.end(), 0);
  if (const DataArray* pairs = FindSystemConfig("ui", "latin_to_ascii")) {
    for (const DataNode& node : pairs->Nodes(1)) {
      const DataArrayPtr pair = node.Array(pairs);
      const auto latin = static_cast<size_t>(pair->Int(0));
      if (latin < gLatinToAscii.size()) gLatinToAscii[latin] = pair->Int(1);
    }
  }
  std::ranges::transform(gLatinToAscii, gLatinToLwrAscii.begin(),
                         [](uint8_t c) { return c >= 'A' && c <= 'Z' ? c - 'A' + 'a' : c; });
}

}  // namespace

void UtlInit() {
  DataRegisterFuncs({
      {"cnv_instrumenttoicon",
       [](DataArray* call) { return DataNode(GetFontCharFromInstrument(call->Sym(1))); }},
      {"get_font_char_from_controller_type",
       [](DataArray* call) {
         return DataNode(GetFontCharFromControllerType(ControllerType{call->Int(1)}));
       }},
      {"get_font_char_from_track_type",
       [](DataArray* call) { return DataNode(GetFontCharFromTrackType(TrackType{call->Int(1)})); }},
      {"fmt_money", [](DataArray* call) { return DataNode(FmtMoney(call->Int(1))); }},
      {"is_leader_local", [](DataArray*) { return DataNode(TheSessionMgr->IsLeaderLocal()); }},
  });
  CameraChoiceInit();
  VenuesInit();
  BuildCharTables();
}

String FmtMoney(int amount) {
  return MakeString(Localize("general_cash_format"), LocalizeSeparatedInt(amount));
}

std::string_view AlphaKeySkip(std::string_view text, bool skipThe) {
  constexpr std::string_view kThe = "the ";
  if (skipThe && CompareNoCase(text.substr(0, kThe.size()), kThe) == 0) {
    text.remove_prefix(kThe.size());
  }
  if (text.starts_with('(')) text.remove_prefix(1);
  return text;
}

String CalculateAlphaKey(std::string_view text, bool skipThe) {
  String key(AlphaKeySkip(text, skipThe));
  for (char& c : key) c = static_cast<char>(gLatinToAscii[static_cast<uint8_t>(c)]);
  return key;
}

int AlphaKeyStrCmp(std::string_view a, std::string_view b, bool skipThe) {
  a = AlphaKeySkip(a, skipThe);
  b = AlphaKeySkip(b, skipThe);
  const auto order = std::lexicographical_compare_three_way(
      a.begin(), a.end(), b.begin(), b.end(),
      [](uint8_t x, uint8_t y) { return gLatinToLwrAscii[x] <=> gLatinToLwrAscii[y]; });
  return (order > 0) - (order < 0);
}

const char* GetFontCharFromTrackType(TrackType type) {
  static constexpr std::array kChars{"D", "B", "G", "V", "_"};
  return static_cast<size_t>(type) < kChars.size() ? kChars[type] : "";
}

const char* GetFontCharFromControllerType(ControllerType type) {
  static constexpr std::array kChars{"D", "G", "V"};
  return static_cast<size_t>(type) < kChars.size() ? kChars[type] : "";
}

const char* GetFontCharFromInstrument(Symbol instrument) {
  return GetFontCharFromTrackType(SymToTrackType(instrument));
}
