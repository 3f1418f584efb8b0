#include "game/hud/init/TrackInit.h"

#include "game/hud/track/TrackDir.h"
#include "game/hud/track/TrackWidget.h"

void TrackInit() { Vtn::Object::Register<TrackDir, TrackWidget>(); }
