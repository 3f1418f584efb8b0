#include "game/track/TrackInit.h"

#include "game/track/scene/TrackDir.h"
#include "game/track/scene/TrackWidget.h"

void TrackInit() { Vtn::Object::Register<TrackDir, TrackWidget>(); }
