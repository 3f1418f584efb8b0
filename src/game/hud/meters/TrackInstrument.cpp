#include "game/hud/meters/TrackInstrument.h"

TrackInstrument GetTrackInstrument(Symbol name) {
  for (TrackInstrument instrument : kTrackInstruments) {
    if (name.View() == kTrackInstrumentNames[instrument]) return instrument;
  }
  return kInstGuitar;
}
