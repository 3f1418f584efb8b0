#include "middleware/support/net/TransportTest.h"
#include "middleware/transport/Message.h"

namespace Dideze {
namespace {

TEST(Message, OpensWithTheCountOfItsPayload) {
  Message message;
  EXPECT_EQ(BytesOf(*message.GetBuffer()), (Bytes{0, 0, 0, 0}));
  message << uint32_t{5};
  EXPECT_EQ(BytesOf(*message.GetBuffer()), (Bytes{4, 0, 0, 0, 5, 0, 0, 0}));

  Message received(BufferOf({9, 9, 9, 9, 1, 2}));
  EXPECT_TRUE(received.IsValid());
  EXPECT_EQ(received.Get<uint8_t>(), 1);
  message.AddDataFromMessage(received);
  EXPECT_EQ(BytesOf(*received.GetBuffer()), (Bytes{2, 0, 0, 0, 1, 2}));
  EXPECT_EQ(BytesOf(*message.GetBuffer()), (Bytes{6, 0, 0, 0, 5, 0, 0, 0, 1, 2}));
}

TEST(Message, NestedMessagesComeOutInOrder) {
  Message bundle, first, end;
  first << uint16_t{0x0102};
  bundle.AppendMessage(first);
  bundle.AppendMessage(end);
  EXPECT_EQ(BytesOf(*bundle.GetBuffer()), (Bytes{10, 0, 0, 0, 2, 0, 0, 0, 2, 1, 0, 0, 0, 0}));

  Message one, two;
  bundle.ExtractMessage(one);
  bundle.ExtractMessage(two);
  EXPECT_EQ(one.Get<uint16_t>(), 0x0102);
  EXPECT_EQ(two.GetSize(), 0u);
  EXPECT_TRUE(bundle.GetLastError());
}

TEST(Message, BadLengthsFailTheStreamAndCopyNothing) {
  LogCapture log;
  log.Allow("ByteStream limit");
  for (const Bytes& bytes :
       {Bytes{}, Bytes{1, 2, 3}, Bytes{2, 0, 0, 0, 1, 0}, Bytes{5, 0, 0, 0, 2, 0, 0, 0, 7},
        Bytes{0, 0, 0, 0, 255, 255, 255, 255}}) {
    Message source(BufferOf(bytes)), target;
    EXPECT_EQ(source.IsValid(), bytes.size() >= 4);
    EXPECT_EQ(source.GetSize(), bytes.size() >= 4 ? bytes.size() - 4 : 0);
    source.ExtractMessage(target);
    EXPECT_EQ(target.GetPayloadSize(), 0u);
    source.SetToBegining();
    EXPECT_EQ(source.GetLastError(), Result::kBufferOverflow);
    source.Clear();
    source.SetToBegining();
    EXPECT_TRUE(source.GetLastError());
  }
}

TEST_F(TransportTest, AMessageHoldsItsSourceOpen) {
  TestStation station;
  EndPoint* endPoint = station.manager.OpenEndPoint(StationURL("rudp:/address=10.0.0.1;port=1"));
  {
    Message message;
    message.SetSourceEndPoint(endPoint);
    endPoint->Close();
    EXPECT_EQ(station.stream.GetConnectionCount(), 1u);
  }
  EXPECT_EQ(station.stream.GetConnectionCount(), 0u);
}

}  // namespace
}  // namespace Dideze
