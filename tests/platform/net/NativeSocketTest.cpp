#include <gmock/gmock.h>

#include <array>

#include "platform/net/NativeSocket.h"

namespace platform {
namespace {

constexpr uint32_t kLoopback = 0x7F000001;

bool OpenOn(NativeSocket& socket, uint16_t port) {
  return socket.Open(NativeSocket::Kind::Datagram) && socket.SetNonBlocking() && socket.Bind(port);
}

TEST(NativeSocket, CarriesADatagramOverLoopbackWithoutBlocking) {
  NativeSocket sender, receiver;
  ASSERT_TRUE(OpenOn(sender, 0) && OpenOn(receiver, 0));
  std::array<uint8_t, 8> space{};
  SocketAddress from;
  EXPECT_EQ(receiver.ReceiveFrom(space, from).status, NativeSocket::Status::WouldBlock);

  const uint8_t data[] = {1, 2, 3};
  EXPECT_EQ(sender.SendTo(data, {kLoopback, receiver.BoundPort()}).bytes, 3u);
  NativeSocket::Wait waits[] = {{&sender}, {&receiver}};
  ASSERT_TRUE(NativeSocket::Poll(waits, 10'000));
  EXPECT_FALSE(waits[0].ready);
  EXPECT_TRUE(waits[1].ready);
  EXPECT_EQ(receiver.ReceiveFrom(space, from).bytes, 3u);
  EXPECT_THAT(std::span(space).first(3), testing::ElementsAreArray(data));
  EXPECT_EQ(from, (SocketAddress{kLoopback, sender.BoundPort()}));
}

TEST(NativeSocket, AnswersFromTheAddressThatThePeerWroteTo) {
  constexpr uint32_t kOtherName = 0x7F000101;
  NativeSocket client, server;
  ASSERT_TRUE(OpenOn(client, 0) && OpenOn(server, 0));
  const uint8_t data[] = {1};
  std::array<uint8_t, 8> space{};
  SocketAddress from;
  for (const uint32_t name : {kOtherName, kLoopback}) {
    client.SendTo(data, {name, server.BoundPort()});
    NativeSocket::Wait atServer[] = {{&server}}, atClient[] = {{&client}};
    ASSERT_TRUE(NativeSocket::Poll(atServer, 10'000));
    server.ReceiveFrom(space, from);
    EXPECT_EQ(server.SendTo(data, from).bytes, 1u);
    ASSERT_TRUE(NativeSocket::Poll(atClient, 10'000));
    client.ReceiveFrom(space, from);
    EXPECT_EQ(from, (SocketAddress{name, server.BoundPort()}));
  }
}

TEST(NativeSocket, RefusesAPortThatIsTaken) {
  NativeSocket first, second;
  ASSERT_TRUE(OpenOn(first, 0));
  EXPECT_FALSE(OpenOn(second, first.BoundPort()));
}

TEST(Ipv4, ReadsAndWritesOnlyDottedAddresses) {
  EXPECT_EQ(ParseDottedAddress("192.168.1.20"), 0xC0A80114);
  EXPECT_EQ(FormatDottedAddress(0xC0A80114), "192.168.1.20");
  for (const char* text : {"", "1.2.3", "1.2.3.256", "host"}) {
    EXPECT_FALSE(ParseDottedAddress(text)) << text;
  }
}

}  // namespace
}  // namespace platform
