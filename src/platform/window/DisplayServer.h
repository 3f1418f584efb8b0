#pragma once

#include <atomic>

struct SDL_Window;

namespace platform {

/// Sets `lost` when the server that shows the window goes away, so that the program can end in good
/// order. Xlib by itself would end it on the spot. `lost` must outlive the window.
void WatchDisplayServer(SDL_Window* window, std::atomic<bool>& lost);

}  // namespace platform
