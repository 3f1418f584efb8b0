#include "middleware/session/StationsTest.h"

#include "middleware/objects/store/IteratorOverDOs.h"

namespace Dideze {

int StationsTest::CountStations() { return SelectionIteratorTemplate<Station>().Count(); }

CallContext& StationsTest::Pending() {
  static CallContext sPending;
  return sPending;
}

void StationsTest::TearDown() {
  for (StationProcess& station : mStations) {
    if (!station.IsAlive()) continue;
    station.Run([] {
      Pending().Abandon();
      if (sFacade) sFacade->Terminate(&Pending());
    });
  }
  for (StationProcess& station : mStations) {
    if (station.IsAlive()) AwaitPending(station);
  }
}

StationProcess& StationsTest::Start() {
  StationProcess& station = mStations.emplace_back([] { sFacade.reset(); });
  station.Run(mBeforeFacade);
  station.Run([] {
    StationProcess::Allow(kPortTaken);
    StartFacade();
  });
  station.Run(mAfterFacade);
  return station;
}

StationProcess& StationsTest::Host() {
  StationProcess& host = Start();
  EXPECT_TRUE(host.Run([] { return Session::CreateSession("Garage", true); }));
  return host;
}

void StationsTest::BeginJoin(StationProcess& joiner, uint16_t port) {
  EXPECT_TRUE(joiner.Run([=] { return Session::JoinSessionImpl(&Pending(), {URLOf(port)}); }));
}

qResult StationsTest::AwaitPending(StationProcess& station) {
  const auto isOver = [&] { return station.Run([] { return !Pending().CallIsInProgress(); }); };
  EXPECT_TRUE(WaitUntil(isOver, 45'000));
  return station.Run([] { return Pending().GetOutcome(); });
}

qResult StationsTest::TryJoin(StationProcess& joiner, StationProcess& contact) {
  BeginJoin(joiner, PortOf(contact));
  return AwaitPending(joiner);
}

StationProcess& StationsTest::Join(StationProcess& contact) {
  StationProcess& joiner = Start();
  EXPECT_EQ(TryJoin(joiner, contact).GetCode(), 0x00060001u);
  return joiner;
}

void StationsTest::FormSession(int count) {
  StationProcess& host = Host();
  for (int joined = 1; joined < count; ++joined) Join(host);
  EXPECT_TRUE(Everywhere([=] {
    int ready = 0;
    for (const Station& station : SelectionIteratorTemplate<Station>()) {
      ready += station.GetState() == Station::Participating &&
               (station.IsLocal() || station.IsConnected());
    }
    return ready == count;
  }));
  Wait(500);
}

void StationsTest::Leave(StationProcess& station) {
  EXPECT_TRUE(station.Run([] { return sFacade->Terminate(&Pending()); }));
  EXPECT_TRUE(AwaitPending(station));
  station.Run([] { sFacade.reset(); });
}

DOHandle StationsTest::HandleOf(StationProcess& station) {
  return station.Run([] { return Station::GetLocalStation(); });
}

uint16_t StationsTest::PortOf(StationProcess& station) {
  return station.Run([] { return ListeningPort(); });
}

void StationsTest::Step() {
  for (StationProcess& station : mStations) {
    if (!station.IsAlive()) continue;
    station.Run([] {
      StepClock(kStepMs);
      Dispatch();
    });
  }
}

void StationsTest::Wait(uint32_t milliseconds) {
  for (uint32_t waited = 0; waited < milliseconds; waited += kStepMs) Step();
}

bool StationsTest::WaitUntil(const std::function<bool()>& done, uint32_t limitMs) {
  for (uint32_t waited = 0; waited < limitMs; waited += kStepMs) {
    if (done()) return true;
    Step();
  }
  return false;
}

}  // namespace Dideze
