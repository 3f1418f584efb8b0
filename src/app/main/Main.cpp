#include <algorithm>
#include <cstdio>

#include "app/App.h"
#include "engine/system/Debug.h"
#include "middleware/base/diagnostics/Log.h"

namespace {

constexpr char kUsage[] = R"(Usage: duvi [OPTION]...
  --fullscreen           start in full screen (F11 switches)
  --width N --height N   the size of the window
  --language CODE        the language of the texts
  --server HOST[:PORT]   go online, through the duvi-backend there
  --name NAME            what other players call you
  --net_port PORT        the UDP port for online play, in place of 9103
  --disc FOLDER          read the game's data from there
  --user_folder FOLDER   keep saves and songs there
  --config FILE          another top configuration file
  --define NAME[=VALUE]  define a script macro
  --profile              print how long each song takes to load
  --seed NUMBER          make the random numbers repeatable
  --offscreen            draw into memory, without a window
  --frames COUNT         exit after so many frames
  --verbose              print warnings, such as why a song pack is left out
)";

/// They are for those who work on the game or its data.
void SilenceDiagnostics() {
  SetWarningHandler([](std::string_view) {});
  Dideze::EventLog::GetInstance()->SetDevice(nullptr);
  Dideze::TraceLog::GetInstance()->SetDevice(nullptr);
}

}  // namespace

int main(int argc, char** argv) {
  const std::vector<std::string> arguments(argv + 1, argv + argc);
  if (std::ranges::count(arguments, "--help")) {
    std::fputs(kUsage, stdout);
    return 0;
  }
  if (!std::ranges::count(arguments, "--verbose")) SilenceDiagnostics();
  App app({.arguments = arguments});
  app.Run();
  return 0;
}
