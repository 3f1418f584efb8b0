#include <thread>

#include "middleware/base/SystemError.h"
#include "middleware/core/Scheduler.h"
#include "middleware/objects/DOCore.h"
#include "middleware/objects/DOError.h"
#include "middleware/objects/services/PromotionReferee.h"
#include "middleware/replication/MessageJobs.h"
#include "middleware/replication/ObjDupProtocol.h"
#include "middleware/session/SessionTest.h"
#include "middleware/session/discovery/LANSessionDiscovery.h"
#include "middleware/session/discovery/SessionDescription.h"
#include "middleware/session/spaces/SessionSpace.h"
#include "middleware/sockets/Socket.h"
#include "middleware/transport/RootTransport.h"

namespace Dideze {
namespace {

using testing::Contains;
using testing::HasSubstr;

/// A port that some other program holds, and on which it never answers.
class TakenPort {
 public:
  TakenPort() { EXPECT_TRUE(mSocket.Open(true) && mSocket.Bind(&mAddress)); }
  uint16_t GetPort() const { return mAddress.GetPortNumber(); }

 private:
  Socket mSocket{0};
  InetAddress mAddress;
};

class JobOfALogin : public Job {
 public:
  using Job::Job;
  bool OutlivesSession() const override { return true; }

 private:
  void Execute() override {}
};

class OneStation : public SessionTest {
 protected:
  static void Create(bool listen = false) {
    StartFacade();
    ASSERT_TRUE(Session::CreateSession(nullptr, listen));
  }

