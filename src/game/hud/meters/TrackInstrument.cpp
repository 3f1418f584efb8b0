#include "game/hud/meters/TrackInstrument.h"

TrackInstrument GetTrackInstrument(Symbol name) {
  if (name.View() == "drum") return kInstDrum;
  if (name.View() == "bass") return kInstBass;
  if (name.View() == "vocals") return kInstVocals;
  return kInstGuitar;
}
