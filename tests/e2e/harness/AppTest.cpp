#include "e2e/harness/AppTest.h"

#include <cmath>

#include "engine/rnd/wii/WiiRnd.h"
#include "engine/world/venue/WorldDir.h"
#include "platform/machine/Clock.h"

namespace {

int FramesIn(float seconds) { return static_cast<int>(std::ceil(seconds * App::kFramesPerSecond)); }

}  // namespace

void AppTest::Launch(std::vector<std::string> arguments, bool useDevices) {
  platform::Clock::SetStepped(true);
  arguments.insert(arguments.begin(), {"--offscreen", "--fast"});
  mApp.emplace(SystemOptions{.arguments = std::move(arguments),
                             .userFolder = mUserFolder.Path(),
                             .useDevices = useDevices});
}

void AppTest::Quit() {
  mPads.clear();
  mApp.reset();
}

VirtualPad& AppTest::Plug(Symbol type) {
  VirtualPad& pad = *mPads.emplace_back(std::make_unique<VirtualPad>(type));
  RunFrames(1);
  return pad;
}

void AppTest::Tap(VirtualPad& pad, JoypadButton button) {
  pad.Press(button);
  RunFrames(1);
  pad.Release(button);
  RunFrames(1);
}

void AppTest::RunFrames(int count) {
  for (int frame = 0; frame < count; ++frame) Game().RunFrame();
}

void AppTest::RunSeconds(float seconds) { RunFrames(FramesIn(seconds)); }

bool AppTest::RunUntil(const std::function<bool()>& done, float maxSeconds) {
  for (int frames = FramesIn(maxSeconds); frames > 0 && !done(); --frames) RunFrames(1);
  return done();
}

void AppTest::DrawPicture(const std::function<void()>& runFrame) {
  Game().SetDrawing(true);
  runFrame();
  for (const int awaited : {int{kProcFirstSlice}, kProcSecondSlice | kProcPost}) {
    while (TheWorld && !TheRnd->ProcAndLock() && TheRnd->ProcCommands() != awaited) runFrame();
  }
  Game().SetDrawing(false);
}

Picture AppTest::Screenshot(std::string_view name) {
  Picture picture(TheWiiRnd->ReadScreen());
  picture.Save(name);
  return picture;
}
