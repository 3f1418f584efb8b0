#include "middleware/objects/services/DOProtocolServer.h"
#include "middleware/objects/store/IteratorOverDOs.h"
#include "middleware/replication/ObjDupProtocol.h"
#include "middleware/rmc/DDLDeclarations.h"
#include "middleware/session/StationsTest.h"
#include "middleware/support/Wire.h"
#include "middleware/voice/GSMCodec.h"
#include "middleware/voice/Tones.h"
#include "middleware/voice/VoiceChannel.h"
#include "support/fuzz/Fuzz.h"

namespace Dideze {
namespace {

using testing::Each;
using testing::ElementsAre;

constexpr DOHandle kAnn{101};
constexpr DOHandle kBob{102};
constexpr DOHandle kCat{103};
constexpr uint8_t kStream = 0;

constinit WKHandle g_hdoChannel;
uint32_t sFirstClassID = 0;
constinit DDLDeclarations g_ddlFirst{DDLDeclarations::kUserSet,
                                     [] { sFirstClassID = DDLDeclarations::s_uiBaseClassID; }};
constinit DDLDeclarations g_ddlLast{DDLDeclarations::kUserSet,
                                    [] { g_hdoChannel.Init(VoiceChannel::s_uiClassID); }};

/// Runs on the host's channel before it is published.
void (*sDescribe)(VoiceChannel&) = [](VoiceChannel& channel) { channel.SetCodecID(0); };

void PrepareStation() {
  static const GSMCodec sCodec(kPacketMs);
  CodecManager::s_oInstance.RegisterCodec(0, &sCodec);
  g_ddlLast.RegisterIfRequired();
  AVStreamsDDLDeclarations::Register();
  VoiceChatExtDDLDeclarations::Register();
  g_ddlFirst.RegisterIfRequired();
  Session::RegisterWellKnownDOsFactory([] {
    VoiceChannel* channel = VoiceChannel::CreateWellKnown(g_hdoChannel);
    sDescribe(*channel);
    EXPECT_TRUE(channel->Publish());
  });
}

VoiceChannel& Channel() { return *RefTemplate<VoiceChannel>(g_hdoChannel).Get(); }
VoiceStream& TheStream() { return *Channel().GetStream(kStream); }

template <auto kMethod, class... Arguments>
void Send(uint32_t route, const Arguments&... arguments) {
  RMCContext context;
  context.SetFlag(route | RMCContext::OneWay);
  EXPECT_TRUE(Channel().Call<kMethod>(&context, arguments...));
}

/// Makes a call to the other stations, whatever its effect here would be.
template <auto kMethod, class... Arguments>
void TellOthers(const Arguments&... arguments) {
  Send<kMethod>(RMCContext::ToAllStations, arguments...);
}

void Speak(std::initializer_list<int> tones) {
  for (const int tone : tones) {
    TheStream().GetProtocol()->PreparePacket(Tone(tone), TheStream().GetOutgoingBuffer());
  }
}

/// The tones of the next three turns, which are due.
std::array<int, 3> Listen() {
  std::array<int, 3> tones;
  Samples samples(kPacketSamples);
  for (int& tone : tones) {
    EXPECT_EQ(TheStream().GetProtocol()->Read(samples), StreamingProtocol::kPlayed);
    tone = ToneIn(samples);
  }
  return tones;
}

class VoiceChannelTest : public StationsTest {
 protected:
  static inline uint8_t sGranted = VoiceChannel::kNoStream;

  VoiceChannelTest() { mBeforeFacade = PrepareStation; }

