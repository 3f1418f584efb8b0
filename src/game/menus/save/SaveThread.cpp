#include "game/menus/save/SaveThread.h"

#include "engine/rnd/Rnd.h"
#include "game/menus/save/SaveScreen.h"
#include "game/menus/shell/DuviUI.h"
#include "platform/machine/Clock.h"
#include "platform/window/Window.h"

using platform::Window;

namespace {

constexpr int64_t kFrameNanos = platform::Clock::kNanosPerSecond / 60;

void DrawUntilStopped(platform::Thread& thread) {
  if (!Window::Current()->AcquireContext()) return;
  while (thread.Rest(kFrameNanos)) {
    TheRnd->BeginDrawing();
    TheDuviUI->Draw();
    TheRnd->EndDrawing();
  }
  Window::Current()->ReleaseContext();
}

}  // namespace

SaveThread::SaveThread() {
  const bool isShowing = TheUI && dynamic_cast<SaveScreen*>(TheUI->CurrentScreen());
  if (!Window::Current() || !isShowing) return;
  Window::Current()->ReleaseContext();
  mThread.emplace("save", DrawUntilStopped);
}

SaveThread::~SaveThread() {
  if (!mThread) return;
  mThread.reset();
  Window::Current()->AcquireContext();
}
