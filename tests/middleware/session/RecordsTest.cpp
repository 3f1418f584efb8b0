#include "middleware/replication/ObjDupProtocol.h"
#include "middleware/rmc/ProductInfo.h"
#include "middleware/session/ProcessAuthentication.h"
#include "middleware/session/SessionTest.h"
#include "middleware/session/discovery/SessionDescription.h"
#include "middleware/transport/nat/StationProbe.h"

namespace Dideze {
namespace {

using testing::ElementsAre;
using Records = MiddlewareTest;

TEST_F(Records, AuthenticationHasItsWireFormAndIgnoresTheLowHalfOfTheBuild) {
  EXPECT_EQ(ProcessAuthentication::ComputeTitleChecksum("\xFF\xFE"), 0xFFFFFFFDu);
  ProcessAuthentication::SetTitle("abc");
  const ProcessAuthentication own(nullptr, 1);
  Message message;
  own.Add(message);
  const Bytes wire(message.GetPayload().begin(), message.GetPayload().end());
  ASSERT_THAT(wire, ElementsAre(2, 2, 12, 0, 0, 0, 0, 0, 0, 0, 0, 0x26, 1, 0, 0, 1, 0, 0, 0));

  const auto passesWithByteChanged = [&](size_t index) {
    Bytes changed = wire;
    changed[index] ^= 0x10;
    Message request;
    request.AppendRaw(changed.data(), changed.size());
    request.SetToBegining();
    ProcessAuthentication joiner;
    joiner.Extract(request);
    return own.Authenticate(joiner, 7);
  };
  for (size_t index = 0; index < wire.size(); ++index) {
    EXPECT_EQ(passesWithByteChanged(index), index == 2 || index == 7 || index == 8) << index;
  }
}

TEST_F(Records, AttributesTravelAsTextInOrderOfTheirNames) {
  SessionDescription description;
  EXPECT_TRUE(description.SetAttribute("mode", "2") && description.SetAttribute("map", "7"));
  EXPECT_FALSE(description.SetAttribute("a=b", "1") || description.SetAttribute("a", "1|2") ||
               description.SetAttribute(std::string(128, 'n'), "1"));
  EXPECT_EQ(description.StreamAttributesOut().Str(), "map=7|mode=2|");
  description.StreamAttributesIn("b=1=2|" + std::string(128, 'n') + "=3|a=|c=unfinished");
  EXPECT_EQ(description.StreamAttributesOut().Str(), "a=|b=1=2|");
}

TEST_F(Records, ADescriptionThatIsCutShortOrOfAnotherVersionIsRefused) {
  mLog.Allow("");
  SessionDescription sent;
  sent.sessionName = "Garage";
  sent.sessionID = 77;
  ByteStream out;
  sent.AddSourceTo(&out);
  Bytes wire = BytesOf(*out.GetBuffer());

  SessionDescription read;
  const auto extract = [&](size_t size) {
    ByteStream in(BufferOf({wire.begin(), wire.begin() + size}));
    return read.ExtractFrom(&in);
  };
  for (size_t size = 0; size < wire.size(); ++size) EXPECT_FALSE(extract(size)) << size;
  EXPECT_TRUE(extract(wire.size()));
  EXPECT_EQ(read.sessionName.Str(), "Garage");
  EXPECT_EQ(read.sessionID, 77u);
  wire[0] = 2;
  EXPECT_FALSE(extract(wire.size()));
}

TEST_F(Records, AStationListsFiveDifferentURLs) {
  ConnectionInfo info;
  for (const uint16_t port : {1, 2, 1, 3, 4, 5, 6}) info.AddURL(SessionTest::URLOf(port));
  for (int slot = 0; slot < 5; ++slot) {
    EXPECT_EQ(StationURL(info.GetURL(slot)).GetPortNumber(), slot + 1);
  }
  EXPECT_TRUE(info.GetURL(5).IsEmpty());

  // Players elsewhere reach only this one, however many networks the machine is on.
  const char* outside = "rudp:/address=203.0.113.7;port=9103;type=3";
  info.AddURL(StationURL(outside));
  EXPECT_EQ(StationURL(info.GetURL(4)), StationURL(outside));
}

TEST_F(Records, TheClocksOffsetMovesByATenthOfEachDifferenceAndSaturates) {
  SmoothedAverage offset;
  offset.Add(1000, 1);
  for (int sample = 0; sample < 10; ++sample) offset.Add(1100, 0.1f);
  EXPECT_EQ(offset.Get(), 1065);
  offset.Add(INT32_MAX, 1);
  EXPECT_EQ(offset.Get(), INT32_MAX);
}

TEST_F(Records, AParticipantListCannotClaimMoreThanItHolds) {
  mLog.Allow("");
  Message list;
  list << UINT32_MAX << uint32_t{0};
  list.SetToBegining();
  StationProbeList probes;
  EXPECT_FALSE(ParticipationManager::ExtractStationProbeList(list, &probes));
  EXPECT_TRUE(probes.empty());
}

TEST_F(Records, AMessageIsDescribedWithoutBeingConsumed) {
  const auto call = ObjectMessages::CreateMessage(MessageType::RMC_CALL, uint16_t{5}, uint32_t{4},
                                                  DOHandle(0xC00001), DOHandle(0xAB), uint16_t{22});
  const uint32_t position = call->GetPosition();
  EXPECT_EQ(ObjDupProtocol::Describe(*call).Str(),
            "RMC_CALL message RMC_ID: 5, Flags: 4, Source: c00001, TargetObject: ab, MethodID: 22");
  EXPECT_EQ(call->GetPosition(), position);
}

}  // namespace

}  // namespace Dideze
