#include "engine/beatmatch/TrackType.h"

#include <algorithm>
#include <array>

#include "engine/system/Debug.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataMacro.h"

namespace {

Symbol MacroElement(Symbol macro, int index) {
  const DataArray* symbols = DataGetMacro(macro);
  if (!symbols) Fatal("The configuration does not define %s", macro);
  return symbols->Sym(index);
}

template <class Enum>
Enum FromSymbol(Symbol name, Symbol (*toSymbol)(Enum), Enum none) {
  for (int value = 0; value < none; ++value) {
    if (toSymbol(static_cast<Enum>(value)) == name) return static_cast<Enum>(value);
  }
  return none;
}

}  // namespace

Symbol TrackTypeToSym(TrackType type) { return MacroElement("TRACK_SYMBOLS", type); }

TrackType SymToTrackType(Symbol name) {
  static const std::array<Symbol, kTrackNone> kNames{"drum", "bass", "guitar", "vocals"};
  return static_cast<TrackType>(std::ranges::find(kNames, name) - kNames.begin());
}

Symbol ControllerTypeToSym(ControllerType type) {
  return MacroElement("CHAR_INSTRUMENT_SYMBOLS", type);
}

ControllerType SymToControllerType(Symbol name) {
  return FromSymbol(name, ControllerTypeToSym, kControllerNone);
}

Symbol DifficultyToSym(Difficulty difficulty) { return MacroElement("DIFF_SYMBOLS", difficulty); }

Difficulty SymToDifficulty(Symbol name) {
  return FromSymbol(name, DifficultyToSym, kNumDifficulties);
}

Symbol WinMetricToSym(WinMetric metric) {
  switch (metric) {
    case kWinMetricScore:
      return "score";
    case kWinMetricStreak:
      return "streak";
    case kWinMetricStars:
      return "stars";
  }
  return {};
}

Difficulty DefaultDifficulty() {
  return static_cast<Difficulty>(SystemConfig("tour", "default_difficulty")->Int(1));
}

ControllerType TrackTypeToControllerType(TrackType type) {
  switch (type) {
    case kTrackDrum:
      return kControllerDrum;
    case kTrackBass:
    case kTrackGuitar:
      return kControllerGuitar;
    case kTrackVocals:
      return kControllerVocals;
    default:
      return kControllerNone;
  }
}

TrackType ControllerTypeToTrackType(ControllerType type) {
  switch (type) {
    case kControllerDrum:
      return kTrackDrum;
    case kControllerGuitar:
      return kTrackGuitar;
    case kControllerVocals:
      return kTrackVocals;
    default:
      return kTrackNone;
  }
}

int TrackTypeToGameCoopSlot(TrackType type) {
  constexpr std::array kBand{kTrackGuitar, kTrackDrum, kTrackVocals, kTrackBass};
  return static_cast<int>(std::ranges::find(kBand, type) - kBand.begin());
}

void CensorString(String& text) {
  std::ranges::replace_if(
      text, [](char c) { return c != ' '; }, 'X');
}
