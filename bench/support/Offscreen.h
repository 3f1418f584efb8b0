#pragma once

#include "app/App.h"
#include "platform/machine/Clock.h"
#include "support/TempFolder.h"

/// Steps the clock, and gives the options of a game that needs no display or devices.
inline SystemOptions Offscreen(const TempFolder& userFolder) {
  platform::Clock::SetStepped(true);
  return {
      .arguments = {"--offscreen", "--fast"}, .userFolder = userFolder.Path(), .useDevices = false};
}

/// The same in a window so small that a software renderer has next to no pixels to fill.
inline SystemOptions TinyOffscreen(const TempFolder& userFolder) {
  SystemOptions options = Offscreen(userFolder);
  options.arguments.insert(options.arguments.end(), {"--width", "32", "--height", "18"});
  return options;
}
