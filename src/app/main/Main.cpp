#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "app/App.h"
#include "engine/system/Debug.h"
#include "engine/system/Options.h"
#include "middleware/base/diagnostics/Log.h"

namespace {

// scripts/play prints it too, before anything is built.
constexpr char kUsage[] =
#include "app/main/Usage.inc"
    ;

/// They are for those who work on the game or its data.
void SilenceDiagnostics() {
  SetWarningHandler([](std::string_view) {});
  Dideze::EventLog::GetInstance()->SetDevice(nullptr);
  Dideze::TraceLog::GetInstance()->SetDevice(nullptr);
}

}  // namespace

int main(int argc, char** argv) {
  const std::vector<std::string> arguments(argv + 1, argv + argc);
  if (const std::optional<int> status = OptionExit(arguments, kUsage)) return *status;
  if (!std::ranges::count(arguments, "--verbose")) SilenceDiagnostics();
  App app({.arguments = arguments});
  app.Run();
  return EXIT_SUCCESS;
}
