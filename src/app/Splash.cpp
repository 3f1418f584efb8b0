#include "app/Splash.h"

#include "engine/rnd/Rnd.h"
#include "engine/system/Options.h"
#include "engine/system/SystemConfig.h"
#include "platform/machine/Clock.h"
#include "platform/machine/Thread.h"

using platform::Clock;

void Splash::Show() {
  const DataArray* config = SystemConfig("splash");
  mScene.LoadFile(FilePath(config->Find<String>("scene")));
  TheRnd->BeginDrawing();
  if (mScene) mScene->DrawShowing();
  TheRnd->EndDrawing();

  const float seconds = OptionBool("fast") ? 0 : config->Find<float>("min_seconds");
  mEndNanos = Clock::Nanos() + static_cast<int64_t>(seconds * Clock::kNanosPerSecond);
}

void Splash::Finish() {
  mScene.Reset();
  platform::SleepUntil(mEndNanos);
}
