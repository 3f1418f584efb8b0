#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "app/App.h"
#include "engine/os/input/VirtualPad.h"
#include "support/EngineTest.h"
#include "support/picture/Picture.h"

/// The real game with the built disc, offscreen, on a stepped clock and with an empty user folder.
/// It is played with virtual pads. Any warning that the test does not claim fails it.
class AppTest : public testing::Test {
 protected:
  ~AppTest() override { Quit(); }

  /// Starts the game; after `Quit` it starts again with what it saved.
  void Launch(std::vector<std::string> arguments = {}, bool useDevices = false);
  void Quit();
  App& Game() { return mApp.value(); }

  /// Plugs a controller in until `Quit`, and runs a frame so that the game sees it.
  VirtualPad& Plug(Symbol type);
  /// Holds a button for one frame and lets the next one see it released.
  void Tap(VirtualPad& pad, JoypadButton button);

  void RunFrames(int count);
  void RunSeconds(float seconds);
  /// Runs frames until `done`; false if the game's time runs out first.
  [[nodiscard]] bool RunUntil(const std::function<bool()>& done, float maxSeconds = 30);

  /// For a game that is not being drawn: draws one frame, or as many as a new picture of the venue
  /// takes. `runFrame` runs each.
  void DrawPicture(const std::function<void()>& runFrame);

  static DataNode Script(std::string_view text) { return EngineTest::Script(text); }

  /// The last frame, which is also saved as shots/<name>.png in the build folder.
  static Picture Screenshot(std::string_view name);

  WarningWatch mWarnings;
  TempFolder mUserFolder;

 private:
  std::optional<App> mApp;
  std::vector<std::unique_ptr<VirtualPad>> mPads;
};
