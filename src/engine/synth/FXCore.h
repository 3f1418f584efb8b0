#pragma once

/// Which effect buses a sound feeds while its effects are on. Songs and scenes hold these numbers.
enum FXCore : int { kFXCoreNone = -1, kFXCore0, kFXCore1, kFXCore2 };

/// What an effect bus runs. The configuration holds these numbers.
enum FXMode : int {
  kFXModeOff = 0,
  kFXModeReverb = 7,
  kFXModeDelay = 8,
  kFXModeChorus = 10,
  kFXModeWideChorus = 11,
  kFXModeFlanger = 12,
};
