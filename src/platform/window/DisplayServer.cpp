#include "platform/window/DisplayServer.h"

#include <SDL_syswm.h>
#include <dlfcn.h>

namespace platform {
namespace {

/// The functions that set Xlib's handlers; null unless SDL has loaded a library that has both.
struct XlibHandlers {
  XlibHandlers() {
    void* xlib = dlopen("libX11.so.6", RTLD_LAZY | RTLD_NOLOAD);
    if (!xlib) return;
    setError = reinterpret_cast<decltype(setError)>(dlsym(xlib, "XSetIOErrorHandler"));
    setExit = reinterpret_cast<decltype(setExit)>(dlsym(xlib, "XSetIOErrorExitHandler"));
    dlclose(xlib);
  }

  decltype(&XSetIOErrorHandler) setError = nullptr;
  decltype(&XSetIOErrorExitHandler) setExit = nullptr;
};

}  // namespace

void WatchDisplayServer(SDL_Window* window, std::atomic<bool>& lost) {
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version);
  if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return;

  const XlibHandlers xlib;
  if (!xlib.setError || !xlib.setExit) return;
  // By default each of them ends the program.
  xlib.setError([](Display*) { return 0; });
  xlib.setExit(
      info.info.x11.display,
      [](Display*, void* flag) { *static_cast<std::atomic<bool>*>(flag) = true; }, &lost);
}

}  // namespace platform
