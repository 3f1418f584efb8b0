#include "game/hud/widgets/WidgetsInit.h"

#include "game/hud/widgets/DuviButton.h"
#include "game/hud/widgets/DuviHighlight.h"
#include "game/hud/widgets/DuviLabel.h"

void WidgetsInit() {
  DuviButton::Init();
  DuviHighlight::Init();
  DuviLabel::Init();
}
