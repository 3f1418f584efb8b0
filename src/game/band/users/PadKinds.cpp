#include "game/band/users/PadKinds.h"

#include "engine/os/input/Joypad.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataConvert.h"

ControllerType GetConnectedControllerType(int pad) {
  return SystemConfig("joypad", "instrument_mapping")
      ->FindOr(JoypadControllerTypePadNum(pad), kControllerNone);
}

bool IsDedicatedPad(int pad) {
  const Symbol kind = JoypadControllerTypePadNum(pad);
  return kind == "wii_roguitar" || kind == "wii_rodrums";
}

bool PadCanStandIn(int pad, ControllerType type) {
  return !IsDedicatedPad(pad) && GetConnectedControllerType(pad) == type;
}
