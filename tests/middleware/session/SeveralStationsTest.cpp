#include <thread>

#include "middleware/core/Scheduler.h"
#include "middleware/objects/operations/SessionOperation.h"
#include "middleware/objects/store/IteratorOverDOs.h"
#include "middleware/replication/ReplicationLayer.h"
#include "middleware/session/ProcessAuthentication.h"
#include "middleware/session/StationsTest.h"
#include "middleware/session/discovery/LANSessionDiscovery.h"
#include "middleware/transport/RootTransport.h"
#include "middleware/transport/nat/StationProbe.h"

namespace Dideze {
namespace {

class SeveralStations : public StationsTest {
 protected:
  /// The first ids of a class take a moment to come from the session master.
  DOHandle MakeLamp(StationProcess& owner, int32_t level, bool survivesStation = false) {
    DOHandle lamp;
    EXPECT_TRUE(WaitUntil([&] {
      lamp = owner.Run([=] { return Lamp::Make(level, survivesStation); });
      return lamp.IsValid();
    }));
    EXPECT_TRUE(Shows(lamp, level));
    return lamp;
  }

  bool Shows(DOHandle lamp, int32_t level) {
    return Everywhere([=] { return Lamp::Find(lamp) && Lamp::Find(lamp)->light.level == level; });
  }

  static void KnockEverywhere(DOHandle lamp) {
    ScopedCS lock(Scheduler::SystemLock());
    RMCContext call;
    call.SetFlag(RMCContext::OneWay | RMCContext::ToAllStations | RMCContext::ToLocalStation);
    EXPECT_TRUE(Lamp::Find(lamp)->Call<&Lamp::Knock>(&call, nullptr, 1));
  }

  /// Waits until the stations have that many stations and one living master for every object, and
  /// shows that the session still works.
  void ExpectToGoOnWith(int count) {
    ASSERT_TRUE(Everywhere([=] {
      for (const RootDO& object : SelectionIteratorTemplate<RootDO>()) {
        const Station* master = Station::Find(object.GetMasterStation());
        if (!master || !master->HasMainReference() || object.IsAnOrphan()) return false;
      }
      return CountStations() == count;
    }));
    StationProcess* master = FindSessionMaster();
    ASSERT_TRUE(master);
    EXPECT_TRUE(
        Everywhere([agreed = HandleOf(*master)] { return Session::GetSessionMaster() == agreed; }));
    for (StationProcess& station : mStations) {
      if (IsInSession(station)) MakeLamp(station, 5);
    }
    ExpectClocksToAgree();
  }

  static bool IsInSession(StationProcess& station) {
    return station.IsAlive() && HandleOf(station).IsValid();
  }

  StationProcess* FindSessionMaster() {
    for (StationProcess& station : mStations) {
      if (!IsInSession(station)) continue;
      if (station.Run([] { return Session::GetRole(); }) == Session::kSessionMaster)
        return &station;
    }
    return nullptr;
  }

  void ExpectClocksToAgree() {
    const auto read = [] { return SessionClock::GetTime().Millis(); };
    const uint64_t reference = FindSessionMaster()->Run(read);
    for (StationProcess& station : mStations) {
      if (!IsInSession(station)) continue;
      EXPECT_NEAR(station.Run(read), reference, mClockToleranceMs);
    }
  }

