#include "platform/window/Window.h"

#include <SDL.h>
#include <dlfcn.h>
#include <link.h>

#include <algorithm>
#include <utility>
#include <vector>

#include "platform/machine/Thread.h"
#include "platform/window/DisplayServer.h"

namespace platform {
namespace {

constexpr int kAspectWidth = 16;
constexpr int kAspectHeight = 9;
constexpr int kMinWidth = 640;
constexpr int kMinHeight = 360;
constexpr int kFrameRate = 60;

bool HasDisplay() {
  return SDL_getenv("DISPLAY") || SDL_getenv("WAYLAND_DISPLAY") || SDL_getenv("SDL_VIDEODRIVER");
}

void RequestCoreContext() {
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 3);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
  // Frames are drawn elsewhere and only copied to the window.
  SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);
  for (SDL_GLattr channel : {SDL_GL_RED_SIZE, SDL_GL_GREEN_SIZE, SDL_GL_BLUE_SIZE}) {
    SDL_GL_SetAttribute(channel, 8);
  }
}

/// Graphics drivers never free their global tables, so unloading one would leak them.
void KeepDriversLoaded() {
  using Names = std::vector<std::string>;
  Names libraries;
  dl_iterate_phdr(
      [](dl_phdr_info* library, size_t, void* names) {
        static_cast<Names*>(names)->push_back(library->dlpi_name);
        return 0;
      },
      &libraries);
  for (const std::string& name : libraries) {
    if (void* handle = dlopen(name.c_str(), RTLD_LAZY | RTLD_NOLOAD | RTLD_NODELETE))
      dlclose(handle);
  }
}

bool IsFullscreenKey(const SDL_Event& event) {
  if (event.type != SDL_KEYDOWN || event.key.repeat) return false;
  const SDL_Keysym& key = event.key.keysym;
  return key.scancode == SDL_SCANCODE_F11 ||
         (key.scancode == SDL_SCANCODE_RETURN && key.mod & KMOD_LALT);
}

/// Keyboard and pad events stay queued for the input devices; nobody reads the others.
void DiscardUnreadEvents() {
  SDL_FlushEvents(SDL_FIRSTEVENT, SDL_KEYDOWN - 1);
  SDL_FlushEvents(SDL_KEYMAPCHANGED, SDL_JOYAXISMOTION - 1);
  SDL_FlushEvents(SDL_FINGERDOWN, SDL_LASTEVENT);
}

}  // namespace

PixelRect FitWidescreen(int width, int height) {
  const int fitWidth = std::min(width, height * kAspectWidth / kAspectHeight);
  const int fitHeight = std::min(height, width * kAspectHeight / kAspectWidth);
  return {(width - fitWidth) / 2, (height - fitHeight) / 2, fitWidth, fitHeight};
}

std::unique_ptr<Window> Window::Open(const WindowOptions& options, std::string& error) {
  std::unique_ptr<Window> window(new Window);
  if (!window->StartVideo(options.offscreen || !HasDisplay()) || !window->Create(options)) {
    error = SDL_GetError();
    return nullptr;
  }
  sCurrent = window.get();
  SDL_AddEventWatch(WatchEvents, sCurrent);
  return window;
}

Window::~Window() {
  SDL_DelEventWatch(WatchEvents, this);
  if (sCurrent == this) sCurrent = nullptr;
  // SDL would wait for the server's answers, or have Xlib end the program.
  if (mDisplayLost) return;
  if (mContext) SDL_GL_DeleteContext(mContext);
  if (mWindow) SDL_DestroyWindow(mWindow);
  if (mVideoStarted) SDL_QuitSubSystem(SDL_INIT_VIDEO);
  if (!SDL_WasInit(0)) SDL_Quit();
}

