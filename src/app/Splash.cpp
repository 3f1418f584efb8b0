#include "app/Splash.h"

#include "engine/obj/ObjDirPtr.h"
#include "engine/rnd/Rnd.h"
#include "engine/system/Options.h"
#include "engine/system/SystemConfig.h"
#include "engine/ui/PanelDir.h"
#include "platform/machine/Clock.h"
#include "platform/machine/Thread.h"

using platform::Clock;

void Splash::Show() {
  const DataArray* config = SystemConfig("splash");
  ObjDirPtr<PanelDir> scene;
  scene.LoadFile(FilePath(config->Find<String>("scene")));
  TheRnd->BeginDrawing();
  if (scene) scene->DrawShowing();
  TheRnd->EndDrawing();

  const float seconds = OptionBool("fast") ? 0 : config->Find<float>("min_seconds");
  mEndNanos = Clock::Nanos() + static_cast<int64_t>(seconds * Clock::kNanosPerSecond);
}

void Splash::Finish() const { platform::SleepUntil(mEndNanos); }
