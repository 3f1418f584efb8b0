#include "game/hud/widgets/WidgetsInit.h"

#include "engine/char/outfit/OutfitConfig.h"
#include "game/hud/widgets/DuviButton.h"
#include "game/hud/widgets/DuviHighlight.h"
#include "game/hud/widgets/DuviLabel.h"
#include "game/hud/widgets/DuviList.h"
#include "game/hud/widgets/DuviSwatch.h"
#include "game/hud/widgets/EventCompleteDir.h"
#include "game/hud/widgets/Label3d.h"
#include "game/hud/widgets/LayerDir.h"
#include "game/hud/widgets/PlayerDiffIcon.h"
#include "game/hud/widgets/RenderDir.h"
#include "game/hud/widgets/WorldMapDir.h"

void WidgetsInit() {
  DuviButton::Init();
  DuviHighlight::Init();
  DuviLabel::Init();
  DuviList::Init();
  OutfitConfig::Init();  // Swatches need its palettes.
  DuviSwatch::Init();
  Vtn::Object::Register<EventCompleteDir, Label3d>();
  LayerDir::Init();
  PlayerDiffIcon::Init();
  RenderDir::Init();
  WorldMapDir::Init();
}

void WidgetsTerminate() {
  LayerDir::Terminate();
  DuviSwatch::Terminate();
  WorldMapDir::Terminate();
}
