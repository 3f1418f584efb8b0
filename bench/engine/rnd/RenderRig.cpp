#include "bench/engine/rnd/RenderRig.h"

#include <epoxy/gl.h>

#include "engine/os/System.h"
#include "engine/rnd/wii/WiiRnd.h"
#include "engine/system/Debug.h"
#include "platform/window/Window.h"

RenderRig::RenderRig() : mWindow(OpenWindow()) {
  SystemInit({.useDevices = false});
  mRenderer = std::make_unique<WiiRnd>(*mWindow);
  mRenderer->Init();
}

RenderRig::~RenderRig() {
  mRenderer->Terminate();
  mRenderer.reset();
  SystemTerminate();
}

std::unique_ptr<platform::Window> RenderRig::OpenWindow() {
  String error;
  auto window =
      platform::Window::Open({.width = kWidth, .height = kHeight, .offscreen = true}, error);
  if (!window) Fatal("Cannot draw offscreen: %s", error);
  return window;
}

void RenderRig::Finish() { glFinish(); }