bool Window::StartVideo(bool offscreen) {
  SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
  if (offscreen) SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "offscreen", SDL_HINT_OVERRIDE);
  mVideoStarted = SDL_InitSubSystem(SDL_INIT_VIDEO) == 0;
  if (!mVideoStarted) return false;
  mOffscreen = SDL_strcmp(SDL_GetCurrentVideoDriver(), "offscreen") == 0;
  // SDL falls back on memory by itself, where nobody would see the game.
  if (mOffscreen && !offscreen && !SDL_getenv("SDL_VIDEODRIVER")) {
    SDL_SetError("the display cannot be reached");
    return false;
  }
  return true;
}

bool Window::Create(const WindowOptions& options) {
  RequestCoreContext();
  mWindow = SDL_CreateWindow(options.title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED,
                             options.width, options.height,
                             SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI);
  if (!mWindow) return false;
  mContext = SDL_GL_CreateContext(mWindow);
  if (!mContext) return false;
  KeepDriversLoaded();
  WatchDisplayServer(mWindow, mDisplayLost);
  if (!mOffscreen) {
    SDL_SetWindowMinimumSize(mWindow, kMinWidth, kMinHeight);
    SetFullscreen(options.fullscreen);
  }
  return true;
}

bool Window::AcquireContext() { return SDL_GL_MakeCurrent(mWindow, mContext) == 0; }

void Window::ReleaseContext() {
  SDL_GL_MakeCurrent(mWindow, nullptr);
  // SDL frees what it keeps for a thread only when it started that thread itself.
  if (!IsMainThread()) SDL_TLSCleanup();
}

void Window::Present() {
  FitSwapInterval();
  SDL_GL_SwapWindow(mWindow);
}

// Waiting for the vertical blank of a display slower than the game would slow the game down, and
// the window may have been moved to one.
void Window::FitSwapInterval() {
  SDL_DisplayMode mode{};
  SDL_GetCurrentDisplayMode(SDL_GetWindowDisplayIndex(mWindow), &mode);
  const int interval = mVerticalSync && mode.refresh_rate >= kFrameRate - 1 ? 1 : 0;
  if (mSwapInterval != interval) SDL_GL_SetSwapInterval(mSwapInterval.emplace(interval));
}

PixelRect Window::Drawable() const {
  PixelRect area;
  SDL_GL_GetDrawableSize(mWindow, &area.width, &area.height);
  return area;
}

PixelRect Window::Picture() const {
  const PixelRect area = Drawable();
  return FitWidescreen(area.width, area.height);
}

void Window::Poll() {
  SDL_PumpEvents();
  if (SDL_HasEvent(SDL_QUIT)) mCloseRequested = true;
  DiscardUnreadEvents();

  if (std::exchange(mFullscreenKeyPressed, false)) SetFullscreen(!IsFullscreen());
}

int Window::WatchEvents(void* window, SDL_Event* event) {
  Window& self = *static_cast<Window*>(window);
  if (IsFullscreenKey(*event)) self.mFullscreenKeyPressed = true;
  if (event->type == SDL_WINDOWEVENT) {
    if (event->window.event == SDL_WINDOWEVENT_FOCUS_LOST) self.mKeyboardAway = true;
    if (event->window.event == SDL_WINDOWEVENT_FOCUS_GAINED) self.mKeyboardAway = false;
  }
  return 0;
}

void Window::RequestClose() {
  SDL_Event event{.type = SDL_QUIT};
  SDL_PushEvent(&event);
}

bool Window::IsFullscreen() const { return SDL_GetWindowFlags(mWindow) & SDL_WINDOW_FULLSCREEN; }

bool Window::IsMinimized() const { return SDL_GetWindowFlags(mWindow) & SDL_WINDOW_MINIMIZED; }

void Window::AllowScreenSaver(bool allowed) {
  allowed ? SDL_EnableScreenSaver() : SDL_DisableScreenSaver();
}

void Window::SetFullscreen(bool fullscreen) {
  SDL_SetWindowFullscreen(mWindow, fullscreen ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
  SDL_ShowCursor(fullscreen ? SDL_DISABLE : SDL_ENABLE);
}

}  // namespace platform