  uint32_t mClockToleranceMs = 2 * kStepMs;
};

TEST_F(SeveralStations, UpdatesCallsAndDeletionsReachAllFour) {
  FormSession(4);
  for (StationProcess& owner : mStations) {
    const DOHandle lamp = MakeLamp(owner, 1);
    owner.Run([=] { Lamp::Find(lamp)->SetLevel(2); });
    EXPECT_TRUE(Shows(lamp, 2));
    for (StationProcess& caller : mStations) caller.Run([=] { KnockEverywhere(lamp); });
    EXPECT_TRUE(Everywhere([=] { return Lamp::Find(lamp)->knocks == 4; }));
    owner.Run([=] { Lamp::Find(lamp)->DeleteMainRef(); });
    EXPECT_TRUE(Everywhere([=] { return !Lamp::Find(lamp); }));
  }

  static int32_t sAnswer = 0;
  At(3).Run([callee = HandleOf(At(1))] {
    Lamp::Find(g_hdoPorch)->Call<&Lamp::Knock>(MakeRef<RMCContext>(callee).Get(), &sAnswer, 7);
  });
  EXPECT_TRUE(WaitUntil([&] { return At(3).Run([] { return sAnswer; }) == 7; }));
}

TEST_F(SeveralStations, ClocksAgreeWhenEachStationStartedAndRecoverFromDrift) {
  StationProcess& host = Host();
  for (int joined = 1; joined < 4; ++joined) {
    Wait(1230);
    Join(host);
    ExpectClocksToAgree();
  }
  At(2).Run([] { StepClock(40); });
  Wait(25'000);
  ExpectClocksToAgree();
}

TEST_F(SeveralStations, ThreeJoinAtOnceAndGetWhatWasThereBefore) {
  StationProcess& host = Host();
  const DOHandle lamp = MakeLamp(host, 9);
  for (int joiner = 0; joiner < 3; ++joiner) BeginJoin(Start(), PortOf(host));
  for (int joiner = 1; joiner < 4; ++joiner) EXPECT_TRUE(AwaitPending(At(joiner)));
  EXPECT_TRUE(Shows(lamp, 9));
  ExpectToGoOnWith(4);
}

TEST_F(SeveralStations, AClientSendsAJoinerOnToTheMaster) {
  FormSession(2);
  Join(At(1));
  // The first of the master's addresses may be good only in its own home.
  At(0).Run([] {
    Station* master = Station::GetLocalInstance();
    ConnectionInfo& info = master->GetConnectionInfo();
    const String known = info.GetURL(0);
    info.SetURL(0, "rudp:/address=127.0.0.1;port=1");
    info.SetURL(1, known);
    master->Update(info);
  });
  Wait(500);
  Join(At(1));
  ExpectToGoOnWith(4);
}

TEST_F(SeveralStations, LANDiscoveryFindsTheMasterAndLeadsIntoItsSession) {
  FormSession(2);
  At(0).Run([] {
    SessionDescription& description = Session::GetLocalSessionDescription();
    description.SetAttribute("mode", "2");
    description.updateCallback();
  });
  EXPECT_TRUE(Everywhere(
      [] { return Session::GetLocalSessionDescription().StreamAttributesOut() == "mode=2|"; }));

  static qList<SessionDescription> sFound;
  StationProcess& seeker = Start();
  const auto probe = [&](StationProcess& target) {
    seeker.Run([port = target.Run([] { return sFacade->GetLANDiscovery()->GetPort(); })] {
      LANSessionDiscovery::s_ui16DefaultPort = port;
      SessionDiscoveryTable::GetInstance()->CollectResults(&sFound);
      sFacade->GetLANDiscovery()->ProbeSessions();
    });
    Wait(200);
    return seeker.Run([] { return sFound.size(); });
  };
  EXPECT_EQ(probe(At(1)), 0u) << "Only the master answers";
  ASSERT_EQ(probe(At(0)), 1u);
  EXPECT_EQ(probe(At(0)), 1u) << "A session is listed once";
  seeker.Run([] {
    const SessionDescription& found = sFound.front();
    EXPECT_EQ(found.sessionName.Str() + found.applicationTitle.Str(), "GarageLamps");
    EXPECT_EQ(found.StreamAttributesOut().Str(), "mode=2|");
    Session::JoinSessionImpl(&Pending(), {StationURL(found.stationURL)});
  });
  EXPECT_TRUE(AwaitPending(seeker));
}

TEST_F(SeveralStations, AKilledMasterIsReplacedAndANewcomerCanJoin) {
  FormSession(4);
  const DOHandle lost = MakeLamp(At(0), 1);
  const DOHandle kept = MakeLamp(At(0), 2, true);
  At(0).Kill();
  ExpectToGoOnWith(3);
  EXPECT_TRUE(Everywhere([=] { return !Lamp::Find(lost) && Lamp::Find(kept); }));

  Join(At(3));
  ExpectToGoOnWith(4);
  FindSessionMaster()->Kill();
  ExpectToGoOnWith(3);
}

TEST_F(SeveralStations, AKilledClientIsRemovedAndCallsToItFail) {
  FormSession(4);
  const DOHandle lost = MakeLamp(At(2), 1);
  const DOHandle victim = HandleOf(At(2));
  At(2).Kill();
  static RMCContext* sCall = nullptr;
  At(1).Run([=] {
    sCall = MakeRef<RMCContext>(victim).Detach();
    EXPECT_TRUE(Lamp::Find(g_hdoPorch)->Call<&Lamp::Knock>(sCall, nullptr, 1));
  });
  ExpectToGoOnWith(3);
  At(1).Run([] {
    EXPECT_EQ(sCall->GetOutcome(), RMCContext::ErrorTargetStationDisconnect);
    sCall->ReleaseRef();
  });
  EXPECT_TRUE(Everywhere([=] { return !Station::Find(victim) && !Lamp::Find(lost); }));
  EXPECT_TRUE(Everywhere([=] { return StationManager::GetInstance()->StationIsDead(victim); }, 100))
      << "Nobody will try to connect to it again";
  EXPECT_EQ(FindSessionMaster(), &At(0));
}

TEST_F(SeveralStations, TheMasterAndAClientMayDieTogether) {
  FormSession(4);
  At(0).Kill();
  At(1).Kill();
  ExpectToGoOnWith(2);
}

TEST_F(SeveralStations, ThoseWhoLeaveHandTheirObjectsOver) {
  FormSession(4);
  const DOHandle lost = MakeLamp(At(2), 1);
  const DOHandle kept = MakeLamp(At(2), 2, true);
  Leave(At(2));
  ExpectToGoOnWith(3);
  Leave(At(0));
  ExpectToGoOnWith(2);
  EXPECT_TRUE(Everywhere([=] { return !Lamp::Find(lost) && Lamp::Find(kept); }));

  At(0).Run([] { StartFacade(); });
  EXPECT_TRUE(TryJoin(At(0), At(3)));
  ExpectToGoOnWith(3);
}

class DecidingMaster : public SeveralStations {
 protected:
  DecidingMaster() {
    mBeforeFacade = [] { Session::s_bMasterSignalsFaultsToAll = true; };
  }

  /// Lets nothing through from one station to the other.
  void Cut(StationProcess& from, StationProcess& to) {
    struct Barrier : VirtualNATDevice {
      bool TranslateOutgoing(StationURL* target) override {
        return target->GetPortNumber() == port;
      }
      uint16_t port = 0;
    };
    from.Run([port = PortOf(to)] {
      static Barrier sBarrier;
      sBarrier.port = port;
      RootTransport::GetInstance()->AttachVNATDevice(&sBarrier);
    });
  }
  static void Mend(StationProcess& from) {
    from.Run([] { RootTransport::GetInstance()->DetachVNATDevice(); });
  }
};

TEST_F(DecidingMaster, KeepsTwoClientsTogetherUnlessTheyHaveLostEachOtherForGood) {
  FormSession(4);
  const DOHandle lamp = MakeLamp(At(1), 1), younger = HandleOf(At(2));
  Cut(At(1), At(2)), Cut(At(2), At(1));
  At(1).Run([=] { Lamp::Find(lamp)->SetLevel(2); });
  Wait(10'000);
  Mend(At(1)), Mend(At(2));
  EXPECT_TRUE(Shows(lamp, 2));
  ExpectToGoOnWith(4);

  Cut(At(1), At(2)), Cut(At(2), At(1));
  EXPECT_TRUE(Everywhere(
      [=] {
        const bool isYounger = Station::GetLocalStation() == younger;
        return CountStations() == (isYounger ? 1 : 3);
      },
      60'000));
  At(2).Kill();
  ExpectToGoOnWith(3);
}

TEST_F(DecidingMaster, ThrowsNobodyOutAtTheWordOfOneClient) {
  FormSession(3);
  At(1).Run([master = HandleOf(At(0)), victim = HandleOf(At(2))] {
    const auto accusation = ObjectMessages::CreateMessage(
        MessageType::RMC_CALL, uint16_t{1}, RMCContext::OneWay, Station::GetLocalStation(), victim,
        MethodIDGenerator::GetID("SignalAsFaulty"), EndPoint::kPeerLost);
    Station::Find(master)->Send(*accusation, EndPoint::kReliable);
  });
  Wait(5000);
  ExpectToGoOnWith(3);
}

TEST_F(DecidingMaster, IntroducesTwoClientsAgainThatCouldNotConnect) {
  mBeforeFacade = [] {
    Session::s_bMasterSignalsFaultsToAll = true;
    RootTransport::s_uiDefaultConnectionTimeout = 2000;
  };
  FormSession(2);
  BeginJoin(Start(), PortOf(At(0)));
  Cut(At(1), At(2)), Cut(At(2), At(1));
  EXPECT_TRUE(AwaitPending(At(2)));
  Wait(6000);
  Mend(At(1)), Mend(At(2));
  ExpectToGoOnWith(3);
}

TEST_F(DecidingMaster, IntroducesTwoClientsAgainWhoseLinkBrokeAsTheyMet) {
  FormSession(2);
  BeginJoin(Start(), PortOf(At(0)));
  const auto halfKnows = [other = HandleOf(At(1))] {
    const Station* station = Station::Find(other);
    return station && station->IsAnOrphan();
  };
  EXPECT_TRUE(WaitUntil([&] { return At(2).Run(halfKnows); }));
  Cut(At(1), At(2)), Cut(At(2), At(1));
  Wait(12'000);
  Mend(At(1)), Mend(At(2));
  EXPECT_TRUE(AwaitPending(At(2)));
  ExpectToGoOnWith(3);
}

TEST_F(DecidingMaster, IsNotReplacedByAClientThatLosesItAlone) {
  FormSession(3);
  const DOHandle master = HandleOf(At(0)), outcast = HandleOf(At(1));
  At(1).Run([=] { Station::Find(master)->SignalFault(true); });
  EXPECT_TRUE(Everywhere(
      [=] { return CountStations() == (Station::GetLocalStation() == outcast ? 1 : 2); }));
  Leave(At(0));  // It can hand the session over.
  EXPECT_TRUE(At(2).Run([] { return Session::GetRole() == Session::kSessionMaster; }));
}

TEST_F(DecidingMaster, HasAllOthersDropTheStationItLostWhichEndsUpAlone) {
  FormSession(4);
  const DOHandle master = HandleOf(At(0)), outcast = HandleOf(At(2));
  At(0).Run([=] { Station::Find(outcast)->SignalFault(true); });
  At(2).Run([=] { Station::Find(master)->SignalFault(true); });
  EXPECT_TRUE(Everywhere([=] {
    const bool isOutcast = Station::GetLocalStation() == outcast;
    return CountStations() == (isOutcast ? 1 : 3) &&
           Session::GetSessionMaster() == (isOutcast ? outcast : master);
  }));
  At(2).Kill();
  ExpectToGoOnWith(3);
}

TEST_F(DecidingMaster, IsOutlivedByTheSession) {
  FormSession(4);
  At(0).Kill();
  ExpectToGoOnWith(3);
}

TEST_F(SeveralStations, TheNextStationOfTheMachineTakesOverTheWellKnownPort) {
  StationProcess& host = Host();
  const uint16_t wellKnown = PortOf(host);
  for (int joined = 0; joined < 2; ++joined) {
    StationProcess& joiner = Start();
    joiner.Run([=] {
      RootTransport::s_uiWellKnownPortNumber = wellKnown;
      StationProcess::Allow("failed to listen");
    });
    ASSERT_TRUE(TryJoin(joiner, host));
  }
  Wait(1000);
  Leave(host);
  EXPECT_TRUE(WaitUntil([&] { return PortOf(At(1)) == wellKnown; }));
  EXPECT_NE(PortOf(At(2)), wellKnown);
  Join(At(1));
  ExpectToGoOnWith(3);
}

TEST_F(SeveralStations, InTheRoutedTopologyClientsReachEachOtherThroughTheMaster) {
  mBeforeFacade = [] { StationConnectionManager::s_Topology = StationConnectionManager::kRouted; };
  FormSession(3);
  ExpectToGoOnWith(3);
  EXPECT_GT(At(0).Run([] {
    return RootTransport::GetInstance()
        ->GetPerfCounters()[TransportPerfCounterType::ForwardedPacketsXmit]
        .GetTotal();
  }),
            0u);
  // The others cannot reach each other without it, so the master leaves last.
  Leave(At(2));
  Leave(At(1));
}

TEST_F(SeveralStations, TheSessionGoesOnOverALossyNetwork) {
  mAfterFacade = [] {
    EmulationDevice* link = RootTransport::GetInstance()->GetOutputEmulationDevice();
    link->Enable();
    link->SetLatency(30);
    link->SetJitter(30);
    link->SetPacketDropProbability(0.05f);
    Platform::SetRandomNumberSeed(1);
  };
  mClockToleranceMs = 60;
  StationProcess& host = Host();
  for (int joiner = 0; joiner < 3; ++joiner) BeginJoin(Start(), PortOf(host));
  for (int joiner = 1; joiner < 4; ++joiner) ASSERT_TRUE(AwaitPending(At(joiner)));
  ExpectToGoOnWith(4);
  host.Kill();
  ExpectToGoOnWith(3);
  Join(At(3));
  ExpectToGoOnWith(4);
  Leave(*FindSessionMaster());
  ExpectToGoOnWith(3);
}

TEST_F(SeveralStations, TheMasterCanLeaveWhenItsSuccessorHasJustDied) {
  // As a game has them.
  mBeforeFacade = [] { RootTransport::s_uiDefaultConnectionTimeout = 10'000; };
  mAfterFacade = [] { Stream::GetSettings(StreamType::Replication)->SetMaxSilenceTime(10'000); };
  FormSession(4);
  At(1).Kill();
  EXPECT_TRUE(At(0).Run([] { return sFacade->Terminate(&Pending()); }));
  EXPECT_TRUE(
      WaitUntil([&] { return At(0).Run([] { return !Pending().CallIsInProgress(); }); }, 16'000));
  At(0).Run([] { sFacade.reset(); });
  ExpectToGoOnWith(2);
}

TEST_F(SeveralStations, AClientCanLeaveAMasterThatHasJustDied) {
  FormSession(2);
  At(0).Kill();
  Leave(At(1));
}

TEST_F(SeveralStations, AJoinCanBeGivenUpAtAnyMoment) {
  StationProcess& host = Host();
  StationProcess& joiner = Start();
  for (uint32_t delayMs = 0; delayMs < 500; delayMs += 30) {
    SCOPED_TRACE(delayMs);
    BeginJoin(joiner, PortOf(host));
    Wait(delayMs);
    joiner.Run([cancels = delayMs % 60 == 0] {
      Pending().Abandon();
      if (!cancels) return;
      ObjDupProtocol::GetInstance()->StopToListen();
      for (Station& station : SelectionIteratorTemplate<Station>()) {
        if (station.IsAPeer()) station.SignalFault(true);
      }
    });
    Leave(joiner);
    ASSERT_TRUE(Everywhere([] { return CountStations() == 1; }));
    joiner.Run([] { StartFacade(); });
  }
}

TEST_F(SeveralStations, OneWhoGaveUpJoiningCanJoinTheNextMaster) {
  FormSession(2);
  StationProcess& joiner = Start();
  // Its address stays the same.
  joiner.Run([port = static_cast<uint16_t>(PortOf(At(1)) + 700)] {
    RootTransport::s_uiWellKnownPortNumber = port;
  });
  BeginJoin(joiner, PortOf(At(0)));
  EXPECT_TRUE(WaitUntil([&] { return HandleOf(joiner).IsValid(); }));
  joiner.Run([] {
    Pending().Abandon();
    ObjDupProtocol::GetInstance()->StopToListen();
  });
  Leave(joiner);
  joiner.Run([] { StartFacade(); });
  Leave(At(0));
  EXPECT_TRUE(TryJoin(joiner, At(1)));
  ExpectToGoOnWith(2);
}

TEST_F(SeveralStations, AMasterThatIsLeavingTurnsJoinersAwayAtOnce) {
  FormSession(2);
  StationProcess& joiner = Start();
  EXPECT_TRUE(At(0).Run([] { return sFacade->Terminate(&Pending()); }));
  BeginJoin(joiner, PortOf(At(0)));
  const auto isOver = [&] { return joiner.Run([] { return !Pending().CallIsInProgress(); }); };
  EXPECT_TRUE(WaitUntil(isOver, 1000));
  EXPECT_TRUE(AwaitPending(At(0)));
}

TEST_F(SeveralStations, AnotherTitleOrAnUnservedOptionIsDenied) {
  StationProcess& host = Host();
  host.Run([] { StationProcess::Allow("parse tree transmission"); });
  StationProcess& joiner = Start();
  const auto tryWithOptions = [&](uint32_t options) {
    joiner.Run([=] { ObjDupProtocol::GetInstance()->SetAuthenticationOptions(options); });
    return TryJoin(joiner, host);
  };
  joiner.Run([] { ProcessAuthentication::SetTitle("Candles"); });
  EXPECT_EQ(tryWithOptions(0), Session::kJoinDenied);
  EXPECT_EQ(tryWithOptions(0x2 | 0x4), Session::kJoinDenied);
  EXPECT_EQ(tryWithOptions(0x2 | 0x8), Session::kJoinDenied);
  EXPECT_EQ(host.Run([] { return CountStations(); }), 1);
  EXPECT_TRUE(tryWithOptions(0x2));
}

TEST_F(SeveralStations, TheHostMayPostponeAJoinAndThenDenyOrApproveIt) {
  StationProcess& host = Host();
  host.Run([] {
    Session::s_pfApproveOperation = [](JoinSessionOperation* join) {
      static int sAsked = 0;
      if (++sAsked % 3 != 0) return join->Postpone(200);
      if (sAsked == 3) join->Deny();
    };
  });
  StationProcess& joiner = Start();
  EXPECT_EQ(TryJoin(joiner, host), Session::kJoinDenied);
  EXPECT_TRUE(TryJoin(joiner, host));
  ExpectToGoOnWith(2);
}

TEST_F(SeveralStations, AJoinerThatCannotReachTheOthersStaysOut) {
  struct Unreachable : ConnectivityTester {
    bool ProbeStations(CallContext* context, StationProbeList* stations, uint32_t) override {
      EXPECT_EQ(stations->size(), 1u);
      context->InitiateCall();
      context->SignalFailure(Result::kTimeout);
      return true;
    }
  };
  StationProcess& host = Host();
  const auto tryJoin = [&] {
    StationProcess& joiner = Start();
    joiner.Run([] {
      static Unreachable sTester;
      ConnectivityManager::GetInstance()->RegisterConnectivityTester(&sTester);
    });
    return TryJoin(joiner, host);
  };
  EXPECT_TRUE(tryJoin()) << "The first has nobody to reach";
  EXPECT_EQ(tryJoin(), Session::kConnectivityTestFailed);
  EXPECT_EQ(tryJoin(), Session::kConnectivityTestFailed) << "The second is not listed any more";
}

TEST_F(SeveralStations, BundledUpdatesArriveInOrderInFewerPackets) {
  FormSession(2);
  const auto packets = [] {
    return RootTransport::GetInstance()
        ->GetPerfCounters()[TransportPerfCounterType::ReliablePacketsXmit]
        .GetTotal();
  };
  const auto before = At(0).Run(packets);
  At(0).Run([] {
    BundlingPolicy::GetInstance()->Enable();
    for (int32_t level = 1; level <= 200; ++level) Lamp::Find(g_hdoPorch)->SetLevel(level);
  });
  Wait(1000);
  EXPECT_TRUE(Everywhere([] { return Lamp::Find(g_hdoPorch)->light.level == 200; }));
  EXPECT_LT(At(0).Run(packets) - before, 10u);
}

TEST_F(SeveralStations, MainThreadsCallWhileNetworkThreadsDispatch) {
  constexpr int kRounds = 30;
  FormSession(3);
  for (int round = 0; round < kRounds; ++round) {
    for (StationProcess& station : mStations) {
      station.Run([] {
        const std::jthread network([] { Scheduler::SingleThreadDispatch(4); });
        KnockEverywhere(g_hdoPorch);
        EXPECT_GT(SessionClock::GetTime(), Time(1));
        EXPECT_EQ(CountStations(), 3);
      });
    }
  }
  EXPECT_TRUE(Everywhere([] { return Lamp::Find(g_hdoPorch)->knocks == 3 * kRounds; }));
}

}  // namespace

}  // namespace Dideze
