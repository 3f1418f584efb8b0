#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <string>

union SDL_Event;
struct SDL_Window;

namespace platform {

/// A rectangle of the window's pixels, measured from the bottom left as OpenGL does.
struct PixelRect {
  int x = 0;
  int y = 0;
  int width = 0;
  int height = 0;

  bool operator==(const PixelRect&) const = default;
};

/// The largest 16:9 rectangle centred in an area of the given size.
PixelRect FitWidescreen(int width, int height);

struct WindowOptions {
  std::string title = "Duvi";
  int width = 1280;
  int height = 720;
  bool fullscreen = false;
  /// Draws into memory even where there is a display.
  bool offscreen = false;
};

/// The game's resizable window and its OpenGL 3.3 core context. Where the machine has no display at
/// all it draws into memory. The application owns it; at most one is open at a time.
///
/// The context calls and `Present` belong to whichever thread holds the context; all else belongs
/// to the thread that opened the window.
class Window {
 public:
  /// Opens the window with its context held by the calling thread, or says why not and gives null.
  static std::unique_ptr<Window> Open(const WindowOptions& options, std::string& error);
  /// The open window, or null.
  static Window* Current() { return sCurrent; }

  Window(const Window&) = delete;
  Window& operator=(const Window&) = delete;
  ~Window();

  /// Takes the context for the calling thread. Its last holder must have released it.
  bool AcquireContext();
  void ReleaseContext();
  /// Shows what has been drawn into the default framebuffer.
  void Present();
  /// Whether Present waits for the display, as it does at first. It never waits for a slow one.
  void SetVerticalSync(bool sync) { mVerticalSync = sync; }

  /// Whether it draws into memory.
  bool IsOffscreen() const { return mOffscreen; }
  /// The whole default framebuffer.
  PixelRect Drawable() const;
  /// The part of it that shows the picture; the rest is black bars.
  PixelRect Picture() const;

  /// Serves the desktop's events, once a frame. F11 and Alt+Enter switch full screen.
  void Poll();
  /// Does what a click on the close button does.
  void RequestClose();
  bool CloseRequested() const { return mCloseRequested || mDisplayLost; }
  bool IsFullscreen() const;
  bool IsMinimized() const;
  /// Whether the desktop's keys have gone to another window.
  bool IsKeyboardAway() const { return mKeyboardAway; }
  void SetFullscreen(bool fullscreen);
  void AllowScreenSaver(bool allowed);

 private:
  Window() = default;
  bool StartVideo(bool offscreen);
  bool Create(const WindowOptions& options);
  void FitSwapInterval();
  /// Hears of each event as it arrives, even of a tap that is over when the next frame looks.
  static int WatchEvents(void* window, SDL_Event* event);

  static inline Window* sCurrent = nullptr;

  SDL_Window* mWindow = nullptr;
  void* mContext = nullptr;
  bool mVideoStarted = false;
  bool mOffscreen = false;
  bool mVerticalSync = true;
  std::optional<int> mSwapInterval;  ///< Once it has been set.
  bool mCloseRequested = false;
  std::atomic<bool> mDisplayLost = false;  ///< Set by whichever thread notices.
  bool mFullscreenKeyPressed = false;      ///< Since the last poll.
  bool mKeyboardAway = false;
};

}  // namespace platform
