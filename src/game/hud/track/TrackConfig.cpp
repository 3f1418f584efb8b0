#include "game/hud/track/TrackConfig.h"

#include "engine/system/SystemConfig.h"

String TrackConfig::GetSlotColor(int slot) const {
  if (IsDrumTrack() && mLefty) slot = MirrorDrumSlot(slot);
  return SystemConfig("track_graphics", "slot_colors")->Str(slot + 1);
}
