#pragma once

#include <cstdint>
#include <memory>

#include "app/Splash.h"
#include "engine/obj/ObjDirPtr.h"
#include "engine/os/InitStack.h"
#include "engine/os/System.h"
#include "platform/machine/QuitSignals.h"

class Rnd;
namespace platform {
class Window;
}

/// The whole game. Making it starts every system in order, and destroying it ends them in reverse.
/// There is one at a time, owned by `main` or by a test.
class App {
 public:
  static constexpr int kFramesPerSecond = 60;

  explicit App(const SystemOptions& options);
  /// Saves what has changed since the last time.
  ~App();

  /// Runs frames until the game should end.
  void Run();
  /// Polls and draws once, then waits until the next frame is due; a stepped clock is moved there.
  void RunFrame();
  /// Frames that are not drawn take a fraction of the time, for whoever only needs their outcome.
  void SetDrawing(bool drawing);
  /// True once the window is closed, a signal has come, or the game or the options have said so.
  bool ShouldExit() const;

 private:
  void StartEngine(const SystemOptions& options);
  void StartGame();
  void OpenWindow();
  void CloseWindow();
  void StartRenderer();
  void StopRenderer();
  void LoadCommonBank();
  void Poll();
  bool IsPlayerAway() const;
  void Draw();
  void WaitForNextFrame();

  platform::QuitSignals mQuitSignals;
  std::unique_ptr<platform::Window> mWindow;
  std::unique_ptr<Rnd> mRenderer;
  Splash mSplash;
  ObjDirPtr<ObjectDir> mCommonBank;
  /// Held so that no song has to load the gems and their textures again.
  ObjDirPtr<ObjectDir> mSharedTrack;
  int64_t mFrameCount = 0;
  bool mDrawing = true;
  /// Negative for none.
  int mFrameLimit = -1;
  int64_t mNextFrameNanos = 0;
  InitStack mSystems;
};
