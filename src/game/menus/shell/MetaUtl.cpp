#include "game/menus/shell/MetaUtl.h"

#include <algorithm>
#include <array>
#include <map>
#include <numeric>

#include "engine/math/Rand.h"
#include "engine/system/Locale.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataFunc.h"
#include "engine/system/data/DataMacro.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/users/DuviUser.h"
#include "game/menus/shell/CameraChoice.h"

namespace {

constexpr char kBlankVenue[] = "blank_01";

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

std::vector<Symbol> VideoVenuesIfWanted() {
  const bool wanted = TheGameMode->FindProperty("use_video_venues_from_songs").value_or(0).Bool();
  return wanted ? GetVideoVenuesFromCurrentPerformer() : std::vector<Symbol>();
}

float VideoVenueProbability() {
  const DataArray* macro = DataGetMacro("kVideoVenueProbability");
  return macro ? macro->Float(0) : 0;
}

/// The mode's venues with the set's videos in front, but behind the blank venue.
DataNode OnGetVenueSelectArray(DataArray*) {
  const DataArrayPtr venues = TheGameMode->Property("venues").Array()->Clone();
  if (venues->Size() == 0) return venues;
  const int front = venues->Sym(0) == kBlankVenue ? 1 : 0;
  for (Symbol video : VideoVenuesIfWanted()) {
    if (!venues->Contains(video)) venues->Insert(front, video);
  }
  return venues;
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
      {"random_venue", [](DataArray*) { return DataNode(RandomVenue()); }},
      {"get_venue_select_array", OnGetVenueSelectArray},
      {"fmt_money", [](DataArray* call) { return DataNode(FmtMoney(call->Int(1))); }},
      {"is_leader_local", [](DataArray*) { return DataNode(IsLeaderLocal()); }},
  });
  CameraChoiceInit();
  BuildCharTables();
}

bool IsLeaderLocal() {
  const DuviUser* leader = TheSessionMgr->GetLeaderUser();
  return leader && leader->IsLocalPlayer();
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

Symbol RandomVenue() {
  const std::vector<Symbol> videos = VideoVenuesIfWanted();
  if (!videos.empty() && RandomFloat() <= VideoVenueProbability()) return RandomElement(videos);

  const DataArrayPtr listed = TheGameMode->Property("venues").Array();
  std::vector<Symbol> venues;
  for (const DataNode& venue : listed->Nodes()) {
    if (venue.Sym(listed) != kBlankVenue) venues.push_back(venue.Sym(listed));
  }
  if (!venues.empty()) return RandomElement(venues);
  return listed->Size() > 0 ? Symbol(kBlankVenue) : Symbol();
}

std::vector<Symbol> GetVideoVenuesFromCurrentPerformer() {
  const MetaPerformer& performer = *MetaPerformer::Current();
  std::map<Symbol, int> counts;
  for (Symbol song : performer.Songs()) {
    const DataArray* venues = TheSongMgr->GetVideoVenues(song);
    if (!venues) return {};
    for (const DataNode& venue : venues->Nodes()) ++counts[venue.LiteralText()];
  }
  std::vector<Symbol> shared;
  for (const auto& [venue, count] : counts) {
    if (count == performer.NumSongs()) shared.push_back(venue);
  }
  return shared;
}
