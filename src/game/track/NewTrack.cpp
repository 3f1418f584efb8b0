#include "game/track/Track.h"
#include "game/track/gems/GemTrack.h"
#include "game/vocals/lane/VocalTrack.h"

std::unique_ptr<Track> NewTrack(int player, Symbol type) {
  if (type.View() == "vocals") return std::make_unique<VocalTrack>(player, type);
  return std::make_unique<GemTrack>(player, type);
}
