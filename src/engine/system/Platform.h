#pragma once

#include "engine/system/Symbol.h"

/// The machines that data can be meant for. Scene files hold these numbers.
enum Platform : int {
  kPlatformNone,
  kPlatformPS2,
  kPlatformXbox,
  kPlatformPC,
  kPlatformPS3,
  kPlatformWii
};

/// The one whose data this program reads.
inline constexpr Platform kSystemPlatform = kPlatformWii;

/// The empty symbol for kPlatformNone and for numbers that name no platform.
Symbol PlatformSymbol(Platform platform);

/// The graphics mode lives in the script variable "gfx_mode".
void SetGfxMode(int mode);