  static void KnockOnce() {
    ScopedCS lock(Scheduler::SystemLock());
    const auto call = MakeRef<RMCContext>(Station::GetLocalStation());
    call->SetFlag(RMCContext::OneWay);
    EXPECT_TRUE(Lamp::Find(g_hdoPorch)->Call<&Lamp::Knock>(call.Get(), nullptr, 1));
  }
};

TEST_F(OneStation, IsCreatedAndTornDownAHundredTimes) {
  const uint32_t idleJobs = Scheduler::GetInstance()->GetTotalQueueSize();
  for (int round = 0; round < 100; ++round) {
    Create(round % 2);
    ASSERT_EQ(Session::GetRole(), Session::kSessionMaster);
    ASSERT_EQ(Station::GetLocalStation(), DOHandle(3, DOID{1}));
    ASSERT_EQ(Station::GetLocalInstance()->GetState(), Station::Participating);
    ASSERT_TRUE(Lamp::Make(round).IsValid());
    KnockOnce();
    RunFor(round % 4 * 100);
    ASSERT_EQ(Lamp::Find(g_hdoPorch)->knocks, 1);

    const Time start = Time::GetTime();
    sFacade.reset();
    ASSERT_LT(Time::GetTime() - start, 1000) << "stepped milliseconds";
    ASSERT_FALSE(DOCore::GetInstance() || Network::GetInstance() || Session::GetInstance());
    ASSERT_FALSE(Station::GetLocalStation().IsValid());
    ASSERT_EQ(SessionClock::GetTime(), Time(0));
    ASSERT_EQ(Scheduler::GetInstance()->GetTotalQueueSize(), idleJobs);
  }
  EXPECT_EQ(JobProcessMessage::GetMessagesInProgress().GetCurrent(), 0u);
}

TEST_F(OneStation, NumbersClassesObjectsAndMethodsAsPeersExpect) {
  Create();
  EXPECT_EQ(g_hdoPromotionReferee, DOHandle(6, DOID{1}));
  EXPECT_EQ(g_hdoSession, DOHandle(4, DOID{2}));
  EXPECT_EQ(DefaultCell::s_uiClassID, 12u);
  EXPECT_EQ(g_hdoSessionClock, DOHandle(18, DOID{3}));
  EXPECT_EQ(g_hdoPorch, DOHandle(19, DOID{4}));
  EXPECT_EQ(MethodIDGenerator::GetID("AdjustTime"), 11);
  EXPECT_EQ(MethodIDGenerator::GetID("SyncResponse"), 13);
}

TEST_F(OneStation, RunsBesideANetworkThreadThatOutlivesIt) {
  ReleaseCore();
  mLog.Allow("A long delay");
  std::jthread network([](std::stop_token stop) {
    while (!stop.stop_requested()) {
      Scheduler::SingleThreadDispatch(4);
      std::this_thread::yield();
    }
  });
  for (int round = 0; round < 10; ++round) {
    Create(true);
    for (int call = 0; call < 50; ++call) {
      KnockOnce();
      EXPECT_FALSE(SessionClock::GetTime().IsZero());
    }
    EXPECT_TRUE(Scheduler::WaitUntil(60'000, [] { return Lamp::Find(g_hdoPorch)->knocks == 50; }));
    sFacade.reset();
  }
}

TEST_F(OneStation, PlaysLocallyWhenAnotherCopyHoldsThePorts) {
  const TakenPort other;
  RootTransport::s_uiWellKnownPortNumber = other.GetPort();
  LANSessionDiscovery::s_ui16DefaultPort = other.GetPort();
  mLog.Allow("failed to");
  StartFacade();
  EXPECT_NE(sFacade->GetLANDiscovery()->GetPort(), 0);
  EXPECT_FALSE(Session::CreateSession(nullptr, true));
  EXPECT_TRUE(Session::CreateSession(nullptr, false));
  EXPECT_FALSE(ObjDupProtocol::GetInstance()->IsListening());
}

TEST_F(OneStation, CreationFailsWithoutEveryWellKnownObject) {
  Session::UnregisterWellKnownDOsFactory(CreatePorch);
  StartFacade();
  EXPECT_FALSE(Session::CreateSession(nullptr, true));
  EXPECT_EQ(SystemError::GetLast(), 0xE003000Au);
  EXPECT_TRUE(Session::IsTerminating());
  EXPECT_FALSE(ObjDupProtocol::GetInstance()->IsListening());
}

TEST_F(OneStation, RefusesJoinsThatCannotWork) {
  Create();
  CallContext join;
  EXPECT_FALSE(Session::JoinSessionImpl(&join, {}));
  EXPECT_EQ(SystemError::GetLast(), 0xE0030012u);
  EXPECT_FALSE(Session::JoinSessionImpl(
      &join, {StationURL("rudp:/port=1;BECID=1"), StationURL("rudp:/port=2;BECID=2")}));
  EXPECT_EQ(SystemError::GetLast(), 0xE0000016u);
  EXPECT_EQ(join.GetState(), CallContext::Available);
  EXPECT_FALSE(Session::JoinSessionImpl(&join, {URLOf(1)}));
  EXPECT_EQ(SystemError::GetLast(), 0xE003000Bu);
  EXPECT_EQ(join.GetState(), CallContext::CallFailure);
}

TEST_F(OneStation, AJoinThatNobodyAnswersFailsOrCanBeGivenUp) {
  const TakenPort silent;
  const qList<StationURL> urls{URLOf(silent.GetPort()), URLOf(silent.GetPort())};
  StartFacade();
  EXPECT_FALSE(Session::JoinSessionImpl(nullptr, urls));
  EXPECT_EQ(SystemError::GetLast(), 0xE0030012u);
  EXPECT_THAT(mLog.Take(), Contains("(Warning) Join request has failed"));

  CallContext join;
  ASSERT_TRUE(Session::JoinSessionImpl(&join, urls));
  RunFor(100);
  ObjDupProtocol::GetInstance()->StopToListen();
  EXPECT_TRUE(RunUntil([&] { return join.CallIsComplete(); }, 100));
  EXPECT_EQ(join.GetOutcome(), Session::kJoinFailed);

  ASSERT_TRUE(Session::JoinSessionImpl(&join, urls));
  RunFor(100);
  sFacade.reset();
  EXPECT_EQ(join.GetState(), CallContext::CallFailure);
}

TEST_F(OneStation, ASecondFacadeIsInertAndATeardownStartsOnce) {
  Create();
  EXPECT_TRUE(VuvU().Terminate());
  EXPECT_THAT(mLog.Take(), Contains(HasSubstr("Two instances of the product facade")));
  EXPECT_EQ(Session::GetRole(), Session::kSessionMaster);

  CallContext first, second;
  EXPECT_TRUE(sFacade->Terminate(&first));
  EXPECT_FALSE(sFacade->Terminate(&second));
  sFacade.reset();
  EXPECT_EQ(first.GetState(), CallContext::CallSuccess);
}

TEST_F(OneStation, AHostsObjectThatIsStillHeldDoesNotStallTheTeardown) {
  Create();
  const DORef held(Lamp::Make(1));
  sFacade.reset();
  EXPECT_THAT(mLog.Take(),
              Contains(HasSubstr("A UserDO (Lamp 4c00001) is remaining in the store")));
}

TEST_F(OneStation, ACoreObjectThatIsStillHeldEndsTheTeardownAsCorrupted) {
  Create();
  TraceLog::GetInstance()->SetFlags(0);
  // A corrupted core abandons its objects. Held for good, they do not count as leaks.
  static auto* const sHeld = new std::list<DORef>;
  for (const DOHandle handle : {Station::GetLocalStation(), Session::GetInstanceHandle()}) {
    sHeld->emplace_back(handle);
  }
  sHeld->emplace_back(g_hdoPromotionReferee);
  const auto login = MakeRef<JobOfALogin>("Login");
  login->SetToSuspended();
  Scheduler::GetInstance()->Queue(login);
  sFacade.reset();
  EXPECT_THAT(mLog.Take(), Contains("(Error) JobTerminateDOCore timed out in step 7 "));
  EXPECT_TRUE(Scheduler::GetInstance()->Cancel(login.Get())) << "is still held";
  Create();
}

TEST_F(OneStation, TheClockStartsAtZeroAndChangesSpeedWithoutAJump) {
  RunFor(5000);
  Create();
  EXPECT_EQ(SessionClock::GetTime(), Time(1));
  RunFor(1000);
  EXPECT_EQ(Time::GetSessionTime(), Time(1000));
  SessionClock* clock = SessionClock::GetInstance();
  EXPECT_FALSE(clock->_SetRealTimeRatio(-1));
  EXPECT_TRUE(clock->_SetRealTimeRatio(2));
  EXPECT_EQ(SessionClock::GetTime(), Time(1000));
  RunFor(500);
  clock->AdjustTime(-300);
  EXPECT_EQ(SessionClock::GetTime(), Time(1700));
}

TEST_F(OneStation, APostponedCallIsRepeatedUntilItAnswers) {
  Create();
  RMCContext call(Station::GetLocalStation(), true);
  int32_t attempts = 0;
  EXPECT_TRUE(Lamp::Find(g_hdoPorch)->Call<&Lamp::Linger>(&call, &attempts));
  EXPECT_EQ(attempts, 3);
}

TEST_F(OneStation, ALongNameIsCut) {
  StartFacade();
  ASSERT_TRUE(Session::CreateSession(std::string(200, 'x').c_str(), false));
  EXPECT_EQ(Session::GetLocalSessionDescription().sessionName.GetLength(), 127u);
}

}  // namespace

}  // namespace Dideze
