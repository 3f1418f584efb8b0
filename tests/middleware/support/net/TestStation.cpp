#include "middleware/support/net/TestStation.h"

#include "middleware/transport/RootTransport.h"

namespace Dideze {

TestStation::TestStation(StreamType type, bool directConnect, bool routing)
    : stream(type, nullptr), manager(this, directConnect, routing) {
  // Sockets of the same type would be shared.
  static uint32_t sNextSocketType = 100;

  stream.Initialize();
  EXPECT_TRUE(stream.GetTransport()->StartListen(0, &mPort, false, sNextSocketType++));
  stream.SetPreferredPortNumber(mPort);
  manager.AttachStream(&stream);
  manager.SetAcceptConnections(true);
  manager.RegisterConnectionFilter([this](Buffer*, Buffer*, EndPoint* peer) {
    lastPeer = peer;
    return true;
  });
  EXPECT_TRUE(stream.StartListen(0));
}

TestStation::~TestStation() {
  stream.StopListen();
  stream.GetTransport()->StopListen(mPort);
}

StationURL TestStation::URL() const {
  StationURL url(Address());
  url.SetStreamID(stream.GetStreamID());
  return url;
}

void TestStation::Receive(EndPoint* endPoint, Buffer* message) {
  lastPeer = endPoint;
  received.push_back(BytesOf(*message));
}

}  // namespace Dideze
