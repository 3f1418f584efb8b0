#include "engine/system/Platform.h"

#include <array>

#include "engine/system/data/DataContext.h"

Symbol PlatformSymbol(Platform platform) {
  static constexpr std::array kNames{"", "ps2", "xbox", "pc", "ps3", "wii"};
  const auto index = static_cast<size_t>(platform);
  return index < kNames.size() ? Symbol(kNames[index]) : Symbol();
}

void SetGfxMode(int mode) { DataVariable("gfx_mode") = mode; }
