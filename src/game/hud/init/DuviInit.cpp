#include "game/hud/init/DuviInit.h"

#include "engine/char/composite/CompositeCharacter.h"
#include "engine/system/data/DataMacro.h"
#include "game/hud/camera/DuviCamShot.h"
#include "game/hud/gauges/DuviLeadMeter.h"
#include "game/hud/gauges/DuviMeshLauncher.h"
#include "game/hud/gauges/DuviScoreDisplay.h"
#include "game/hud/gauges/DuviStarMeter.h"
#include "game/hud/gauges/DuviStreakDisplay.h"
#include "game/hud/lane/VocalTrackDir.h"
#include "game/hud/loading/LoadingPanelDir.h"
#include "game/hud/meters/CrowdMeterIcon.h"
#include "game/hud/meters/DuviCrowdMeter.h"
#include "game/hud/meters/DuviPowerMeter.h"
#include "game/hud/meters/EndingBonus.h"
#include "game/hud/meters/Scoreboard.h"
#include "game/hud/meters/StreakMeter.h"
#include "game/hud/panel/H2HTrackPanelDir.h"
#include "game/hud/panel/TrackPanelDir.h"
#include "game/hud/track/GemTrackDir.h"
#include "game/hud/widgets/WidgetsInit.h"

namespace {

bool IsWanted() { return DataGetMacro("INIT_DUVI") != nullptr; }

}  // namespace

void DuviInit() {
  if (!IsWanted()) return;
  CompositeCharacter::Init();
  Vtn::Object::Register<DuviCamShot>();
  WidgetsInit();
  Vtn::Object::Register<LoadingPanelDir>();
  Vtn::Object::Register<CrowdMeterIcon, DuviCrowdMeter, DuviPowerMeter, EndingBonus, Scoreboard,
                        StreakMeter>();
  Vtn::Object::Register<DuviLeadMeter, DuviMeshLauncher, DuviScoreDisplay, DuviStarMeter,
                        DuviStreakDisplay>();
  Vtn::Object::Register<GemTrackDir, H2HTrackPanelDir, TrackPanelDir, VocalTrackDir>();
}

void DuviTerminate() {
  if (IsWanted()) WidgetsTerminate();
}
