#pragma once

#include <memory>

class Rnd;
namespace platform {
class Window;
}

/// The foundation and the renderer's back end with the game's own disc, drawing into memory.
class RenderRig {
 public:
  static constexpr int kWidth = 1280;
  static constexpr int kHeight = 720;

  RenderRig();
  RenderRig(const RenderRig&) = delete;
  ~RenderRig();

  static std::unique_ptr<platform::Window> OpenWindow();
  /// Waits until everything so far has really been drawn.
  static void Finish();

 private:
  std::unique_ptr<platform::Window> mWindow;
  std::unique_ptr<Rnd> mRenderer;
};
