#include "game/track/Track.h"
#include "game/track/gems/GemTrack.h"

std::unique_ptr<Track> NewTrack(int player, Symbol type) {
  // TODO(vocals): a VocalTrack for the type "vocals".
  return std::make_unique<GemTrack>(player, type);
}
