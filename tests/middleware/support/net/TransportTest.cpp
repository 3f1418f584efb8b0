#include "middleware/support/net/TransportTest.h"

#include <algorithm>

#include "middleware/base/ByteStream.h"
#include "middleware/core/CallContext.h"

namespace Dideze {

Bytes NoiseBytes(size_t size, uint32_t seed) {
  Bytes bytes(size);
  std::ranges::generate(bytes, std::minstd_rand(seed));
  return bytes;
}

Bytes PackedBytes(PacketOut& packet) {
  ByteStream out;
  packet.Pack(&out);
  return BytesOf(*out.GetBuffer());
}

Ref<PacketIn> UnpackedPacket(const Bytes& datagram) {
  ByteStream in(BufferOf(datagram));
  auto packet = MakeRef<PacketIn>();
  return packet->Unpack(&in) ? packet : Ref<PacketIn>();
}

TransportTest::TransportTest() {
  mNetwork.emplace();
  mLog.Take();
}

TransportTest::~TransportTest() {
  mNetwork.reset();
  EXPECT_EQ(Packet::GetNbPackets(), 0u);
  for (StreamType type{0}; IsValidStreamType(type); type = StreamType(uint32_t(type) + 1)) {
    Settings(type) = {};
  }
}

EndPoint* TransportTest::Connect(TestStation& from, const qList<StationURL>& urls,
                                 uint32_t timeoutMs) {
  CallContext call;
  EndPoint* endPoint = nullptr;
  EXPECT_TRUE(from.manager.ConnectImpl(&call, nullptr, nullptr, urls, &endPoint, timeoutMs));
  EXPECT_TRUE(RunUntil([&] { return call.CallIsComplete(); }, 100'000));
  EXPECT_EQ(call.GetOutcome(), endPoint ? Result::kSuccess : Result::kConnectionFailure);
  return endPoint;
}

void TransportTest::Record(std::function<bool(const Datagram&)> deliver) {
  mSent.clear();
  mWire.SetTap([this, deliver](const Datagram& datagram) {
    mSent.push_back(datagram);
    return !deliver || deliver(datagram);
  });
}

}  // namespace Dideze
