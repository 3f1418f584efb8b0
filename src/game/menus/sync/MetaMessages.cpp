#include "game/menus/sync/MetaMessages.h"

#include "engine/obj/Message.h"
#include "engine/obj/ObjectDir.h"
#include "engine/ui/UIPanel.h"

void DuviEventPreviewMsg::Dispatch() {
  if (auto* panel = ObjectDir::sMainDir->Find<UIPanel>("tour_duvi_event_panel", false)) {
    panel->Handle(Message("play_preview", flag), false);
  }
}

void TriggerBackSoundMsg::Dispatch() {
  if (auto* synth = ObjectDir::sMainDir->Find<Vtn::Object>("synth")) {
    synth->Handle(Message("play", "button_down"), true);
  }
}
