#pragma once

/// What the self-calibrating guitar reports on the X axis of its left stick.
enum LumiqMode : int {
  kLumiqLightSensor = 0,
  kLumiqAudioSensor = 1,
  kLumiqNormal = 2,  ///< No sensor: it is being played.
};

/// Asks the guitar on that pad for a mode. Does nothing for a number that is no pad's.
void JoypadSetLumiqMode(int pad, LumiqMode mode);
/// For whoever works the pad: the mode that was last asked for.
LumiqMode JoypadGetLumiqMode(int pad);
