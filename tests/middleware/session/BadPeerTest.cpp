#include <random>

#include "middleware/objects/operations/SessionOperation.h"
#include "middleware/objects/services/DOProtocolServer.h"
#include "middleware/objects/store/IteratorOverDOs.h"
#include "middleware/replication/ReplicationLayer.h"
#include "middleware/session/StationsTest.h"
#include "support/fuzz/Fuzz.h"

namespace Dideze {
namespace {

using enum MessageType;
using Messages = std::vector<std::unique_ptr<Message>>;

struct Cast {
  DOHandle master, victim, rogue;
};

/// What a bad peer must leave alone.
struct Snapshot {
  uint64_t objects = 0;
  int32_t level = 0;
  int32_t knocks = 0;
  int soundStations = 0;
  int64_t clockOffsetSeconds = 0;

  bool operator==(const Snapshot&) const = default;
};

void PrintTo(const Snapshot& state, std::ostream* out) {
  *out << "objects " << state.objects << ", level " << state.level << ", knocks " << state.knocks
       << ", stations " << state.soundStations << ", clock " << state.clockOffsetSeconds;
}

Snapshot TakeSnapshot() {
  Snapshot state;
  for (const RootDO& object : SelectionIteratorTemplate<RootDO>()) {
    state.objects = state.objects * 31 + object.GetHandle().GetValue();
    state.objects = state.objects * 31 + object.GetMasterStation().GetValue();
    for (const auto& [station, _] : object.GetDuplicationSet()) state.objects += station.GetValue();
  }
  for (const Station& station : SelectionIteratorTemplate<Station>()) {
    state.soundStations +=
        station.GetState() == Station::Participating && !station.IsFaulty() && !station.AtEOS();
  }
  if (const Lamp* porch = Lamp::Find(g_hdoPorch)) {
    state.level = porch->light.level;
    state.knocks = porch->knocks;
  }
  state.clockOffsetSeconds = (SessionClock::GetTime() - Time::GetTime()) / 100'000;
  return state;
}

template <class... Fields>
std::unique_ptr<Message> Make(MessageType type, const Fields&... fields) {
  return ObjectMessages::CreateMessage(type, fields...);
}

template <class... Arguments>
std::unique_ptr<Message> MakeCall(DOHandle caller, DOHandle object, const char* method,
                                  const Arguments&... arguments) {
  return Make(RMC_CALL, uint16_t{1}, RMCContext::OneWay, caller, object,
              MethodIDGenerator::GetID(method), arguments...);
}

/// Well-formed, and each would do harm if it were believed.
Messages Forgeries(Cast cast) {
  const DOHandle porch = g_hdoPorch;
  Messages all;
  all.push_back(Make(UPDATE, porch, uint8_t{1}, int32_t{666}));
  all.push_back(Make(UPDATE, cast.master, uint8_t{4}, Station::Faulty));
  all.push_back(Make(UPDATE, cast.victim, uint8_t{4}, Station::Leaving));
  all.push_back(Make(DELETE, porch));
  all.push_back(Make(DELETE, cast.master));
  all.push_back(Make(ACTION, porch, MethodIDGenerator::GetID("DeleteDuplica"), cast.victim));
  all.push_back(Make(EOS, cast.master));
  all.push_back(MakeCall(cast.master, porch, "Knock", int32_t{1}));
  all.push_back(MakeCall(cast.rogue, cast.master, "SignalAsFaulty", uint32_t{2}));
  all.push_back(MakeCall(cast.rogue, g_hdoSessionClock, "AdjustTime", int64_t{1} << 30));
  all.push_back(MakeCall(cast.rogue, g_hdoSessionClock, "SyncResponse", Time(1), Time(1 << 30), 0));
  all.push_back(MakeCall(cast.rogue, g_hdoSession, "SynchronizeTermination", cast.master));
  all.push_back(Make(JOIN_RESPONSE, JoinResponse::kAccepted, cast.rogue, cast.victim, uint16_t{0}));
  for (const DOHandle giver : {cast.master, cast.rogue}) {
    for (const DOHandle object : {porch, DOHandle(g_hdoSession)}) {
      all.push_back(Make(DOPROTOCOL));
      DOProtocolClient::MigrateObject_PrepareRequest(*all.back(), 1, giver, object, cast.rogue,
                                                     MasterVersion(9), {});
    }
  }
  all.push_back(Make(MESSAGE_BUNDLE));
  all.back()->AppendMessage(*all.front());
  return all;
}

void SendToPeers(Message& message) {
  for (Station& peer : SelectionIteratorTemplate<Station>()) {
    if (peer.IsAPeer()) peer.Send(message, EndPoint::kReliable);
  }
}

class BadPeer : public StationsTest {
 protected:
  void SetUp() override {
    FormSession(3);
    mCast = {HandleOf(At(0)), HandleOf(At(1)), HandleOf(At(2))};
    mBefore = Snapshots();
  }

