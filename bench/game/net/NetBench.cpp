#include <benchmark/benchmark.h>

#include "bench/support/AllocationCounter.h"
#include "engine/os/System.h"
#include "game/net/session/NetSession.h"
#include "tests/game/net/support/PlainGame.h"

namespace {

constexpr char kConfig[] = R"(
  (net
     (session (join_wait_time 0) (game_start_delay 0) (connection_timeout 10000)
        (max_connection_silence 10000))
     (server (address "") (port 1) (login_timeout 1) (name "Ann") (access_key "key")
        (guest_password "") (password ""))
     (emulator (bandwidth -1 -1) (jitter 0 0) (latency 0 0))))";

/// What the network layer costs the main thread in each frame of a song for four on one machine.
void IdlePoll(benchmark::State& state) {
  SystemInit({.configFile = "", .configText = kConfig, .useDevices = false});
  {
    PlainGame game;
    TheNetSession->Reset(0, false);
    for (int player = 1; player < game.MaxUsers(); ++player) TheNetSession->AddLocalPlayer(player);
    TheNetSession->SetAllLocalReadyStatus(true);
    TheNetSession->DoneLoading();
    TheNet->Poll();
    if (TheNetSession->GetState() != NetSession::kInGame) state.SkipWithError("No game started");

    AllocationCounter allocations(state);
    for (auto _ : state) TheNet->Poll();
  }
  SystemTerminate();
}

BENCHMARK(IdlePoll)->Name("Net/IdlePoll");

}  // namespace
