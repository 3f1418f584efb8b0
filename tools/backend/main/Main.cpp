// The stand-in for the online servers. It runs until it is interrupted.

#include <array>
#include <cstdio>
#include <cstdlib>

#include "backend/BackEndServer.h"
#include "backend/services/ConfigService.h"
#include "backend/services/LoginServices.h"
#include "backend/settings/BattleSettings.h"
#include "backend/settings/GameText.h"
#include "engine/os/System.h"
#include "engine/system/Debug.h"
#include "engine/system/Options.h"
#include "engine/system/data/DataConvert.h"
#include "engine/system/data/DataFile.h"
#include "middleware/backend/client/StreamManager.h"
#include "middleware/core/Scheduler.h"
#include "middleware/sockets/BerkeleySocketDriver.h"
#include "middleware/sockets/Socket.h"
#include "platform/machine/Clock.h"
#include "platform/machine/QuitSignals.h"
#include "platform/machine/Storage.h"
#include "platform/machine/Thread.h"
#include "platform/net/SecureRandom.h"

namespace {

// scripts/backend prints it too, before anything is built.
constexpr char kUsage[] =
#include "backend/main/Usage.inc"
    ;

constexpr uint32_t kDispatchBudgetMs = 50;
constexpr int64_t kRestNanos = 2 * platform::Clock::kNanosPerMilli;

struct Settings {
  uint32_t address = 0;
  uint16_t port = 0;
  String accessKey;
  String guestPassword;
  uint32_t outsideAddress = 0;
};

/// The file that the option names, or else that of the game's disc.
DataArrayPtr ReadConfig(const char* option, const char* discFile) {
  const String path = OptionStr(option, platform::DiscFolder() + "/config/" + discFile);
  const auto text = platform::ReadWholeFile(path);
  const DataArrayPtr file = text ? DataReadText(*text, path) : nullptr;
  if (!file) Fatal("Cannot read the %s in %s", option, path);
  return file;
}

Settings ReadSettings() {
  const DataArrayPtr file = ReadConfig("settings", "server.dta");
  const auto address = platform::ParseDottedAddress(OptionStr("address", "127.0.0.1"));
  const int port = OptionInt("port", file->Find<int>("port"));
  const auto outside = platform::ParseDottedAddress(OptionStr("outside", "0.0.0.0"));
  if (!address || !outside || port < 0 || port >= UINT16_MAX) Fatal("Bad address or port");
  return {*address, static_cast<uint16_t>(port), file->Find<String>("access_key"),
          file->Find<String>("guest_password"), *outside};
}

String ReadScript() {
  const String path = OptionStr("script", "");
  if (path.empty()) return {};
  const auto text = platform::ReadWholeFile(path);
  if (!text) Fatal("Cannot read the script in %s", path);
  return GameText(*text);
}

void ConfigureMiddleware(const Settings& settings) {
  static Dideze::BerkeleySocketDriver sDriver(settings.address);
  Dideze::Socket::SetDriver(&sDriver);
  Dideze::Core::s_bUsesThreads = false;
  Dideze::Network::UseCompressionAlgorithm(Dideze::Network::LZo);
  Dideze::StreamManager::SetSandboxAccessKey(settings.accessKey);
}

/// Starts anywhere, so that each game notices a service that has lost its data, and no friend key
/// of old names a stranger.
uint32_t RandomFirstPlayerID() {
  std::array<uint8_t, 3> bytes;
  platform::FillSecureRandom(bytes);
  return Dideze::Accounts::kGuestID + 1 + (bytes[0] | bytes[1] << 8 | bytes[2] << 16);
}

bool Serve(const Settings& settings) {
  const platform::QuitSignals quit;
  ConfigureMiddleware(settings);
  const String dataFolder = OptionStr("data", "");
  Dideze::BackEndServer server(settings.guestPassword, dataFolder);
  server.GetAccounts().SetFirstPlayerID(RandomFirstPlayerID());
  server.FindService<Dideze::ConnectionService>()->SetOutsideAddress(settings.outsideAddress);
  server.FindService<Dideze::ConfigService>()->SetScript(ReadScript());
  OpenBattles(server, *ReadConfig("battles", "battles.dta"));
  if (!server.GetStorage().Save()) {
    std::fprintf(stderr, "Cannot use the database in %s: %s\n", dataFolder.c_str(),
                 server.GetStorage().GetError().c_str());
    return false;
  }
  const String address = platform::FormatDottedAddress(settings.address);
  if (!server.Listen(settings.port)) {
    std::fprintf(stderr, "Cannot listen on %s:%u\n", address.c_str(), settings.port);
    return false;
  }
  std::printf("Listening on %s:%u\n", address.c_str(), server.GetPort());

  while (!quit.Received()) {
    Dideze::Scheduler::SingleThreadDispatch(kDispatchBudgetMs);
    platform::SleepUntil(platform::Clock::Nanos() + kRestNanos);
  }
  return true;
}

}  // namespace

int main(int argc, char** argv) {
  const std::vector<std::string> arguments(argv + 1, argv + argc);
  if (const std::optional<int> status = OptionExit(arguments, kUsage)) return *status;
  std::setvbuf(stdout, nullptr, _IOLBF, 0);
  SystemInit({.arguments = arguments, .configFile = "", .useDevices = false});
  const bool success = Serve(ReadSettings());
  SystemTerminate();
  return success ? EXIT_SUCCESS : EXIT_FAILURE;
}