  /// Ann is at the host, Bob at the second station and Cat at the third.
  void FormChannel() {
    FormSession(3);
    Enrol(0, kAnn);
    Enrol(1, kBob);
    Enrol(2, kCat);
  }
  void Enrol(int station, DOHandle member) {
    At(station).Run([=] {
      Send<&VoiceChannel::HandleJoin>(RMCContext::ToMaster, static_cast<bool*>(nullptr), member);
    });
    EXPECT_TRUE(Everywhere([=] { return Channel().IsAMember(member); }));
  }
  void AskForStream(int station, DOHandle member) {
    At(station).Run([=] {
      const auto context = MakeRef<RMCContext>();
      context->SetFlag(RMCContext::ToMaster);
      Channel().Call<&VoiceChannel::GetAvailableStream>(context.Get(), &sGranted, member);
    });
    Wait(200);
  }
  uint8_t GrantedTo(int station) {
    return At(station).Run([] { return sGranted; });
  }
  void LetBobSpeak() {
    AskForStream(1, kBob);
    EXPECT_EQ(GrantedTo(1), kStream);
    At(1).Run([] {
      Channel().OpenLocalStream(kStream, kBob);
      TellOthers<&VoiceChannel::OpenLocalStream>(kStream, kBob);
    });
    EXPECT_TRUE(Everywhere([] { return TheStream().GetOwner() == kBob; }));
  }
  void ExpectTheStreamToStayBobsUntilHeReleasesIt() {
    Wait(500);
    AskForStream(2, kCat);
    EXPECT_EQ(GrantedTo(2), VoiceChannel::kNoStream);
    At(1).Run([] { Send<&VoiceChannel::ReleaseStream>(RMCContext::ToMaster, kStream); });
    EXPECT_TRUE(WaitUntil([&] { return GrantedTo(2) == kStream; }, 200));
  }
};

TEST_F(VoiceChannelTest, NoStreamGoesToAStationThatDiedWaitingForIt) {
  FormChannel();
  LetBobSpeak();
  AskForStream(2, kCat);
  At(2).Kill();
  EXPECT_TRUE(Everywhere([] { return CountStations() == 2; }));
  At(1).Run([] { Send<&VoiceChannel::ReleaseStream>(RMCContext::ToMaster, kStream); });
  Wait(200);
  AskForStream(0, kAnn);
  EXPECT_EQ(GrantedTo(0), kStream);
}

TEST_F(VoiceChannelTest, IsDescribedOnceAndBeforeItIsPublished) {
  StationProcess& host = Start();
  host.Run([] {
    sDescribe = [](VoiceChannel& channel) {
      EXPECT_FALSE(channel.Publish());
      EXPECT_FALSE(channel.SetCodecID(7));
      EXPECT_TRUE(channel.SetCodecID(0));
      EXPECT_FALSE(channel.SetCodecID(0));
      EXPECT_FALSE(channel.SetTransmissionFrequency(0));
      EXPECT_FALSE(channel.SetTransmissionFrequency(255));
      EXPECT_TRUE(channel.SetTransmissionFrequency(254));
      EXPECT_TRUE(channel.SetTransmissionFrequency(3));
    };
    EXPECT_TRUE(Session::CreateSession("Garage", true));
    EXPECT_FALSE(Channel().SetTransmissionFrequency(10));
    EXPECT_EQ(Encoded(Channel().GetInfo()), (Bytes{0, 1, 3, 1, 0, 0, 0x40, 0x01}));
    EXPECT_EQ(TheStream().GetSendInterval(), 333);
    EXPECT_EQ(VoiceChannel::s_uiClassID, sFirstClassID + 5);
    EXPECT_EQ(DDLDeclarations::s_uiBaseClassID, sFirstClassID + 6 + 5);
  });
}

TEST_F(VoiceChannelTest, MembersAreListedByStationWithTheNewestFirst) {
  Host().Run([] {
    EXPECT_TRUE(Channel().AddMember(kAnn, DOHandle(9)));
    EXPECT_TRUE(Channel().AddMember(kBob, DOHandle(3)));
    EXPECT_TRUE(Channel().AddMember(kCat, DOHandle(9)));
    EXPECT_FALSE(Channel().AddMember(kCat, DOHandle(3)));
    EXPECT_EQ(Encoded(Channel().GetMembers()),
              (Bytes{3, 0, 0,   0, 3, 0, 0, 0, 102, 0, 0,   0, 9, 0,
                     0, 0, 103, 0, 0, 0, 9, 0, 0,   0, 101, 0, 0, 0}));
  });
}

TEST_F(VoiceChannelTest, OnlyItsOwnStationTakesAMemberOff) {
  FormChannel();
  At(2).Run([] { Send<&VoiceChannel::HandleLeave>(RMCContext::ToMaster, kBob); });
  Wait(200);
  const DOHandle station = HandleOf(At(1));
  EXPECT_TRUE(Everywhere([=] { return Channel().GetMemberStation(kBob) == station; }));
  At(1).Run([] { Send<&VoiceChannel::HandleLeave>(RMCContext::ToMaster, kBob); });
  EXPECT_TRUE(Everywhere([] { return !Channel().IsAMember(kBob) && Channel().IsAMember(kCat); }));
}

TEST_F(VoiceChannelTest, TheOtherMembersHearTheWholePacketsOfAFlush) {
  FormChannel();
  LetBobSpeak();
  At(1).Run([] {
    Speak({2, 5, 1});
    TheStream().GetOutgoingBuffer().SetContentSize(100);
    Channel().FlushStreamBuffers(kStream);
    EXPECT_EQ(TheStream().GetOutgoingBuffer().GetContentSize(), 0u);
  });
  Wait(300);
  EXPECT_THAT(At(0).Run(&Listen), ElementsAre(2, 5, kSilence));
  EXPECT_THAT(At(1).Run(&Listen), Each(kSilence));
  EXPECT_THAT(At(2).Run(&Listen), ElementsAre(2, 5, kSilence));
}

TEST_F(VoiceChannelTest, ClosingAStreamSendsWhatItStillHolds) {
  FormChannel();
  LetBobSpeak();
  At(1).Run([] {
    Speak({4});
    Channel().CloseLocalStream(kStream);
    EXPECT_FALSE(TheStream().IsOpen());
  });
  Wait(300);
  EXPECT_THAT(At(2).Run(&Listen), ElementsAre(4, kSilence, kSilence));
  At(1).Run([] { TellOthers<&VoiceChannel::CloseLocalStream>(kStream); });
  EXPECT_TRUE(Everywhere([] { return !TheStream().GetOwner().IsValid(); }));
}

TEST_F(VoiceChannelTest, OnlyTheOwnersStationAndTheMasterHaveASayOverAStream) {
  FormChannel();
  At(2).Run([] {
    TellOthers<&VoiceChannel::OpenLocalStream>(kStream, kBob);
    TellOthers<&VoiceChannel::ReclaimStream>(kBob, kStream);
  });
  Wait(200);
  EXPECT_TRUE(Everywhere([] { return !TheStream().IsOpen() && TheStream().IsAvailable(); }, 10));

  LetBobSpeak();
  At(2).Run([] {
    Speak({1, 2, 3});
    Channel().FlushStreamBuffers(kStream);
    TellOthers<&VoiceChannel::CloseLocalStream>(kStream);
    TellOthers<&VoiceChannel::OpenLocalStream>(kStream, kCat);
    TellOthers<&VoiceChannel::ReclaimStream>(kCat, kStream);
    TellOthers<&VoiceChannel::ReleaseStream>(kStream);
  });
  Wait(300);
  EXPECT_TRUE(Everywhere([] { return TheStream().GetOwner() == kBob; }, 10));
  EXPECT_THAT(At(0).Run(&Listen), Each(kSilence));
  ExpectTheStreamToStayBobsUntilHeReleasesIt();

  At(0).Run([] { TellOthers<&VoiceChannel::CloseLocalStream>(kStream); });
  Wait(200);
  EXPECT_FALSE(At(1).Run([] { return TheStream().IsOpen(); }));
}

TEST_F(VoiceChannelTest, AStreamStaysTakenWhenTheMasterDies) {
  FormChannel();
  LetBobSpeak();
  At(0).Kill();
  const DOHandle second = HandleOf(At(1));
  const DOHandle third = HandleOf(At(2));
  ASSERT_TRUE(Everywhere([=] {
    return Channel().GetMasterStation() == second || Channel().GetMasterStation() == third;
  }));
  ExpectTheStreamToStayBobsUntilHeReleasesIt();
}

TEST_F(VoiceChannelTest, TheStreamOfASpeakerWhoDiesGoesToTheNext) {
  FormChannel();
  LetBobSpeak();
  At(1).Kill();
  EXPECT_TRUE(Everywhere([] {
    Channel().DropLostMembers();
    return !Channel().IsAMember(kBob) && !TheStream().IsOpen();
  }));
  AskForStream(2, kCat);
  EXPECT_EQ(GrantedTo(2), kStream);
  At(2).Run([] { TellOthers<&VoiceChannel::OpenLocalStream>(kStream, kCat); });
  Wait(200);
  EXPECT_TRUE(At(0).Run([] { return TheStream().GetOwner() == kCat; }));
}

TEST_F(VoiceChannelTest, TheNextSpeakerIsHeardWhereTheLastHasYetToClose) {
  mAfterFacade = [] {
    sDescribe = [](VoiceChannel& channel) {
      channel.SetCodecID(0);
      channel.SetStreamCount(2);
    };
  };
  FormChannel();
  LetBobSpeak();
  At(1).Run([] { Send<&VoiceChannel::ReleaseStream>(RMCContext::ToMaster, kStream); });
  Wait(200);
  AskForStream(2, kCat);
  At(2).Run([] { TellOthers<&VoiceChannel::OpenLocalStream>(sGranted, kCat); });
  Wait(200);
  EXPECT_EQ(At(0).Run([] { return Channel().GetStream(1)->GetOwner(); }), kCat);
}

TEST_F(VoiceChannelTest, ASpeakerReclaimsItsStreamFromEachNewMasterAndAFormerOneForgetsIt) {
  FormChannel();
  LetBobSpeak();
  const auto moveChannel = [&](int from, int to) {
    const DOHandle station = HandleOf(At(to));
    EXPECT_TRUE(At(from).Run([=] { return Channel().AttemptEmigration(station); }));
    EXPECT_TRUE(Everywhere([=] { return Channel().GetMasterStation() == station; }));
    Wait(200);
  };
  moveChannel(0, 2);
  EXPECT_FALSE(At(2).Run([] { return TheStream().IsAvailable(); }));
  At(1).Run([] {
    Channel().CloseLocalStream(kStream);
    Send<&VoiceChannel::ReleaseStream>(RMCContext::ToMaster, kStream);
  });
  Wait(200);
  moveChannel(2, 0);
  AskForStream(2, kCat);
  EXPECT_EQ(GrantedTo(2), kStream);
}

TEST_F(VoiceChannelTest, AnAbsurdDescriptionAndCallsForMissingStreamsDoNoHarm) {
  StationProcess& host = Start();
  host.Run([] {
    sDescribe = [](VoiceChannel& channel) {
      auto& info = const_cast<ChannelInfo&>(channel.GetInfo());
      info.m_byCodec = 7;
      info.m_byNbStreams = 200;
      info.m_byTransmissionFrequency = 0;
    };
    EXPECT_TRUE(Session::CreateSession("Garage", true));
  });
  StationProcess& guest = Join(host);
  Wait(500);
  host.Run([] {
    for (const uint8_t id : {0, 64, 199, 255}) {
      TellOthers<&VoiceChannel::OpenLocalStream>(id, kAnn);
      TellOthers<&VoiceChannel::HandleVoicePacket>(id, Buffer(Bytes(100)));
      TellOthers<&VoiceChannel::CloseLocalStream>(id);
      TellOthers<&VoiceChannel::ReleaseStream>(id);
      TellOthers<&VoiceChannel::ReclaimStream>(kBob, id);
    }
  });
  Wait(200);
  guest.Run([] {
    EXPECT_EQ(TheStream().GetOwner(), kBob);
    EXPECT_EQ(TheStream().GetProtocol(), nullptr);
    EXPECT_EQ(TheStream().GetSendInterval(), 1000);
    EXPECT_NE(Channel().GetStream(63), nullptr);
    EXPECT_EQ(Channel().GetStream(64), nullptr);
  });
}

enum Word : char { kCall, kUpdate, kRenewal, kTwin, kNumWords };

/// The master's message about one of its objects: a call from the method id on, an update from the
/// dataset's number on, or all the datasets of the object or of another of its class.
std::unique_ptr<Message> MessageAbout(const RootDO& object, Word word, std::string_view content) {
  using enum MessageType;
  const DOHandle master = object.GetMasterStation();
  DOHandle handle = object.GetHandle();
  if (word == kCall || word == kUpdate) {
    auto message = word == kUpdate ? ObjectMessages::CreateMessage(UPDATE, handle)
                                   : ObjectMessages::CreateMessage(
                                         RMC_CALL, uint16_t{1}, RMCContext::OneWay, master, handle);
    message->AppendRaw(content.data(), content.size());
    return message;
  }
  if (word == kTwin) handle.SetDOID(DOID{99});
  Message datasets;
  datasets.AppendRaw(content.data(), content.size());
  auto message = ObjectMessages::CreateDOProtocolMessage();
  DOProtocolClient::CreateDuplica_PrepareRequest(*message, handle, master,
                                                 object.GetMasterVersion(), *datasets.GetBuffer());
  return message;
}

void Hear(const Station& sender, Message& message) {
  const Ref<Buffer> buffer = message.GetBuffer();
  DOProtocol::EncodeBuffer(buffer.Get());
  ObjDupProtocol::GetInstance()->Receive(sender.GetEndPoint(), buffer.Get());
}

/// Each is an object's index, a Word and its content. The channel is the first object.
std::vector<std::string> SeedsAbout(const std::vector<DOHandle>& objects) {
  std::vector<std::string> seeds;
  const auto seed = [&](char object, Word word, const auto&... values) {
    Message content;
    AddValues(content, values...);
    seeds.push_back(std::string{object, word} + FuzzSeed(content.GetPayload()));
  };
  for (char index = 0; index < std::ssize(objects); ++index) {
    const RefTemplate<RootDO> object(objects[index]);
    Message datasets;
    object->GetDOClass()->SpecificAddDSToDiscoveryMessage(*object.Get(),
                                                          *Station::GetLocalInstance(), datasets);
    for (const Word word : {kRenewal, kTwin}) {
      seeds.push_back(std::string{index, word} + FuzzSeed(datasets.GetPayload()));
    }
  }
  const auto id = MethodIDGenerator::GetID;
  Speak({1, 2});
  seed(0, kUpdate, uint8_t{2}, Channel().GetMembers());
  seed(0, kCall, id("HandleJoin"), DOHandle(104));
  seed(0, kCall, id("GetAvailableStream"), kAnn);
  seed(0, kCall, id("OpenLocalStream"), kStream, kAnn);
  seed(0, kCall, id("HandleVoicePacket"), kStream, TheStream().GetOutgoingBuffer());
  seed(0, kCall, id("ReclaimStream"), kAnn, kStream);
  seed(0, kCall, id("CloseLocalStream"), kStream);
  seed(0, kCall, id("ReleaseStream"), kStream);
  seed(0, kCall, id("HandleLeave"), kAnn);
  return seeds;
}

using VoiceFuzz = VoiceChannelTest;

// Only the hearer runs meanwhile, and its clock stands still, so its master does not time out.
TEST_F(VoiceFuzz, MessageOfTheMaster) {
  FormChannel();
  At(1).Run([master = HandleOf(At(0))] {
    StationProcess::Allow("");
    // Not its station, since it may say that it has gone.
    std::vector<DOHandle> objects{g_hdoChannel};
    for (const RootDO& object : SelectionIteratorTemplate<RootDO>()) {
      const DOHandle handle = object.GetHandle();
      if (object.GetMasterStation() == master && handle != master) objects.push_back(handle);
    }
    Fuzz(SeedsAbout(objects), [&](std::string_view input) {
      if (input.size() < 2) return false;
      const RefTemplate<RootDO> object(objects[static_cast<uint8_t>(input[0]) % objects.size()]);
      const auto word = static_cast<Word>(static_cast<uint8_t>(input[1]) % kNumWords);
      const Station* sender = Station::Find(master);
      if (!object || !sender) return false;
      Hear(*sender, *MessageAbout(*object.Get(), word, input.substr(2)));
      Dispatch();

      return true;
    });
  });
}

}  // namespace
}  // namespace Dideze
