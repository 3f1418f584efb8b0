#include "middleware/rudp/PacketDispatchQueue.h"
#include "middleware/rudp/RTT.h"
#include "middleware/rudp/SlidingWindow.h"
#include "middleware/support/MiddlewareTest.h"
#include "middleware/transport/packet/PacketIn.h"

namespace Dideze {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(SlidingWindow, OpensOnlyWhenItsOldestPacketIsAcknowledged) {
  SlidingWindow window(3);
  const auto sendable = [&] {
    std::vector<int> ids;
    while (PacketOut* packet = window.GetNextToSend()) ids.push_back(packet->GetSeqId().GetValue());
    return ids;
  };
  const auto push = [&] { window.Push(MakeRef<PacketOut>(nullptr, PacketType::Data, 0)); };
  for (int i = 0; i < 6; ++i) push();
  EXPECT_THAT(sendable(), ElementsAre(1, 2, 3));
  for (const uint16_t id : {2, 2, 4, 900}) window.Acknowledged(SequenceId(id));
  EXPECT_THAT(sendable(), IsEmpty());
  window.Acknowledged(SequenceId(1));
  EXPECT_THAT(sendable(), ElementsAre(4, 5));

  EXPECT_TRUE(window.DataPending());
  window.Purge();
  EXPECT_FALSE(window.DataPending());
  push();
  EXPECT_THAT(sendable(), ElementsAre(7));
}

TEST(PacketDispatchQueue, HandsOutEachNumberOnceInOrder) {
  PacketDispatchQueue queue;
  const auto arrive = [&](std::initializer_list<uint16_t> ids) {
    for (const uint16_t id : ids) {
      const auto packet = MakeRef<PacketIn>();
      packet->SetSeqId(SequenceId(id));
      queue.Queue(packet.Get());
    }
    std::vector<int> out;
    while (const auto packet = queue.GetNextToDispatch())
      out.push_back(packet->GetSeqId().GetValue());
    return out;
  };
  EXPECT_THAT(arrive({3, 2, 2, 32769}), IsEmpty());
  EXPECT_THAT(arrive({1}), ElementsAre(1, 2, 3));
  EXPECT_THAT(arrive({2, 4}), ElementsAre(4));
  EXPECT_EQ(Packet::GetNbPackets(), 0u);
}

TEST(RTT, SmoothsItsSamples) {
  RTT rtt(250);
  rtt.Adjust(100);
  EXPECT_EQ(std::tuple(rtt.GetLast(), rtt.GetAverage(), rtt.GetDeviation()),
            std::tuple(100u, 231u, 37u));
}

}  // namespace
}  // namespace Dideze
