#include "engine/char/CharInit.h"

#include "engine/char/clips/CharClipGroup.h"
#include "engine/char/clips/CharClipSamples.h"
#include "engine/char/clips/CharClipSet.h"
#include "engine/char/clips/CharDriver.h"
#include "engine/char/clips/CharWeightSetter.h"
#include "engine/char/hair/CharCollide.h"
#include "engine/char/hair/CharHair.h"
#include "engine/char/motion/CharEyes.h"
#include "engine/char/motion/CharIKHand.h"
#include "engine/char/motion/CharIKMidi.h"
#include "engine/char/motion/CharIKRod.h"
#include "engine/char/motion/CharIKScale.h"
#include "engine/char/motion/CharLookAt.h"
#include "engine/char/motion/CharMirror.h"
#include "engine/char/motion/CharPosConstraint.h"
#include "engine/char/motion/CharStroke.h"
#include "engine/char/motion/CharTwist.h"
#include "engine/char/outfit/CharCuff.h"
#include "engine/char/skeleton/CharFaceServo.h"
#include "engine/char/skeleton/CharServoBone.h"
#include "engine/char/skeleton/Character.h"
#include "engine/char/skeleton/Waypoint.h"
#include "engine/system/data/DataFunc.h"

void CharInit() {
  Vtn::Object::Register<Character, CharServoBone, CharFaceServo, Waypoint>();
  Vtn::Object::Register<CharClipSamples, CharClipGroup, CharClipSet, CharDriver,
                        CharWeightSetter>();
  Vtn::Object::Register<CharLookAt, CharEyes, CharNeckTwist, CharForeTwist, CharMirror,
                        CharPosConstraint, CharStroke>();
  Vtn::Object::Register<CharIKHand, CharIKFoot, CharIKRod, CharIKScale, CharIKMidi>();
  Vtn::Object::Register<CharCollide, CharHair, CharCuff>();
  DataRegisterFunc("reset_hair", [](DataArray* call) {
    CharUtlResetHair(call->Obj<Character>(1));
    return DataNode();
  });
}