  std::array<Snapshot, 2> Snapshots() {
    return {At(0).Run(+TakeSnapshot), At(1).Run(+TakeSnapshot)};
  }

  void ExpectNothingToChange(uint32_t milliseconds = 4000) {
    Wait(milliseconds);
    EXPECT_EQ(Snapshots(), mBefore);
  }

  void AllowWarnings() {
    for (StationProcess& station : mStations) station.Run([] { StationProcess::Allow(""); });
  }

  /// Has a station outside the session connect under that name. Leaves it the end point.
  bool Intrude(StationProcess& stranger, uint16_t port, DOHandle name, DOHandle target = {},
               EndPointEventHandler* listener = nullptr) {
    stranger.Run([=] {
      ObjDupProtocol::GetInstance()->ListenOnAnyPort();
      StationURL url = URLOf(port);
      StationConnectionManager::CompleteURL(&url);
      if (listener) {
        const StreamTable& streams = StationConnectionManager::GetInstance()->GetStreamTable();
        streams.FindStream(url)->OpenEndPoint(url)->RegisterEventHandler(listener);
      }
      Message data;
      AddValues(data, name, target);
      StationConnectionManager::GetInstance()->ConnectImpl(&Pending(), data.GetBuffer(), nullptr,
                                                           {url}, &sIntrusion, 1000);
    });
    return static_cast<bool>(AwaitPending(stranger));
  }

