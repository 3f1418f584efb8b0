#pragma once

#include "engine/os/InitStack.h"
#include "support/ui/UITest.h"

/// The interface with the game's widgets and sound, in the plain look.
class WidgetsTest : public UITest {
 protected:
  WidgetsTest();
  ~WidgetsTest() override;

  void RunMs(int ms) { Frames(static_cast<int>(ms / kFrameMs)); }
  void DrawUI() {
    Draw([] { TheUI->Draw(); });
  }

 private:
  InitStack mLibraries;
};
