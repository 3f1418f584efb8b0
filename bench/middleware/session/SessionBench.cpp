#include <benchmark/benchmark.h>

#include "middleware/base/diagnostics/Log.h"
#include "middleware/session/ProductFacade.h"
#include "middleware/session/Session.h"
#include "middleware/session/discovery/LANSessionDiscovery.h"
#include "platform/machine/Clock.h"

namespace Dideze {
namespace {

/// From nothing to a local game's one-station session. The teardown is not measured.
void CreateSession(benchmark::State& state) {
  EventLog::GetInstance()->SetLogLevel(EventLog::Always);
  Core::s_bUsesThreads = false;
  LANSessionDiscovery::s_ui16DefaultPort = 0;
  // The teardown's waits then take no time.
  platform::Clock::SetStepped(true);
  for (auto _ : state) {
    auto facade = std::make_unique<VuvU>();
    if (!Session::CreateSession(nullptr, false)) {
      state.SkipWithError("No session");
      break;
    }
    state.PauseTiming();
    facade.reset();
    state.ResumeTiming();
  }
  platform::Clock::SetStepped(false);
}
BENCHMARK(CreateSession)->Name("Replication/CreateSession")->Unit(benchmark::kMicrosecond);

}  // namespace

}  // namespace Dideze
