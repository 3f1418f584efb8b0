#include "engine/os/System.h"

#include <random>

#include "engine/math/Rand.h"
#include "engine/obj/MathConfig.h"
#include "engine/obj/ObjUtil.h"
#include "engine/obj/ObjectDir.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/InitStack.h"
#include "engine/os/file/FileCache.h"
#include "engine/os/file/Path.h"
#include "engine/os/file/StreamChecksum.h"
#include "engine/os/input/Joypad.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/system/AutoTimer.h"
#include "engine/system/Debug.h"
#include "engine/system/Hyphenator.h"
#include "engine/system/Locale.h"
#include "engine/system/Options.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataFunc.h"
#include "engine/system/data/DataLoader.h"
#include "engine/system/data/DataRestricted.h"
#include "platform/machine/Clock.h"
#include "platform/machine/Storage.h"

namespace {

/// On the heap, so that a fatal error does not unwind it among the destructors of statics.
InitStack* sSystems = nullptr;
bool sExitRequested = false;

void FileInit(const SystemOptions& options) {
  platform::SetDiscFolder(OptionStr("disc", options.discFolder));
  platform::SetUserFolder(OptionStr("user_folder", options.userFolder));
  SetFileChecksumData(ReadFileChecksums(kChecksumFile));
}

void FileTerminate() {
  SetFileChecksumData({});
  platform::SetDiscFolder({});
  platform::SetUserFolder({});
}

/// A run on the stepped clock is repeatable, its random numbers included.
void RandInit() {
  const int fallback = platform::Clock::IsStepped() ? 0 : static_cast<int>(std::random_device()());
  SeedRand(OptionInt("seed", fallback));
}

DataNode OnExit(DataArray* call) {
  if (DataMayReachSystem(call)) SystemRequestExit();
  return 0;
}

void ScriptInit() {
  DataInit();
  DataLoader::Register();
  DataRegisterFunc("exit", OnExit);
}

void ConfigInit(const SystemOptions& options) {
  if (options.configFile.empty()) return SystemConfigInitFromText(options.configText);
  if (!platform::StatusOf(FileQualifiedFilename(options.configFile))) {
    Fatal("The game's data is not in %s", platform::DiscFolder());
  }
  SystemConfigInit(options.configFile);
}

}  // namespace

void SystemInit(const SystemOptions& options) {
  sExitRequested = false;
  sSystems = new InitStack;
  InitStack& systems = *sSystems;
  systems.Start([&] { OptionInit(options.arguments); }, OptionTerminate);
  systems.Start([&] { FileInit(options); }, FileTerminate);
  RandInit();
  systems.Start(LoadMgr::Init, LoadMgr::Terminate);
  systems.Start(ScriptInit, DataTerminate);
  systems.Start(ObjectInit, ObjectTerminate);
  systems.Start(ObjectDir::Init, ObjectDir::Terminate);
  systems.Start([&] { ConfigInit(options); }, SystemConfigTerminate);
  systems.Start([] { AutoTimer::Init(FindSystemConfig("timers")); }, AutoTimer::Terminate);
  systems.Start([] { Locale::Init(FindSystemConfig("locale")); }, Locale::Terminate);
  systems.Start([] { Hyphenator::Init(FindSystemConfig("hyphenation")); }, Hyphenator::Terminate);
  MathInit();
  systems.Start(TaskMgr::Init, TaskMgr::Terminate);
  systems.Start([&] { JoypadInit(options.useDevices); }, JoypadTerminate);
  systems.Start([&] { PlatformMgr::Init(options.configFile); }, PlatformMgr::Terminate);
}

void SystemPoll() {
  AutoTimer::ResetTimers();
  JoypadPoll();
  FileCache::PollAll();
  TheLoadMgr->Poll();
  ThePlatformMgr->Poll();
}

void SystemTerminate() { delete std::exchange(sSystems, nullptr); }

void SystemRequestExit() { sExitRequested = true; }

bool SystemExitRequested() { return sExitRequested; }
