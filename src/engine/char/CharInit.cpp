#include "engine/char/CharInit.h"

#include "engine/char/CharMotionInit.h"
#include "engine/char/clips/CharClipGroup.h"
#include "engine/char/clips/CharClipSamples.h"
#include "engine/char/clips/CharClipSet.h"
#include "engine/char/clips/CharDriver.h"
#include "engine/char/clips/CharWeightSetter.h"
#include "engine/char/skeleton/CharFaceServo.h"
#include "engine/char/skeleton/CharServoBone.h"
#include "engine/char/skeleton/Character.h"
#include "engine/char/skeleton/Waypoint.h"

void CharInit() {
  Vtn::Object::Register<Character, CharServoBone, CharFaceServo, Waypoint>();
  Vtn::Object::Register<CharClipSamples, CharClipGroup, CharClipSet, CharDriver,
                        CharWeightSetter>();
  CharMotionInit();
}