  static inline EndPoint* sIntrusion = nullptr;
  Cast mCast;
  std::array<Snapshot, 2> mBefore;
};

TEST_F(BadPeer, AStationCannotSpeakForAnother) {
  At(2).Run([cast = mCast] {
    for (const auto& message : Forgeries(cast)) SendToPeers(*message);
    SendToPeers(*ObjDupProtocol::GetInstance()->CreateJoinRequest());
    Message datasets;
    AddValues(datasets, true, int32_t{666}, true, int32_t{0});
    for (const DOHandle master : {cast.master, cast.rogue}) {
      const auto renewal = Make(DOPROTOCOL);
      DOProtocolClient::CreateDuplica_PrepareRequest(*renewal, g_hdoPorch, master, MasterVersion(2),
                                                     *datasets.GetBuffer());
      SendToPeers(*renewal);
    }
  });
  ExpectNothingToChange();

  At(0).Run([cast = mCast] { SendToPeers(*Forgeries(cast).front()); });
  EXPECT_TRUE(WaitUntil([&] { return Snapshots()[1].level == 666; })) << "The master is believed";
}

TEST_F(BadPeer, ASecondClockDoesNotReplaceTheSessions) {
  At(2).Run([rogue = mCast.rogue] {
    Message datasets;
    const auto creation = Make(DOPROTOCOL);
    DOProtocolClient::CreateDuplica_PrepareRequest(*creation, {SessionClock::s_uiClassID, DOID{99}},
                                                   rogue, MasterVersion(2), *datasets.GetBuffer());
    SendToPeers(*creation);
  });
  Wait(100);
  for (int station = 0; station < 2; ++station) {
    EXPECT_GT(At(station).Run([] { return SessionClock::GetTime().Millis(); }), 500u);
  }
}

TEST_F(BadPeer, ASecondSessionIsNotTaken) {
  At(2).Run([rogue = mCast.rogue] {
    Message datasets;
    Session& session = *Session::GetInstance();
    session.GetDOClass()->SpecificAddDSToDiscoveryMessage(session, *Station::GetLocalInstance(),
                                                          datasets);
    const auto creation = Make(DOPROTOCOL);
    DOProtocolClient::CreateDuplica_PrepareRequest(*creation, {Session::s_uiClassID, DOID{99}},
                                                   rogue, MasterVersion(2), *datasets.GetBuffer());
    SendToPeers(*creation);
  });
  ExpectNothingToChange();
}

TEST_F(BadPeer, AStrangerLeavesOneShortListOfURLsAtMost) {
  static size_t sLongestAnswer = 0;
  struct Listener : EndPointEventHandler {
    void Receive(EndPoint*, Buffer* answer) override {
      sLongestAnswer = std::max<size_t>(sLongestAnswer, answer->GetContentSize());
    }
    void FaultDetection(EndPoint*, uint32_t) override {}
    void PeerDisconnected(EndPoint*) override {}
  };
  AllowWarnings();
  std::array strangers{&Start(), &Start()};
  for (StationProcess* stranger : strangers) {
    static Listener sListener;
    ASSERT_TRUE(Intrude(*stranger, PortOf(At(0)), {}, {}, &sListener));
    stranger->Run([] {
      for (const int count : {10, 10, 10, 1, 1000}) {
        qList<StationURL> urls;
        urls.resize(count, URLOf(1));
        ObjDupProtocol::Send(sIntrusion, *Make(GET_PARTICIPANTS_REQUEST, urls),
                             EndPoint::kReliable);
      }
    });
    Wait(1000);
  }
  const size_t longest = strangers[1]->Run([] { return sLongestAnswer; });
  EXPECT_TRUE(longest > 30 && longest < 200) << longest << " bytes are not one URL";
}

TEST_F(BadPeer, ABundleThatNoStationWouldMakeIsDropped) {
  const auto knocksAfterBundle = [&](int calls, bool nested) {
    At(2).Run([=, rogue = mCast.rogue] {
      const auto bundle = Make(MESSAGE_BUNDLE);
      for (int call = 0; call < calls; ++call) {
        bundle->AppendMessage(*MakeCall(rogue, g_hdoPorch, "Knock", int32_t{1}));
      }
      const auto outer = Make(MESSAGE_BUNDLE);
      outer->AppendMessage(*bundle);
      SendToPeers(nested ? *outer : *bundle);
    });
    Wait(1000);
    return Snapshots()[0].knocks;
  };
  EXPECT_EQ(knocksAfterBundle(201, false), 0);
  EXPECT_EQ(knocksAfterBundle(1, true), 0);
  EXPECT_EQ(knocksAfterBundle(200, false), 200);
}

TEST_F(BadPeer, AConnectionThatNeverJoinedIsNotHeard) {
  AllowWarnings();
  for (int target = 0; target < 2; ++target) {
    StationProcess& stranger = Start();
    ASSERT_TRUE(Intrude(stranger, PortOf(At(target)), {}));
    stranger.Run([cast = mCast] {
      Messages messages = Forgeries(cast);
      messages.push_back(MakeCall({}, g_hdoPorch, "Knock", int32_t{1}));
      messages.push_back(Make(JOIN_REQUEST));
      for (const auto& message : messages) {
        ObjDupProtocol::Send(sIntrusion, *message, EndPoint::kReliable);
      }
    });
    Wait(100);
  }
  ExpectNothingToChange();
}

TEST_F(BadPeer, AConnectionUnderAFalseNameIsRefused) {
  AllowWarnings();
  StationProcess& stranger = Start();
  const uint16_t port = PortOf(At(1));
  EXPECT_FALSE(Intrude(stranger, port, mCast.master)) << "It is connected from elsewhere";
  EXPECT_FALSE(Intrude(stranger, port, mCast.victim));
  EXPECT_FALSE(Intrude(stranger, port, DOHandle(6, DOID{1}))) << "It is no station";
  EXPECT_FALSE(Intrude(stranger, port, {}, mCast.master)) << "It was meant for another station";
  ExpectNothingToChange();
}

TEST_F(BadPeer, OnlyTheCalleeCanAnswerACallAndOnlyWithAResponse) {
  static std::optional<RMCContext> sCall;
  static int32_t sAnswer = 0;
  const uint16_t callID = At(1).Run([callee = mCast.master] {
    Lamp::Find(g_hdoPorch)->Call<&Lamp::Linger>(&sCall.emplace(callee), &sAnswer);
    return sCall->GetCallID();
  });
  At(2).Run([=] { SendToPeers(*Make(RMC_RESPONSE, callID, RMCContext::Success, int32_t{666})); });
  At(0).Run([=] { SendToPeers(*Make(CALL_OUTCOME, callID, RMCContext::ErrorAccessDenied)); });
  Wait(1000);
  At(1).Run([] {
    EXPECT_EQ(sCall->GetOutcome(), RMCContext::Success);
    EXPECT_EQ(sAnswer, 3);
    sCall.reset();
  });
}

TEST_F(BadPeer, AJoinerListensOnlyToItsContact) {
  At(0).Run([] {
    Session::s_pfApproveOperation = [](JoinSessionOperation* join) { join->Postpone(50); };
  });
  StationProcess& joiner = Start();
  BeginJoin(joiner, PortOf(At(0)));
  StationProcess& stranger = Start();
  Wait(200);
  ASSERT_TRUE(Intrude(stranger, PortOf(joiner), mCast.master));
  stranger.Run([] {
    ObjDupProtocol::Send(sIntrusion, *Make(JOIN_RESPONSE, JoinResponse::kDenied, uint32_t{0}),
                         EndPoint::kReliable);
  });
  Wait(200);
  At(0).Run([] { Session::s_pfApproveOperation = nullptr; });
  EXPECT_TRUE(AwaitPending(joiner));
}

TEST_F(BadPeer, MessagesThatAreCutShortChangeNothingEvenFromTheMaster) {
  AllowWarnings();
  At(0).Run([cast = mCast] {
    for (const auto& whole : Forgeries(cast)) {
      for (uint32_t size = 0; size < whole->GetPayloadSize(); ++size) {
        Message part;
        part.AppendRaw(whole->GetPayload().data(), size);
        SendToPeers(part);
      }
    }
  });
  ExpectNothingToChange();
}

TEST_F(BadPeer, DamagedMessagesChangeNothing) {
  AllowWarnings();
  for (uint32_t seed = 0; seed < 40; ++seed) {
    At(2).Run([seed, cast = mCast] {
      std::mt19937 random(seed);
      for (const auto& message : Forgeries(cast)) {
        // With a good checksum, a few random bytes.
        Buffer& bytes = *message->GetBuffer();
        for (uint32_t hits = 1 + random() % 3; hits > 0; --hits) {
          bytes[Message::kHeaderSize + random() % message->GetPayloadSize()] = random();
        }
        SendToPeers(*message);
      }
      // A call that this station may make, with one bit flipped after the checksum was taken.
      const Ref<Buffer> call = MakeCall(cast.rogue, g_hdoPorch, "Knock", int32_t{1})->GetBuffer();
      DOProtocol::EncodeBuffer(call.Get());
      (*call)[random() % call->GetContentSize()] ^= 1 << random() % 8;
      Station::Find(cast.victim)->GetEndPoint()->_Send(call.Get(), EndPoint::kReliable);
    });
    Wait(50);
  }
  ExpectNothingToChange();
}

using BadPeerFuzz = BadPeer;

// Only the master runs meanwhile, and its clock stands still, so the others do not time out.
TEST_F(BadPeerFuzz, ReplicationMessage) {
  AllowWarnings();
  At(0).Run([cast = mCast] {
    std::vector<std::string> seeds;
    for (const auto& message : Forgeries(cast)) {
      seeds.push_back(FuzzSeed(BytesOf(*message->GetBuffer())).substr(Message::kHeaderSize));
    }
    Fuzz(seeds, [&](std::string_view payload) {
      const Station* rogue = Station::Find(cast.rogue);
      if (!rogue) return false;
      Message message;
      for (const uint8_t byte : payload) message << byte;
      const Ref<Buffer> buffer = message.GetBuffer();
      DOProtocol::EncodeBuffer(buffer.Get());
      ObjDupProtocol::GetInstance()->Receive(rogue->GetEndPoint(), buffer.Get());
      Dispatch();
      return true;
    });
  });
}

}  // namespace

}  // namespace Dideze
