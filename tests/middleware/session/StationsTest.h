#pragma once

#include <list>

#include "middleware/session/SessionTest.h"
#include "middleware/support/StationProcess.h"

namespace Dideze {

/// Stations in processes of their own, which talk over real sockets on the loopback. Their clocks
/// are stepped together, so no load on the machine can make one of them late.
class StationsTest : public SessionTest {
 public:
  /// The stations that this process's store holds and has not deleted.
  static int CountStations();
  /// The join or teardown that this process has under way.
  static CallContext& Pending();

 protected:
  static constexpr uint32_t kStepMs = 10;

  /// Makes the others leave too, in step, and expects a clean teardown of each.
  void TearDown() override;

  /// With a facade, but in no session.
  StationProcess& Start();
  StationProcess& Host();
  void BeginJoin(StationProcess& joiner, uint16_t port);
  qResult AwaitPending(StationProcess& station);
  qResult TryJoin(StationProcess& joiner, StationProcess& contact);
  StationProcess& Join(StationProcess& contact);
  /// A host and that many stations in all, once each of them knows all the others.
  void FormSession(int count);
  void Leave(StationProcess& station);

  StationProcess& At(int index) { return *std::next(mStations.begin(), index); }
  static DOHandle HandleOf(StationProcess& station);
  static uint16_t PortOf(StationProcess& station);

  void Step();
  void Wait(uint32_t milliseconds);
  [[nodiscard]] bool WaitUntil(const std::function<bool()>& done, uint32_t limitMs = 30'000);
  /// Until the condition holds in each station that is in a session.
  template <class Condition>
  [[nodiscard]] bool Everywhere(Condition condition, uint32_t limitMs = 30'000) {
    const auto holds = [=](StationProcess& station) {
      return !station.IsAlive() ||
             station.Run([=] { return !Session::GetInstance() || condition(); });
    };
    return WaitUntil([&] { return std::ranges::all_of(mStations, holds); }, limitMs);
  }

  /// These run in each new process.
  void (*mBeforeFacade)() = [] {};
  void (*mAfterFacade)() = [] {};
  std::list<StationProcess> mStations;
};

}  // namespace Dideze
