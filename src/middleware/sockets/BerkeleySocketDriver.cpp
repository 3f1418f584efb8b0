#include "middleware/sockets/BerkeleySocketDriver.h"

#include <algorithm>
#include <array>
#include <climits>

#include "middleware/base/diagnostics/Log.h"

namespace Dideze {

using platform::NativeSocket;

class BerkeleySocketDriver::BerkeleySocket : public SocketDriver::Socket {
 public:
  explicit BerkeleySocket(uint32_t localAddress) : mLocalAddress(localAddress) {}

  bool Open(TrafficType type) override {
    if (!mSocket.Open(type)) {
      _QLOG(EventLog::Error, "Error %d trying to create UDP socket; socket() returned -1",
            NativeSocket::LastError());
      return false;
    }
    if (!mSocket.SetNonBlocking()) {
      _QLOG(EventLog::Warning, "SetAsync failed with error %d", NativeSocket::LastError());
    }
    if (type == TrafficType::Datagram) mSocket.SetBroadcast(true);
    return true;
  }

  bool Bind(uint16_t port) override {
    if (mSocket.Bind(port, mLocalAddress)) return true;
    _QLOG(EventLog::Error, "Error 0xffffffff (-1), last error=0x%x trying to bind UDP port %u",
          NativeSocket::LastError(), port);
    return false;
  }

  void Close() override { mSocket.Close(); }
  Transfer RecvFrom(std::span<uint8_t> space, InetAddress& from) override {
    return mSocket.ReceiveFrom(space, from);
  }
  Transfer SendTo(std::span<const uint8_t> data, const InetAddress& to) override {
    return mSocket.SendTo(data, to);
  }
  Result Connect(const InetAddress& peer) override { return mSocket.Connect(peer); }
  Transfer Recv(std::span<uint8_t> space) override { return mSocket.Receive(space); }
  Transfer Send(std::span<const uint8_t> data) override { return mSocket.Send(data); }

  const NativeSocket& Native() const { return mSocket; }

 private:
  NativeSocket mSocket;
  uint32_t mLocalAddress;
};

std::unique_ptr<SocketDriver::Socket> BerkeleySocketDriver::Create() {
  return std::make_unique<BerkeleySocket>(mLocalAddress);
}

bool BerkeleySocketDriver::Poll(std::span<PollInfo> entries, uint32_t timeoutMs) {
  const size_t count = std::min(entries.size(), kMaxPollEntries);
  std::array<NativeSocket::Wait, kMaxPollEntries> waits;
  for (size_t i = 0; i < count; ++i) {
    waits[i] = {&static_cast<BerkeleySocket*>(entries[i].socket)->Native(), entries[i].forWriting};
  }
  const bool anyReady =
      NativeSocket::Poll({waits.data(), count}, std::min<uint32_t>(timeoutMs, INT_MAX));
  for (size_t i = 0; i < count; ++i) entries[i].ready = waits[i].ready;
  return anyReady;
}

}  // namespace Dideze
